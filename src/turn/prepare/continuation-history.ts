/*
 * Trims a chat for a run that goes on with its task, by patterns over the ids and texts of its
 * messages. One pass in chat order carries a flag from a dropped user message to the next
 * assistant message, which is dropped with it. A prompt that asks for a fresh start gets an empty
 * history. One that asks for outside help keeps earlier requests for it, and canned replies too.
 */
import { isStopWord, mayStopSomethingElse } from "#common/prompts/stop-command.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { asksOwner } from "../answers/answers-question.ts";

const freshStart = phrasePattern("run fully autonomously", "start a fresh", "fresh clean run", "ignore any previous");
const relayedMessage = /_[sb][ua]$/i;
const complaint = /^\s*you look stuck(?:\s*\d+)?[!?.…]*\s*$/i;

const outsideHelper = "(?:zerudoravoz|(?:(?:the|a|an|outside|external) )*web(?:-|\\s*)ai)";
const helpRequest = phrasePattern(
  `ask ${outsideHelper} (?:for (?:help|advice|direction)|to help|what to do)`,
  `(?:help|advice|direction) from ${outsideHelper}`,
  "consult (?:the |a )?web(?:-|\\s*)ai",
);
const cannedReply = new RegExp(
  "I see you requested to ask Zerudoravoz for help|What specific help or direction from Zerudoravoz|"
    + "external Web-AI consultation is restricted in single-agent mode|just say the word,\\s*handsome|"
    + "Everything['’]?s running smoothly!",
  "i",
);

/**
 * What a run that goes on with a task sees of the chat: neither the interruptions nor what they were answered, so
 * that the model doesn't stop once more.
 */
export function filterHistoryForContinuation<Message extends Pick<ChatMessage, "id" | "role" | "content" | "planArtifacts">>(
  messages: readonly Message[],
  newPrompt: string,
): Message[] {
  if (freshStart.test(newPrompt)) return [];
  const asksForHelp = helpRequest.test(newPrompt);
  let dropsNextReply = false;
  return messages.filter(({ id, role, content }, index) => {
    // Returns before the flag is touched, so a relayed message between a dropped prompt and its
    // reply doesn't use it up.
    if (relayedMessage.test(id)) return false;
    if (role === "user") {
      // Taken from the unfiltered list, so a question counts even if it was dropped itself.
      const before = messages[index - 1];
      // "Cancel the booking, or take Saturday?" "Cancel"
      const isAnswer = before !== undefined && asksOwner(before) && mayStopSomethingElse(content);
      // Set anew by each user message that gets here: if a dropped one had no reply, the reply to
      // the next is kept.
      dropsNextReply = complaint.test(content) || (isStopWord(content) && !isAnswer) || (!asksForHelp && helpRequest.test(content));
      return !dropsNextReply;
    }
    if (role !== "assistant") return true;
    if (dropsNextReply) {
      dropsNextReply = false;
      return false;
    }
    return asksForHelp || !cannedReply.test(content);
  });
}
