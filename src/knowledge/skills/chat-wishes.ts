import { agreeing, asSaid, notTold } from "#common/guards/owner/owners-speech.ts";
import { forbidsAnyChange } from "#common/prompts/forbids-any-change.ts";
import { withoutNegatedClauses } from "#common/prompts/prompt-cues.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { addSessionConstraint, liftSessionConstraints, taskFilterStart } from "#conversation/ledger/mission-ledger.ts";
import { isBuildApprovalPhrase } from "#conversation/intent/build-approval.ts";
import { beginsTask } from "#conversation/ledger/prompt-intents.ts";
import { asksForChange } from "../playbooks/playbook-hit.ts";

const timeFilter = phrasePattern(
  "(?:(?:for|in|from) the )?(?:past|last) \\d+ (?:hour|day|week|month)s?", "go back \\d+ (?:hour|day|week)s?",
  "only (?:today|yesterday)(?:'s)?", "skip (?:the )?first \\d+",
);
/** "And those of last month?" */
const otherTime = phrasePattern(
  "today", "yesterday", "(?:this|last|past|previous) (?:week|month|quarter|year)", "older", "earlier", "all of (?:them|it)", "all time", "20\\d\\d",
  "(?:in|of|from|for|since) (?:january|february|march|april|may|june|july|august|september|october|november|december)",
);
/** "And who owes me money?", "Show them as a table" */
const refersBack = phrasePattern("and", "also", "it", "others?", "same", "that", "them", "there", "these", "they", "those");
/** Not "I don't code, so build it for me" */
const planningWish = phrasePattern(`(?=d)(?<!(?<!\\w)we )${notTold}(?:don't|do not) code(?= ?(?:$|[.!?;,:)])| (?:anything|now|yet)(?!\\w))`, "no coding(?: yet)?(?: please)?(?= ?(?:$|[.!?;,:)]))", "just planning(?! (?:an?|the|my|our|to)(?!\\w))");
/** Also said of work that he wants done. */
const reportWish = phrasePattern("report back");
const codingWish = phrasePattern(
  "build", "code it", "implement", "program", "refactor", "develop",
  "(?:write|fix|change|edit|add|create) .{0,40}(?:code|files?|functions?|components?|tests?|bugs?|pages?|apps?|projects?|scripts?|features?)",
);
const workWish = phrasePattern("make", "repair", "mend", "solve", "resolve", "improve", "rewrite", "write", "rename", "move", "replace", "install", "deploy", "finish", "complete", "clean up", "get .{1,60} (?:working|running|to work|green)");
/** "Add a phase for the launch" goes on planning. */
const planTalk = phrasePattern("plans?", "phases?", "milestones?", "lists?", "summary", "outline", "drafts?", "ideas?", "risks?", "answers?", "text", "e-?mails?", "letters?");
/** Also what the studio says for him when he approves a plan. */
const goAhead = new RegExp(
  `^(?:(?:${agreeing}|great|good|now|then|please|and) )*(?:go ahead|go for it|do (?:it|that|so)|proceed|carry (?:it|that|the plan) out|execute|`
    + "approved blueprint|(?:do|build|begin|start|go on with|continue with) (?:(?:the|next|first|last) ){0,2}(?:milestone|phase|step)|(?:start|begin)(?= now| building| working| on it|$))(?= |$)",
  "u",
);
/** "How would you make it faster?" only wants to know. */
const openQuestion = /(?<![^.!?\n])\s*(?:(?:and|but|so|ok|okay)[, ]+)?(?:how|what|when|where|which|who|why)\b[^.!?\n]*\?/gi;
const noCoding = "Do NOT create coding projects or modify code files in this session";

/** Takes from the chat what the owner held it to, where he wants something else now. */
export function liftOutdatedWishes(sessionId: string, text: string): void {
  // Who then wants to see all clients, doesn't mean those of last week.
  const isAboutElse = (beginsTask(text) || text.endsWith("?")) && !refersBack.test(text);
  if (timeFilter.test(text) || otherTime.test(text) || isAboutElse) liftSessionConstraints(sessionId, taskFilterStart);
  const wantsWork = asksForWork(text) && !planTalk.test(wantedIn(text));
  const goesOn = isBuildApprovalPhrase(text) || asksForCode(text) || goAhead.test(asSaid(text)) || wantsWork;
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

function wantsNoCoding(text: string): boolean {
  return planningWish.test(text) || forbidsAnyChange(text);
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
