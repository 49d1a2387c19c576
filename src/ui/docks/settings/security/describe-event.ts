/*
 * Turns an audit event into a sentence for the owner. The category is looked up first, then the
 * action, and an event known by neither is told by its bare fields.
 */
import type { AuditEvent } from "#common/operations/recovery-operations.ts";

/**
 * The summary comes separately because the event may lack one; here it is then an empty text.
 */
type Describe = (event: AuditEvent, summary: string) => string;

/** By what was done. */
const sentences: Readonly<Record<string, Describe>> = {
  save_secret: ({ target }) => `Saved a password or key: ${target}`,
  change_saved_secret: ({ target }) => `Changed what is saved for ${target}`,
  delete_saved_secret: ({ target }) => `Deleted from the vault: ${target}`,
  read_saved_secret: ({ target }, summary) => `Took the key of ${target} out of the vault ${summary}`,
  type_saved_secret: ({ target }, summary) => `Typed the password of ${target} ${summary}`,
  write_saved_secret: ({ target }, summary) => `Wrote the key of ${target} ${summary}`,
  export_recovery_kit: (_, summary) => `Made a recovery kit with ${summary}`,
  import_recovery_kit: (_, summary) => `Restored ${summary} from a recovery kit`,
  let_in: ({ target }) => `Let in ${target}`,
  turn_away: ({ target }) => `Turned away ${target}`,
  began_with_new_key: () => "The vault got a new key, which seals the log from here on",
};
const byCategory: Readonly<Record<string, Describe>> = {
  human_approval: ({ outcome }, summary) => `${outcome === "denied" ? "You refused" : "You allowed"}: ${summary}`,
  // An action such as "update_price" is told as "update price".
  api_call: ({ action, target }, summary) => `Changed something at ${target}: ${action.replaceAll("_", " ")}. ${summary}`,
  remote_session: (_, summary) => summary,
};

/** As the owner would tell it. */
export function describeEvent(event: AuditEvent): string {
  const { category, action, target, outcome, summary = "" } = event;
  // The category goes first, so an approval is told as one whatever its action is.
  const describe = byCategory[category] ?? sentences[action];
  // Empty fields are left out, so no separator stands beside a gap.
  if (!describe) return [action.replaceAll("_", " "), target, outcome, summary].filter(Boolean).join(" · ");
  // Several sentences end with the summary. When it is empty, trim takes away the space left
  // before it.
  const sentence = describe(event, summary).trim();
  return outcome === "failed" ? `Failed: ${sentence}` : sentence;
}
