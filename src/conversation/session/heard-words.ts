import { speechTag, takeClosedBlocks } from "#common/text/tagged-blocks.ts";
import { chatFact } from "./chat-fact.ts";

const heard = chatFact("");

/** To be called with each whole reply that is read out: its model may have written other words for that than the chat shows. */
export function noteHeard(sessionId: string, reply: string): void {
  heard.set(sessionId, takeClosedBlocks(reply, speechTag).contents.join("\n").trim());
}

/** What the owner has heard in place of the last reply; "" for its own text. */
export function heardIn(sessionId: string): string {
  return heard.get(sessionId);
}
