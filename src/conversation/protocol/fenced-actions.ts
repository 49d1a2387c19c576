import { factsOfTool } from "#common/tools/all-tools.ts";
import { findFrom } from "./tagged-blocks.ts";

const fenceOpening = /```(?:json)?\s*(?=\{)/gi;
const fenceClosing = /\}\s*```/g;
const toolKeys = /"(tool|action|name)"\s*:\s*"([^"]+)"/g;

export interface FencedAction {
  /** Of the whole block, fences included. */
  start: number;
  end: number;
  json: string;
}

/** The code blocks of a reply that hold an action rather than code to read. */
export function findFencedActions(reply: string): FencedAction[] {
  const found: FencedAction[] = [];
  let at = 0;
  for (;;) {
    const opening = findFrom(fenceOpening, reply, at);
    const closing = opening && findFrom(fenceClosing, reply, opening.end);
    if (!closing) return found;
    const json = reply.slice(opening.end, closing.start + 1);
    if (namesTool(json)) found.push({ start: opening.start, end: closing.end, json });
    at = closing.end;
  }
}

/** Much ordinary JSON has a name, a package.json for one: that counts only when it is a tool's. */
function namesTool(json: string): boolean {
  for (const [, key, value = ""] of json.matchAll(toolKeys)) {
    if (key !== "name" || factsOfTool(value)) return true;
  }
  return false;
}
