import type { DockedBrowserAgent } from "../core/contract.ts";
import type { FrameWay } from "../snapshot/snapshot-contract.ts";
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
    const open = await callInPage(agent, "reachOpenField", [code], frame && { frame });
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
  if (open !== null && open >= 0) return { problem: "The fields of the code don't take all of its characters. Compare it with what the page asks for." };
  return open === null || !submit || agent.sendNativeTrustedText({ text: "", clearFirst: false, submit }, signal);
}
