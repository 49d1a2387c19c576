import { asSaid, isAgreement, isQuestion, notTold } from "#common/guards/owner/owners-speech.ts";
import { bareOrder, inPlainWords } from "#common/guards/owner/plain-words.ts";
import { forbidsAnyChange, justPlanning } from "#common/prompts/forbids-any-change.ts";
import { withoutNegatedClauses } from "#common/prompts/prompt-cues.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { addSessionConstraint, liftSessionConstraints, taskFilterStart } from "#conversation/ledger/mission-ledger.ts";
import { isBuildApprovalPhrase } from "#conversation/intent/build-approval.ts";
import { beginsTask, lastParagraphOf } from "#conversation/ledger/prompt-intents.ts";
import { messagesIn } from "#conversation/session/chat-store.ts";
import { asksForChange } from "../playbooks/playbook-hit.ts";

const timeFilter = phrasePattern(
  // "It was broken for the last 2 weeks" asks for nothing of that time.
  "(?<!\\b(?:been|was|were)\\b[^.!?\\n]{0,40})(?:(?:for|in|from) the )?(?:past|last) \\d+ (?:hour|day|week|month)s?", "go back \\d+ (?:hour|day|week)s?",
  "only (?:today|yesterday)(?:'s)?", "skip (?:the )?first \\d+",
);
/** "And those of last month?", "All invoices, please" */
const otherTime = phrasePattern(
  "today", "yesterday", "(?:this|last|past|previous) (?:week|month|quarter|year)", "older", "earlier", "20\\d\\d",
  "all(?! (?:of )?(?:these|those)(?!\\w))", "every(?:thing)?", "the rest", "(?:no|drop|remove|without) (?:the )?filter",
  "(?:in|of|from|for|since) (?:january|february|march|april|may|june|july|august|september|october|november|december)",
);
/** "And who owes me money?", "Show them as a table" */
const refersBack = phrasePattern("and", "also", "it", "others?", "same", "that", "them", "there", "these", "they", "those");
/** Not "I don't code, so build it for me" */
const planningWish = phrasePattern(
  `(?=d)(?<!(?<!\\w)we )${notTold}(?:don't|do not) code(?= ?(?:$|[.!?;,:)])| (?:anything|now|yet)(?!\\w))`, "no coding(?: yet)?(?: please)?(?= ?(?:$|[.!?;,:)]))", justPlanning,
);
/** "Do it, and report back when it's done" wants the work. */
const reportWish = phrasePattern(
  "(?:analy[sz]e|audit|check|compare|inspect|look|read|review|see|test)(?!\\w)[^.!?\\n]{0,120}(?<!\\w)report back", "(?:just|only) report back", "report back only",
);
const codingWish = phrasePattern(
  "build", "code it", "implement", "program", "refactor", "develop",
  "(?:write|fix|change|edit|add|create) .{0,40}(?:code|files?|functions?|components?|tests?|bugs?|pages?|apps?|projects?|scripts?|features?)",
);
const workWish = phrasePattern("make", "repair", "mend", "solve", "resolve", "improve", "rewrite", "write", "rename", "move", "replace", "install", "deploy", "finish", "complete", "clean up", "get .{1,60} (?:working|running|to work|green)");
/** "Add a phase for the launch" goes on planning. */
const planTalk = phrasePattern("plans?", "phases?", "milestones?", "lists?", "summary", "outline", "drafts?", "ideas?", "risks?", "answers?", "text", "e-?mails?", "letters?");
/** Also what the studio says for him when he approves a plan. */
const goAhead = new RegExp(`^(?:${[
  "approved blueprint", "approve the plan", "carry (?:(?:it|that|the plan) out|out (?:it|the plan))", "code(?= it| now|$)", "do (?:it|so|that|this)", "execute",
  "go(?= ahead| for it|$)", "proceed", "run with it", "work on it", "(?:begin|get|start)(?= building| coding| going| it done| now| on it| started| to work| working|$)",
  "(?:begin|build|continue|do|go on|start)(?: with)? (?:(?:first|last|next|the) ){0,2}(?:milestone|one|phase|step)",
  "fang an", "leg los", "mach (?:das|es)", "adelante", "vas y",
].join("|")})(?= |$)`);
/** "Shall I start?" */
const offersWork = phrasePattern("begin", "build", "cod(?:e|ing)", "execute", "go ahead", "implement", "proceed", "start");
/** "How would you make it faster?" only wants to know. */
const openQuestion = /(?<![^.!?\n])\s*(?:(?:and|but|so|ok|okay)[, ]+)?(?:how|what|when|where|which|who|why)\b[^.!?\n]*\?/gi;
const noCoding = "Do NOT create coding projects or modify code files in this session";

/** Takes from the chat what the owner held it to, where he wants something else now. */
export function liftOutdatedWishes(sessionId: string, text: string): void {
  // Who then wants to see all clients, doesn't mean those of last week.
  const isAboutElse = (beginsTask(text) || isQuestion(text)) && !refersBack.test(text);
  if (timeFilter.test(text) || otherTime.test(text) || isAboutElse) liftSessionConstraints(sessionId, taskFilterStart);
  const wantsWork = asksForWork(text) && !planTalk.test(wantedIn(text));
  const goesOn = isBuildApprovalPhrase(text) || asksForCode(text) || saysGoAhead(sessionId, text) || wantsWork;
  if (goesOn && !wantsNoCoding(text)) liftSessionConstraints(sessionId, noCoding);
}

/** Holds the chat to the time that the owner asks about, and to planning where he wants no more. Gives what is new of that. */
export function noteWishesForChat(sessionId: string, text: string): string | undefined {
  const [phrase] = timeFilter.exec(text) ?? [];
  const wantsNoCode = wantsNoCoding(text) || (reportWish.test(text) && !asksForCode(text) && !asksForWork(text));
  const wishes = [...(phrase ? [taskFilterStart + phrase] : []), ...(wantsNoCode ? [noCoding] : [])];
  for (const wish of wishes) addSessionConstraint(sessionId, wish);
  return wishes[0];
}

/** "The plan is fine, let's start", or "Yes, please" where he was asked */
function saysGoAhead(sessionId: string, text: string): boolean {
  if (text.split(/[.!?,;\n]+/).some((clause) => goAhead.test(asSaid(bareOrder(clause))))) return true;
  const reply = messagesIn(sessionId).findLast(({ role, content }) => role === "assistant" && content !== "")?.content ?? "";
  const [question = ""] = /[^.!?\n]*\?\s*$/.exec(lastParagraphOf(reply)) ?? [];
  return isAgreement(text) && offersWork.test(question);
}

function wantsNoCoding(text: string): boolean {
  return planningWish.test(inPlainWords(text)) || forbidsAnyChange(text);
}

function asksForCode(text: string): boolean {
  return codingWish.test(wantedIn(text));
}

function asksForWork(text: string): boolean {
  const wanted = wantedIn(text);
  return workWish.test(wanted) || asksForChange(wanted);
}

function wantedIn(text: string): string {
  return withoutNegatedClauses(text.replace(openQuestion, " "));
}
