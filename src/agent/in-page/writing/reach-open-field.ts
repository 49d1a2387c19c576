import { step } from "../step.ts";

/**
 * For a code whose fields take one character each, from the step's target on: goes to the first field that lacks its
 * character. -1 when none does, null where there are no such fields.
 */
export function reachOpenField(code: string): number | null {
  const target = step.target as HTMLInputElement | undefined;
  if (!target?.isConnected || target.localName !== "input" || target.maxLength !== 1) return null;
  const group = target.closest("form, fieldset, [role=group], [role=dialog]") ?? (target.getRootNode() as Document | ShadowRoot);
  const all = [...group.querySelectorAll("input")].filter((field) => field.maxLength === 1 && field.checkVisibility());
  const fields = all.slice(all.indexOf(target));
  if (fields.length < 2) return null;
  const open = fields.findIndex(({ value }, place) => place < code.length && value.toLowerCase() !== code.charAt(place).toLowerCase());
  fields[open]?.focus();
  return open;
}
