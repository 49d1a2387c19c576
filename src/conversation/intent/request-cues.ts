/*
 * Judges from wording alone whether the owner wants an outside review or something from the web.
 * Both checks put the prompt through `inPlainWords` first and then test it against patterns built
 * once, when the module loads. In the web check a veto comes first: an empty prompt or a word for
 * local matters ends it before the reply's claim or the wish itself is looked at.
 */
import { wishPattern } from "#common/guards/owner/owners-speech.ts";
import { inPlainWords } from "#common/guards/owner/plain-words.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";

const advisors = "gemini|claude|chatgpt|argon|carbon|advisor|senior architect";
/**
 * The gap after "send" is at most 45 characters and may run over line breaks. "gpt" stands only in
 * some of the forms, so "critique our plan with GPT" matches while "ask GPT" does not.
 */
const advisorReview = wishPattern(
  `(?:submit|send)\\b[^]{0,45}\\b(?:for review|to (?:the )?(?:${advisors}))`,
  `(?:have|let|make|get) (?:${advisors}|gpt|another llm|outside ai) (?:to )?(?:review|audit|critique|check)`,
  `(?:ask|consult) (?:${advisors}|web\\s*ai)`,
  `(?:review|audit|critique) (?:this|the|my|our) (?:plan|blueprint|architecture|code) (?:in|with|on|via|using) (?:${advisors}|gpt)`,
  `(?:review|audit|critique|check)ed by (?:${advisors}|gpt)`,
  "run (?:an? )?(?:advisor|senior architect|surgical(?: api)?|web(?:-|\\s*)ai) (?:review|audit|critique)",
);

/** The owner wants somebody outside to look the work over. Only how the prompt begins says so. */
export function isOutsideAdvisorReviewRequest(prompt: string): boolean {
  // Cutting before `inPlainWords` bounds the work for huge prompts; a request that starts after
  // the first 420 characters goes unseen.
  return advisorReview.test(inPlainWords(prompt.slice(0, 420)));
}

/**
 * One of these anywhere in the prompt rules out the web: "google the error in my code" fails on
 * "code", although it asks to google.
 */
const noWebMatter = phrasePattern(
  "repo", "repository", "codebase", "code", "files?", "folder", "directory", "function", "class", "stub", "invoice",
  "quickbooks", "crm", "database", "sqlite", "d1", "vault", "log\\s*in", "sign\\s*in", "username", "password", "credentials?",
  "auto-?fill", "wrong account", "wrong email", "vyra bot", "daravor", "vyra bit", "generate", "create", "draw", "design",
  "render", "make", "where did you get", "why (?:are|is|did) you", "stop (?:entering|typing|using|trying)",
  "not using the correct",
);
const claimedSearch = phrasePattern(
  "I (?:just )?searched the web", "(?:I've|I have) searched (?:the web|for)", "here are the web search results",
);
/** "Find the photos on my phone" */
const pictures = "(?:images?|pictures?|photos?|wallpapers?)(?![^.!?]{0,60}\\b(?:my|our)\\b)";
/** Not "Who founded Google?", "the Google Ads report" or "Google charged me twice" */
const googling = "google (?:an?|h(?:er|im|ow)|if|it|some|th(?:at|em?|ese|is|ose)|wh\\w+)(?<!\\b(?:at|by|from|is|of|that|the) google \\w+)";
/**
 * "look" counts only with "up" close behind: in "look the name up on the web" the lookahead passes
 * "the name" and finds "up". The negative lookaheads drop names of things, so "search for online
 * banking" is no search online.
 */
const searchRequest = wishPattern(
  "search (?:on )?(?:the )?(?:web|internet)(?!\\.\\w| app)", "look(?= (?:\\w+ ){0,6}up )(?: \\w+){1,7} on the (?:web|internet)",
  "(?:search|look(?= (?:\\w+ ){0,6}up ))(?: \\w+){0,7} online(?! (?:accounts?|banking|bookings?|orders?|payments?|sales|shop|store))",
  googling, "(?:check|find|look|search)(?: \\w+){0,6} on google(?! (?:ads?|maps|play)(?!\\w))", "duckduckgo",
  `find (?:me )?(?:some )?(?:web )?${pictures}`, `search (?:for )?(?:web )?${pictures}`, `show (?:me )?${pictures} of`, "look up (?:images?|pictures?|photos?) of",
  "open (?:https?://)?[\\w.-]+\\.(?:com|org|net|io|ai|gov|edu)",
);

/** The owner asks for something from the web, or the reply claims to have it from there. */
export function impliesWebSearchIntent({ userPrompt, assistantReplyText }: {
  userPrompt: string;
  assistantReplyText: string;
}): boolean {
  const said = inPlainWords(userPrompt);
  if (!said || noWebMatter.test(said)) return false;
  return claimedSearch.test(assistantReplyText) || searchRequest.test(said);
}
