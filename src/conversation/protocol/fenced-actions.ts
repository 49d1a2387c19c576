import { factsOfTool } from "#common/tools/all-tools.ts";
import { uncover } from "./covered-text.ts";
import { findFrom } from "./tagged-blocks.ts";

const fenceOpening = /```(?:json)?\s*(?=[{[])/gi;
const fenceClosing = /[}\]]\s*```/g;
const toolKeys = /"(tool|tool_name|action|name|function)"\s*:\s*"([^"]+)"/g;

/** Whether something stands so in a text from outside that this chat has read: then it is shown, not meant. */
export type IsFromOutside = (value: unknown) => boolean;

export interface FencedAction {
  /** Of the whole block, fences included. */
  start: number;
  end: number;
  json: string;
}

/** The code blocks of a reply's text that hold an action rather than code to read. */
export function findFencedActions(text: string, isFromOutside: IsFromOutside): FencedAction[] {
  const found: FencedAction[] = [];
  let at = 0;
  for (;;) {
    const opening = findFrom(fenceOpening, text, at);
    const closing = opening && findFrom(fenceClosing, text, opening.end);
    if (!closing) return found;
    const json = uncover(text.slice(opening.end, closing.start + 1));
    if (namesTool(json) && !isQuoted(json, isFromOutside)) found.push({ start: opening.start, end: closing.end, json });
    at = closing.end;
  }
}

export function isQuoted(json: string, isFromOutside: IsFromOutside): boolean {
  try {
    return isFromOutside(JSON.parse(json));
  } catch {
    return isFromOutside(json);
  }
}

/** Much ordinary JSON has a name, a package.json for one: that counts only when it is a tool's. */
function namesTool(json: string): boolean {
  for (const [, key, value = ""] of json.matchAll(toolKeys)) {
    if ((key !== "name" && key !== "function") || factsOfTool(value)) return true;
  }
  return false;
}

export function holdsKnownTool(json: string): boolean {
  return json.includes('"') && [...json.matchAll(toolKeys)].some(([, , value = ""]) => factsOfTool(value));
}
