/*
 * Turns the raw error of a reply into a sentence that says what to do. The text is tried against
 * an ordered list of causes, and the first match decides; the list of refusals joins in only when
 * the text begins like a provider's message. Without a match the text counts as the studio's own
 * sentence and is kept, with "Try again." added if it gives no advice. Order matters in both
 * lists, as broader patterns stand behind narrower ones.
 */
import { ProviderCatalog } from "#settings/provider-catalog.ts";

/**
 * The detail is left out altogether when there is nothing to add, and isAboutModel is what brings
 * up the button for choosing a model.
 */
export interface ReplyFailure {
  /** What went wrong and what to do next. */
  sentence: string;
  /** The exact words, where the sentence doesn't have them. */
  detail?: string;
  /** The owner puts it right where provider, model and key are chosen. */
  isAboutModel: boolean;
}

/**
 * One row of the lists below. A missing isAboutModel counts as false.
 */
interface Cause {
  about: RegExp;
  sentence: string;
  isAboutModel?: true;
}

/** What the model clients found out themselves. */
const ownFindings: readonly Cause[] = [
  { about: /studio's host does not answer/, sentence: "The studio has stopped on this computer. Start it again, then try again." },
  {
    about: /^No response from Local model/,
    sentence: "No model answers on this computer. Start Ollama or your own model server, or choose another provider.",
    isAboutModel: true,
  },
  {
    about: /^Local model: .*not found/,
    sentence: "This model isn't installed on this computer. Choose one that is, or another provider.",
    isAboutModel: true,
  },
  { about: /^No response from/, sentence: "The provider can't be reached. Check the internet connection, then try again." },
  {
    about: /^No response (?:stream|body)/,
    sentence: "Something else than a reply came back, such as the sign-in page of a network. Check the connection, then try again.",
  },
  { about: /: The connection (?:to|closed)|sent nothing for/, sentence: "The connection was lost in the middle of the reply. Check it, then go on." },
  { about: /timed out after/, sentence: "The model took too long to answer. Try again, or choose a faster one.", isAboutModel: true },
  { about: /refused the request \(/, sentence: "The provider refuses to answer this. Put it in other words, or choose another model.", isAboutModel: true },
];

/** By the words that the providers use. A text can fit several: the first counts. */
const refusals: readonly Cause[] = [
  {
    about: /(?:country|region|location)\b.{0,40}not supported/i,
    sentence: "The provider doesn't serve the country you are in. Choose another one.",
    isAboutModel: true,
  },
  {
    about: /\bcredits?\b|\bbilling|\bquota|\bbalance|\(402\)/i,
    sentence: "What your account at the provider allows is used up. Wait a while, top it up, or choose another provider.",
    isAboutModel: true,
  },
  {
    about: /API[ _-]?key|authenticat|unauthori[sz]ed|credentials|permission|user not found|\(40[13]\)/i,
    sentence: "The provider doesn't accept the key. Paste a new one, or choose another provider.",
    isAboutModel: true,
  },
  {
    about: /context (?:length|window|size)|too (?:long|large|many tokens)|maximum number of tokens|\(413\)/i,
    sentence: "This is too long for the model. Shorten your message or attach less, or choose another model.",
    isAboutModel: true,
  },
  {
    about: /rate.?limit|too many requests|\b429\b/i,
    sentence: "The provider has had too many requests. Try again in a minute, or choose another one.",
    isAboutModel: true,
  },
  {
    about: /model\b.{0,80}(?:not (?:found|exist|supported)|unknown|decommissioned)|valid model|: model: |\(404\)/i,
    sentence: "The provider doesn't know this model. Choose another one.",
    isAboutModel: true,
  },
  { about: /overloaded|unavailable|server.{0,10} error|\(5\d\d\)/i, sentence: "The provider has trouble at the moment. Try again in a minute." },
  { about: /./, sentence: "The provider could not answer. Try again, or choose another model.", isAboutModel: true },
];

/**
 * Taken from the catalog once, when the module loads, so a provider added there is recognised
 * without a change here.
 */
const names = Object.values(ProviderCatalog).map(({ name }) => name).join("|");
/**
 * The name must open the text and be followed by a colon or " API error ". "Claude API error
 * (401): Unauthorized" fits; "Claude needs an API key." does not.
 */
const providersWords = new RegExp(`^(?:${names})(?:: | API error )`);
/** Why nothing more was spent is for the log. The sentence says what to do. */
const fallbackDecision = /\s*Blocked silent paid hosted fallback on HTTP 429 \([^)]*\)\./;
/**
 * Finds out whether a sentence already tells the owner what to do. "Add yours." does; "Something
 * odd." does not and gets "Try again." appended.
 */
const advice = /\b(?:(?:try|ask) again|check|choose|click|say|send|add|wait|open|start)\b/i;

export function explainReplyError(error: string | true): ReplyFailure {
  // true stands for a failure without words. It becomes an empty text that fits no cause and ends
  // as "The reply failed. Try again."
  const reason = error === true ? "" : error.trim();
  // The studio's findings come first, as they are more exact. The last refusal matches any
  // character, so a text in a provider's words never gets past the return below.
  const causes = providersWords.test(reason) ? [...ownFindings, ...refusals] : ownFindings;
  const cause = causes.find(({ about }) => about.test(reason));
  // Cut only from what is shown: the causes are tested on the full reason, where the note's "429"
  // still counts.
  const detail = reason.replace(fallbackDecision, "");
  if (cause) return { sentence: cause.sentence, ...(detail && { detail }), isAboutModel: cause.isAboutModel ?? false };
  // The studio's own sentences mostly say what to do.
  const sentence = advice.test(reason) ? reason : `${reason || "The reply failed."} Try again.`;
  // No detail here, because the sentence already has the exact words.
  return { sentence, isAboutModel: /\bchoose\b|API key/i.test(reason) };
}
