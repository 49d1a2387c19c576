import { writtenDocumentsIn } from "#common/tools/written-documents.ts";

/** Whether a reply has changed more than letters and lists, which stand below it themselves. */
export function hasChangedPage(executedActions: readonly string[] = []): boolean {
  const written = executedActions.filter((step) => /^(?:write_code_file|apply_surgical_edit|git_rollback_checkpoint)\b/.test(step));
  return written.length === 0 || writtenDocumentsIn(written).length < written.length;
}
