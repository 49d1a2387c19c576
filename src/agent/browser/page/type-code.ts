import type { DockedBrowserAgent } from "../core/contract.ts";
import type { FrameWay } from "../snapshot/snapshot-contract.ts";
import type { PageWorld } from "../snapshot/page-scripts/page-world.ts";
import { callInPage } from "./script-methods.ts";

interface CodeToType {
  text: string;
  submit: boolean;
  /** Where the first field is. */
  x: number;
  y: number;
  frame?: FrameWay;
}

/**
 * Types a code into fields that take one character each, from the step's target on. Most pages go on to the next field by themselves; what they
 * leave out is put in one by one. Null where the target takes more than a character.
 */
export async function typeCode(
  agent: DockedBrowserAgent, { text, submit, x, y, frame }: CodeToType, signal: AbortSignal,
): Promise<boolean | { problem: string } | null> {
  const code = text.replace(/[\s-]/g, "");
  const findOpen = async () => {
    const open = await callInPage(agent, reachOpenField, [code], frame && { frame });
    return open.ok ? (open.value ?? null) : null;
  };
  if (code.length < 2 || (await findOpen()) === null) return null;

  let isTyped = await agent.sendNativeTrustedText({ x, y, text: code, clearFirst: true, submit: false }, signal);
  // A page that has the whole code may have gone on with it.
  let open = await findOpen();
  for (let round = 0; isTyped && open !== null && open >= 0 && round < code.length; round += 1) {
    isTyped = await agent.sendNativeTrustedText({ text: code.charAt(open), clearFirst: true, submit: false }, signal);
    open = await findOpen();
  }
  if (!isTyped) return false;
  if (open !== null && open >= 0) return { problem: "The fields of the code don't take all of its characters." };
  return open === null || !submit || agent.sendNativeTrustedText({ text: "", clearFirst: false, submit }, signal);
}

/** Runs in the page: goes to the first field that lacks its character. -1 when none does, null where there are no such fields. */
function reachOpenField(code: string): number | null {
  const target = (globalThis as PageWorld).daravorTarget as HTMLInputElement | undefined;
  if (!target?.isConnected || target.localName !== "input" || target.maxLength !== 1) return null;
  const group = target.closest("form, fieldset, [role=group], [role=dialog]") ?? (target.getRootNode() as Document | ShadowRoot);
  const all = [...group.querySelectorAll("input")].filter((field) => field.maxLength === 1 && field.checkVisibility());
  const fields = all.slice(all.indexOf(target));
  if (fields.length < 2) return null;
  const open = fields.findIndex(({ value }, place) => place < code.length && value.toLowerCase() !== code.charAt(place).toLowerCase());
  fields[open]?.focus();
  return open;
}
