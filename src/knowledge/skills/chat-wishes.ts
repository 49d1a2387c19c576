import { asSaid, isAgreement, isQuestion, ownWordsIn } from "#common/guards/owner/owners-speech.ts";
import { bareOrder } from "#common/guards/owner/plain-words.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { isBuildApprovalPhrase } from "#conversation/intent/build-approval.ts";
import { addSessionConstraint, liftSessionConstraints, taskFilterStart } from "#conversation/ledger/mission-ledger.ts";
import { goesOnFrom } from "#conversation/ledger/leaves-task.ts";
import { beginsTask, lastParagraphOf } from "#conversation/ledger/prompt-intents.ts";
import { saysToChangeNothing } from "#conversation/reading/changes-nothing.ts";
import { clausesOf, fillingClause } from "#conversation/reading/clauses.ts";
import { messagesIn } from "#conversation/session/chat-store.ts";

const timeFilter = phrasePattern(
  // "It was broken for the last 2 weeks" asks for nothing of that time.
  "(?<!\\b(?:been|was|were)\\b[^.!?\\n]{0,40})(?:(?:for|in|from) the )?(?:past|last) \\d+ (?:hour|day|week|month)s?", "go back \\d+ (?:hour|day|week)s?",
  "only (?:today|yesterday)(?:'s)?", "skip (?:the )?first \\d+",
);
/** "And those of last month?", "The ones before that", "All invoices, please" */
const otherTime = phrasePattern(
  "today", "yesterday", "(?:this|last|past|previous) (?:week|month|quarter|year)", "older", "earlier", "before (?:that|then)", "20\\d\\d",
  "all(?! (?:of )?(?:these|those)(?!\\w))", "every(?:thing)?", "the rest", "(?:no|drop|remove|without) (?:the )?filter",
  "(?:in|of|from|for|since) (?:january|february|march|april|may|june|july|august|september|october|november|december)",
);
/** "Do it, and report back" wants the work. */
const noCodingWish = fillingClause("(?:don't|do not) code(?: anything)?", "only report back", "report back only");
/** Also what the studio says for him when he approves a plan. */
const goAhead =
  /^(?:approved blueprint|execute|start coding|(?:begin|build|continue|do|go on|start)(?: with)? (?:(?:first|last|next|the) ){0,2}(?:milestone|phase|step))(?= |$)/;
/** "Shall I start?" */
const offersWork = phrasePattern("begin", "build", "cod(?:e|ing)", "execute", "go ahead", "implement", "proceed", "start");
const noCoding = "Do NOT create coding projects or modify code files in this session";

/** Takes from the chat what the owner held it to, where he wants something else now. */
export function liftOutdatedWishes(sessionId: string, text: string): void {
  const isOrder = beginsTask(text) && !isQuestion(text);
  // Who then wants to see all clients, doesn't mean those of last week.
  const isAboutElse = (isOrder || isQuestion(text)) && !goesOnFrom(text);
  if (timeFilter.test(text) || otherTime.test(text) || isAboutElse) liftSessionConstraints(sessionId, taskFilterStart);
  if (isOrder || saysGoAhead(sessionId, text)) letChatCode(sessionId);
}

/** Holds the chat to the time that the owner asks about, and to planning where he wants no more. Gives what is new of that. */
export function noteWishesForChat(sessionId: string, text: string): string | undefined {
  const [phrase] = timeFilter.exec(text) ?? [];
  const wantsNoCode = saysToChangeNothing(text) || clausesOf(ownWordsIn(text)).some((clause) => noCodingWish.test(clause));
  if (phrase) addSessionConstraint(sessionId, taskFilterStart + phrase);
  if (wantsNoCode) holdChatToPlanning(sessionId);
  return phrase ? taskFilterStart + phrase : wantsNoCode ? noCoding : undefined;
}

/** Until he wants work done. */
export function holdChatToPlanning(sessionId: string): void {
  addSessionConstraint(sessionId, noCoding);
}

export function letChatCode(sessionId: string): void {
  liftSessionConstraints(sessionId, noCoding);
}

/** "The plan is fine, let's start with phase 1", or "Yes, please" where he was asked */
function saysGoAhead(sessionId: string, text: string): boolean {
  if (clausesOf(text).some((clause) => isBuildApprovalPhrase(clause) || goAhead.test(asSaid(bareOrder(clause))))) return true;
  const reply = messagesIn(sessionId).findLast(({ role, content }) => role === "assistant" && content !== "")?.content ?? "";
  const [question = ""] = /[^.!?\n]*\?\s*$/.exec(lastParagraphOf(reply)) ?? [];
  return isAgreement(text) && offersWork.test(question);
}
