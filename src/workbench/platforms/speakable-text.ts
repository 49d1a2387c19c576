/*
 * Turns a program's Markdown reply into the words to be read aloud, and words what the owner hears
 * after sending a message. For a reply, the speech mode and voice mode first settle how much may
 * be heard; where that is nothing, the text isn't touched. Otherwise code, tables and file names
 * are rewritten while the Markdown marks are still there to find them by, then the text is
 * cleaned, split into sentences, and limited by number and last by length. No state is kept
 * between calls.
 */
import { ordersIn } from "#common/guards/owner/owners-speech.ts";
import { verbosityCharBudget, voiceDeliveryModes } from "#voice/catalogue/delivery-modes.ts";
import { splitSentences } from "#voice/text/split-sentences.ts";
import { cleanTextForSpeech } from "#voice/text/speech-text.ts";
import type { VoiceModeId } from "#voice/voice-types.ts";
import type { PlatformSpeechMode } from "./platform-persona.ts";

interface Portion {
  length: number;
  /**
   * Left out, it lets all sentences through, as slice without an end does.
   */
  sentences?: number;
  /** Where the rest stands, as the owner is told. */
  rest?: string;
}

interface SpeechWishes {
  voiceMode: VoiceModeId;
  speechVerbosity: number;
  /** The program can't go on without the owner. */
  isBlocker?: boolean | undefined;
}

const summary: Portion = { length: 300, sentences: 2, rest: "" };
const longestWholeReply = 3500;
const longestReadCode = 400;
const inChatWindow = " Check the chat window for the full details.";

/** What is heard of a program's reply; "" for nothing. */
export function reduceToSpeakableText(markdown: string, speechMode: PlatformSpeechMode, wishes: SpeechWishes): string {
  const portion = portionOf(speechMode, wishes);
  if (!portion) return "";
  const text = cleanTextForSpeech(withFileNames(speechMode === "full_reply" ? withReadableCode(markdown) : markdown), hasHeadings(speechMode, wishes));
  const sentences = splitSentences(text).map((sentence) => sentence.trim());
  const heard = sentences.slice(0, portion.sentences);
  const question = wishes.isBlocker && sentences.findLast((sentence) => sentence.endsWith("?"));
  // It mostly stands at the end, and nothing goes on without an answer.
  if (question && !heard.includes(question)) heard.splice(-1, 1, question);
  return cutAtWord(heard.join(" "), portion);
}

function hasHeadings(speechMode: PlatformSpeechMode, { voiceMode }: SpeechWishes): boolean {
  return speechMode === "full_reply" || (speechMode !== "short_summary" && voiceDeliveryModes[voiceMode].preserveHeadersAndSteps);
}

/** Of a file, its name is enough, and of a link to one, what it is called. */
function withFileNames(markdown: string): string {
  // The bracket after a link's name is looked at but not taken, so the link is still whole for the
  // cleaning that follows. C:\shop\src\cart.js becomes cart.js.
  return markdown
    .replace(/\[([^\]\n]+?)\.(?:tsx?|jsx?|rs|json|md|css|html|py)\](?=\()/gi, "[$1]")
    .replace(/\b[a-z]:\\(?:[^\s`"'()<>\\]+\\)+([^\s`"'()<>\\]+)/gi, "$1");
}

/** Who wants to hear all of a reply hears short pieces of code and tables, too. */
function withReadableCode(markdown: string): string {
  // The ruling row of a table has to go before cells are joined, or its dashes would be taken for
  // cells. “| Green | 4 |” becomes “Green, 4.”, and the full stop makes the row a sentence of its
  // own.
  return markdown
    .replace(/```[\w-]*\n?([\s\S]*?)```/g, (_, code: string) => (code.length < longestReadCode ? ` ${code} ` : " (code block omitted) "))
    .replace(/^[ \t]*\|[\s:|-]+\|[ \t]*$/gm, "")
    .replace(/^[ \t]*\|(.+)\|[ \t]*$/gm, (_, cells: string) => `${cells.split("|").map((cell) => cell.trim()).join(", ")}.`);
}

/**
 * Null means silence. The program's speech mode goes first; the voice mode is asked just when none
 * of the four checks on it fits.
 */
function portionOf(speechMode: PlatformSpeechMode, { voiceMode, speechVerbosity, isBlocker }: SpeechWishes): Portion | null {
  const budget = verbosityCharBudget(speechVerbosity);
  if (speechMode === "muted") return null;
  if (speechMode === "short_summary") return summary;
  if (speechMode === "full_reply") return { length: longestWholeReply };
  if (speechMode === "smart_skip_code") return { length: Math.min(1400, 2 * budget) };
  const { maxSpokenChars } = voiceDeliveryModes[voiceMode];
  switch (voiceMode) {
    case "concise":
      return summary;
    case "copilot_silent":
      return isBlocker ? { length: maxSpokenChars } : null;
    case "navigator_live":
      return { length: maxSpokenChars, ...(!isBlocker && { sentences: 1, rest: "" }) };
    case "architect_review":
      return { length: maxSpokenChars, rest: " Check the plan card in chat for the full details." };
    case "whisper_companion":
      return { length: budget };
    default:
      // A budget of 100 is raised to 300 and one of 400 doubled to 800, but maxSpokenChars has the
      // last word.
      return { length: Math.min(maxSpokenChars, Math.max(300, 2 * budget)) };
  }
}

function cutAtWord(text: string, { length, rest = inChatWindow }: Portion): string {
  if (text.length <= length) return text;
  // With a length of 300 and an empty rest, 297 characters are kept, so that the three dots still
  // fit. The cut then goes back to the last space, though not past 150, so one long word can't
  // swallow the text.
  const start = text.slice(0, rest === inChatWindow ? Math.max(80, length - 20) : length - 3);
  return `${start.slice(0, Math.max(start.lastIndexOf(" "), length / 2)).trimEnd()}...${rest}`;
}

/**
 * The first match wins: orders that hold both “fix” and “build” are answered as a build.
 */
const acknowledgements: readonly [orders: RegExp, say: (name: string) => string][] = [
  [/\b(?:build|deploy|release|installer|publish|test|compile|push)\b/i, (name) => `On it — starting that build and verification in ${name} now.`],
  [/\b(?:fix|bug|error|broken|debug|repair|issue)\b/i, (name) => `Got it — sending that fix over to ${name} right now.`],
  [/\b(?:plan|audit|report|check|inspect|review|look\s+at)\b/i, (name) => `Sure thing — having ${name} look into that now.`],
];

/** What the owner hears once he has sent a program a message. */
export function buildRelayAcknowledgement(platformName: string, prompt: string, transport: string): string {
  const name = platformName.replace(/ IDE$/i, "").trim();
  if (transport === "win32_unconfirmed_clipboard") return `I copied that to your clipboard — click ${name}'s chat box and press paste, or retry direct send.`;
  // "Why is the build so slow?" starts none.
  const ordered = ordersIn(prompt).join(" ");
  const [, say] = acknowledgements.find(([orders]) => orders.test(ordered)) ?? [];
  return say?.(name) ?? `Got it — I've sent that over to ${name} and I'll let you know once it finishes.`;
}
