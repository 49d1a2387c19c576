import { asksForDeed, isAgreement, isQuestion, notTold, ownWordsIn, wishPattern } from "#common/guards/owner/owners-speech.ts";
import { bareOrder, inPlainWords } from "#common/guards/owner/plain-words.ts";
import { isStopWord } from "#common/prompts/stop-command.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { extractCancelledDomains, inferDomainScope } from "./domain-scope.ts";

/** Not "Add a new task for Bob" */
const otherTask = "(?:(?:here's|here is|i have|this is) an? |(?<!\\b(?:an?|each|every|my|our|that|the|this) ))(?:new|different) task(?! (?:button|form|list|page|view))";
/** Not "Don't stop working on it", nor "Did it stop downloading?" */
const pivot = wishPattern(
  otherTask, "(?:we|you|i)(?:'re|'m| are| am) (?:no longer|not) working (?:in|on|with)", "not supposed to be doing anything (?:in|on|with)",
  `${notTold}(?<!(?<!\\w)to )stop (?:doing|going|downloading|logging|working)`,
);
const continueWord = new RegExp(`^(?:${[
  "next", "go ahead", "keep (?:it going|going|at it)", "(?:mach )?weiter",
  "(?:continue|resume|proceed|go on|carry on)(?:(?: with)? (?:it|that|(?:the|that|this|your) (?:task|work)))?",
  "(?:continue|resume|go on|carry on|pick up)(?: from)? where (?:we|you) (?:left off|stopped)",
].join("|")})$`, "i");
const assent = /^(?:yes|ok|okay)$/i;
const newTask = wishPattern(otherTask, "switch tasks?", "move on to");
const work = phrasePattern(
  "download", "export", "backup", "back up", "harvest", "scrape", "build", "create", "implement", "refactor", "deploy",
  "inspect", "compare", "audit", "analyze", "review", "check out", "look at", "open https?://\\S+", "navigate to",
);
const questionWord = /^(?:what|why|where|when|who|which)\b/i;
/** "Update me", but not "Update the opening hours" */
const question = new RegExp(
  `^${phrasePattern(
    "how many", "hoe many", "did you", "have you", "are you", "are we",
    "is it", "is that", "can you (?:verify|confirm|check|tell|explain)", "so you", "do you", "d you", "then why",
    "wait what", "status", "progress", "update(?= (?:me|on|us)\\b|\\W*$)",
  ).source}`,
  "i",
);
/** Not "send Ana my resume", nor "write a short resume". */
export const resumeVerb = "resume(?<!\\b(?:an?|the|my|your|his|her|our|their|this) (?:[\\w-]+ )?resume)";
const resume = wishPattern(
  resumeVerb, "unpause", "continue", "pick up", "(?:keep going|go on|go ahead|carry on|proceed)(?= (?:with|in|on))",
  "(?:(?:go|get|switch|come) |(?<=(?:^|[.!?] ?)(?:(?:and|now|ok|okay|so),? )?))back to", "return to",
);

/** Shorter prompts are remarks on the task in hand, not tasks of their own. */
export const shortestTask = 24;

/** Of these alone a prompt asks for nothing: "yes please", "ok, go on", "done, I'm signed in". */
const answeringWords = new Set(
  `yes yeah yep yup sure ok okay right correct exactly fine great perfect good cool please pls thanks thank you no nope not yet
  go on ahead keep going continue proceed resume carry next then now and just do does did it that this so both all them run try again
  done ready finished i i'm i've im ive am have is it's its that's in signed logged
  ja jawohl klar gerne genau bitte danke weiter mach machen das es nein fertig passt
  oui non merci d'accord vas-y allez-y continuez continue fait sí si vale gracias adelante sigue hecho claro por favor
  sì grazie avanti fatto certo sim não obrigado pode`.split(/\s+/),
);
const mostAnsweringWords = 8;
/** Who asks no more than this wants the agent to get on: "well?", "and now?" */
const urgingWords = new Set(
  "well so and now then hello ok okay done ready finished yet und na also jetzt nun fertig et alors maintenant y entonces ahora e allora ora então agora".split(" "),
);
const mostUrgingWords = 3;
/** However short, a prompt that begins like this is a task of its own. */
const order = new RegExp(`^(?:please )?${phrasePattern(
  "write", "tell", "find", "show", "open", "give", "make", "search", "look", "list", "play", "read", "send", "help", "explain", "create",
  "build", "get", "check", "translate", "draw", "plan", "remind", "call", "book", "order", "buy", "fix", "draft", "summari[sz]e", "compare",
  "approve", "ask", "cancel", "delete", "forward", "invite", "message", "move", "pay", "post", "print", "publish", "remove", "reply", "reschedule", "run", "text", "transfer",
  "backup", "connect", "deploy", "install", "lock", "merge", "pause", "rename", "restart", "schedule", "switch", "test", "turn", "unlock", "upload",
).source}`, "i");

export function beginsTask(prompt: string): boolean {
  return order.test(bareOrder(prompt));
}

/** Whether the prompt only answers the agent, whose last reply it follows. Such a prompt is no goal. */
export function isAnswer(prompt: string, reply = ""): boolean {
  const text = prompt.trim();
  const words = inPlainWords(text).toLowerCase().replaceAll("’", "'").split(/[^\p{L}\p{N}'-]+/u).filter(Boolean);
  // "??", "…"
  if (words.length === 0) return text !== "";
  if (text.includes("?")) return words.length <= mostUrgingWords && words.every((word) => urgingWords.has(word));
  if (words.length <= mostAnsweringWords && words.every((word) => answeringWords.has(word))) return true;
  return /[?？؟]/.test(lastParagraphOf(reply)) && text.length < shortestTask && mayAnswer(text);
}

/** There, a reply asks what it wants to know. */
export function lastParagraphOf(reply: string): string {
  return reply.trimEnd().split(/\n\s*\n/).at(-1) ?? "";
}

/** Whether what follows a question can be its answer: nothing in it asks for something else. */
function mayAnswer(prompt: string): boolean {
  return !isQuestion(prompt) && !order.test(inPlainWords(prompt)) && !bringsOtherTask(prompt) && !isStopOrPivotPrompt(prompt);
}

/** Not "Write to Ana that we are late" */
const refersBack = phrasePattern("it", "them", "that(?! (?:an?|he|i|it|my|our|she|the|there|they|we|you|your)\\b)", "those", "these", "both", "(?:first|second|third|last|other) one");
const questionWords = new Set("what which when where whom whose does have shall should will would could want your this that with from there please".split(" "));

/** "Yes, send the invoice", "OK, book": who was asked whether to do so. */
const saysYesTo = /^(?:(?:yes|yeah|yep|yup|sure)\W+(?!.*\b(?:next|now|then)\b)|(?:ok|okay|go ahead and)\W+\w+\W*$)/i;

/** "OK, now find me a plumber" has nothing to do with what was talked of; "Yes, send it to Ana" goes on with it. */
export function bringsOtherTask(prompt: string): boolean {
  return beginsTask(prompt) && !refersBack.test(prompt) && !saysYesTo.test(inPlainWords(prompt));
}

/** "Yes, please", but not "OK, so write to all customers that …" */
export function onlyAgrees(prompt: string): boolean {
  return isAgreement(prompt) && !bringsOtherTask(prompt);
}

/** Whether a prompt has to do with what the agent waits to hear. "Send it to Bob" can answer that; "What is the time?" leaves the question open. */
export function concernsQuestion(prompt: string, question: string): boolean {
  if (isStopOrPivotPrompt(prompt)) return false;
  if (mayAnswer(prompt) || (!isQuestion(prompt) && refersBack.test(prompt))) return true;
  const asked = new Set(wordsIn(question));
  return wordsIn(prompt).some((word) => word.length > 3 && !questionWords.has(word) && asked.has(word));
}

/** Whether the owner stops the work, or turns from it to something else. */
export function isStopOrPivotPrompt(prompt: string): boolean {
  const text = inPlainWords(prompt);
  return isStopWord(text) || pivot.test(text) || extractCancelledDomains(text).length > 0;
}

export function isContinueWord(prompt: string): boolean {
  return continueWord.test(bareOrder(prompt));
}

export function namesNewTask(prompt: string): boolean {
  return newTask.test(prompt);
}

/** Whether the prompt goes on with the mission in hand or asks about it. */
export function isFollowUpPrompt(prompt: string): boolean {
  const text = inPlainWords(prompt);
  if (!text) return true;
  if (isStopOrPivotPrompt(text)) return false;
  if (isContinueWord(text) || assent.test(text)) return true;
  if (text.length >= shortestTask && work.test(text)) return false;
  // "When Ana writes, send her the price list" asks nothing.
  const asksWithWord = questionWord.test(text) && (text.length < shortestTask || isQuestion(text));
  return asksWithWord || question.test(text) || (isQuestion(text) && text.length < 110);
}

/** The scope whose earlier mission the owner wants back, or "". */
export function extractResumedDomain(prompt: string): string {
  const text = ownWordsIn(prompt);
  const wish = resume.exec(text);
  if (!wish || (isQuestion(text) && !asksForDeed(text))) return "";
  const [wanted = ""] = text.slice(wish.index + wish[0].length).slice(0, 60).split(/[.!?;,](?:\s|$)|\n/);
  // "Get back to Ana about the Stripe payout": only what stands right behind it can be a place.
  const [, place = ""] = /^\s+(?:(?:the|my|our)\s+)*(\S+(?:\s+\S+)?)/i.exec(wanted) ?? [];
  const scope = inferDomainScope(/(?:up|to)$/i.test(wish[0]) ? place : wanted);
  return extractCancelledDomains(text).includes(scope) ? "" : scope;
}
