import { stripThinkBlocks } from "./tagged-blocks.ts";

/** The JSON object that a model wrote, whatever stands around it; undefined when there is none. Thoughts before it may hold drafts. */
export function jsonInReply(reply: string): unknown {
  const answer = /^\s*\{/.test(reply) ? reply : stripThinkBlocks(reply);
  try {
    return JSON.parse(answer.slice(answer.indexOf("{"), answer.lastIndexOf("}") + 1));
  } catch {
    return undefined;
  }
}
