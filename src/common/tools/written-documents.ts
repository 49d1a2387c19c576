/** `write_code_file "Letter.md"`, as a turn notes a step that has worked. */
const writtenDocument = /^(?:write_code_file|apply_surgical_edit) "(.+\.(?:csv|md|rtf|txt))"$/i;

/** The letters and lists among what a turn has written: their owner reads them, and no program runs them. */
export function writtenDocumentsIn(steps: readonly string[]): string[] {
  return steps.flatMap((step) => writtenDocument.exec(step)?.[1] ?? []);
}
