import { asksForDeed, wishPattern } from "#common/guards/owner/owners-speech.ts";
import { inPlainWords } from "#common/guards/owner/plain-words.ts";
import { oneLine } from "#common/text/one-line.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { wordsIn } from "#common/text/words-in.ts";

export type ReleaseMode = "review_before_live" | "full_auto_to_live";

/** The first that matches holds. */
const releasePhrases: readonly (readonly [ReleaseMode | "push_live_now", RegExp])[] = [
  ["full_auto_to_live", phrasePattern(
    "full auto", "fullauto", "auto(?:-| )?push(?: it)?(?: to)? live", "auto(?:-| )?deploy(?: to)? live",
    "(?:deploy|go|push)(?:ing)?(?: it)?(?: to)? live (?:automatically|by (?:it|your)self)",
  )],
  ["review_before_live", phrasePattern(
    "review before (?:(?:going|pushing)(?: to)? )?live", "hold before (?:pushing )?live",
    "ask (?:me )?before (?:(?:pushing|going) )?live", "manual live approval",
  )],
  ["push_live_now", phrasePattern(
    // Not "push live prices to the app"
    "push (?:it (?:to )?|to )live", "push live(?= ?(?:$|[^\\w\\s])| (?:and|if|now|please|today|too|without)\\b)", "deploy(?: it)?(?: to)?(?: the)? live server", "go live now", "approve live (?:push|deploy|deployment)",
  )],
];

const statusRequest = phrasePattern(
  "(?:what's |(?:give|read|show) me )?(?:the )?(?:director|status|qa) report", "read(?: (?:me|off))?(?: the)? report", "give me an? (?:status )?update",
  "what errors? (?:did you find|were found|have you found)", "is there still a bug", "(?:are there )?any open bugs?",
  "check(?:-| )?in on (?:the )?(?:build|project|plan)", "how(?: is|'s) the (?:build|project|plan) going",
);

/** What the owner's words ask of the way to the live site. "Don't push live" counts as a push: the caller decides what words may do. */
export function detectReleaseModeIntent(ownersText: string): ReleaseMode | "push_live_now" | null {
  return releasePhrases.find(([, pattern]) => pattern.test(ownersText))?.[0] ?? null;
}

const holdingBack = /(?<!\w)(?:don['’]?t|not|never|no|stop|without)(?!\w)/i;
/** "Mend the cart before we push live" asks for the cart. */
const anotherTime = /(?<!\w)(?:before|until|after|once|when)(?!\w)/i;

/** "Deploy the new cart to production", "put the shop online": only as an order, for such words also stand in tasks about the code. */
const otherOrder = new RegExp(`^(?:(?:please|now|ok|okay|can you|could you)[, ]+)*(?:${[
  "(?:deploy|publish|push|ship|release|roll out)(?: \\S+){0,5} (?:in)?to (?:the |our |my )?(?:live|production|prod)",
  "deploy (?:it|this|everything|the (?:app|site|shop|website|project|new version))",
  "(?:put|take|bring|get|push) (?:(?:it|this|everything) live|the (?:app|site|shop|website|project|new version) (?:live|online))",
].join("|")})(?: (?:server|site|website|environment))?(?: (?:now|please|yet))?[.!?]*$`, "i");

/** The same, but only where the words want it, and at once. */
export function releaseWishIn(text: string): ReturnType<typeof detectReleaseModeIntent> {
  const intent = detectReleaseModeIntent(text) ?? (otherOrder.test(oneLine(text)) ? "push_live_now" : null);
  return holdingBack.test(text) || (intent === "push_live_now" && anotherTime.test(text)) ? null : intent;
}

/** "Always ask me before you push it live", "Never go live without asking" */
const wantsToBeAsked = wishPattern(
  "ask (?:me )?(?:first )?before (?:you|we|it|anything) (?:deploys?|go(?:es)?|push(?:es)?)(?: (?:it|that|anything))?(?: to)? live",
  "ask (?:me )?(?:first )?before (?:(?:deploying|going|pushing)(?: (?:it|anything))?(?: to)? live|(?:you )?deploy(?:ing)?(?: (?:it|anything))?(?= ?(?:$|[.!])))",
  "(?:never|don't|do not) (?:deploy|go|push)(?: (?:it|anything))?(?: to)? live without (?:asking|my)", "(?:never|don't|do not) deploy(?: (?:it|anything))? without (?:asking|my)",
);
/** "Don't push it live yet": then it doesn't go live by itself either. */
const forbidding = phrasePattern("do not", "don't", "never");
/** "Turn off full auto" */
const ending = phrasePattern("cancel", "disable", "end", "no(?: longer| more)?(?!,)", "off", "stop");
/** Beside an order, these change nothing. */
const orderWords = new Set(
  `a ahead always and app approve approved back bot can change could d enable from go good great hey i it just let like live looks make me mode new now ok okay on perfect please project
  right s server set shop site switch thank thanks that the then this to today turn use version vyra want way website will would yep yes yet you`.split(/\s+/),
);

/** Only where the owner's words are that order and nothing else: "Is it safe to push live?" and "The push live button is broken" are for the model. */
export function releaseOrderIn(ownersText: string): ReturnType<typeof releaseWishIn> {
  const text = inPlainWords(ownersText);
  if (text.endsWith("?") && !asksForDeed(text)) return null;
  const orderWithout = (words: RegExp) => (words.test(text) ? releaseOrderIn(text.replace(words, " ")) : null);
  const forbidden = orderWithout(forbidding);
  const isTakenBack = (forbidden && forbidden !== "review_before_live") || orderWithout(ending) === "full_auto_to_live";
  if (isTakenBack || wantsToBeAsked.test(text)) return "review_before_live";
  const rest = releasePhrases.reduce((words, [, pattern]) => words.replace(pattern, " "), text);
  return otherOrder.test(oneLine(text)) || wordsIn(rest).every((word) => orderWords.has(word)) ? releaseWishIn(text) : null;
}

/** "Read the report that Ana has sent" and "Give me an update on the invoice" are about something else. */
export function isDirectorStatusReportRequest(ownersText: string): boolean {
  const text = inPlainWords(ownersText);
  return statusRequest.test(text) && wordsIn(text.replace(statusRequest, " ")).every((word) => orderWords.has(word));
}
