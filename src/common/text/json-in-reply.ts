import { stripThinkBlocks } from "./tagged-blocks.ts";

/** The JSON object that a model wrote, whatever stands around it; undefined when there is none. Its thoughts may hold drafts. */
export function jsonInReply(reply: string): unknown {
  const answer = stripThinkBlocks(reply);
  try {
    return JSON.parse(answer.slice(answer.indexOf("{"), answer.lastIndexOf("}") + 1));
  } catch {
    return undefined;
  }
}
