import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import { withoutEntities } from "#common/text/without-entities.ts";
import { findSpokenCodes } from "#common/vault/spoken-code.ts";
import { findSpokenPassword } from "#common/vault/spoken-password.ts";
import { mayBeEnglish } from "./english.ts";
import { normalizeVocalExpressionTags, restoreProtectedVocalTags } from "./vocal-tags.ts";

type Rule = readonly [pattern: RegExp, replacement: string];

const unspokenBlocks: readonly Rule[] = [
  [/<vyra_action\b[\s\S]*?(?:<\/vyra_action>|$)/gi, " "],
  [/<vyra_media\b[^>]*(?:>|$)/gi, " "],
  [/(`{3,}|~{3,})[\s\S]*?(?:\1|$)/g, " "],
  [/^[ \t]*>[ \t]*(?:🌐|🧊|🎙️?).*$/gmu, " "],
  // The kind of a highlighted quote, such as "[!NOTE]".
  [/^[ \t]*>[ \t]*\[![a-z]+\]/gim, " "],
  [/^[ \t]*([-*_])(?:[ \t]*\1){2,}[ \t]*$/gm, " "],
  // Tables, with a line at the edge or without.
  [/^[ \t]*\|.*$/gm, " "],
  [/^.*\|.*\n[ \t]*:?-+:?[ \t]*(?:\|[ \t]*:?-+:?[ \t]*)+(?:\n.*\|.*)*/gm, " "],
];
const heading = /^[ \t]*#{1,6}[ \t]+(.+?)[ \t#]*$/gm;
/** "**Ready.**" is a sentence. */
const boldLabel = /^[ \t]*\*\*([^*\n]{1,79}[^*\n.!?…。！？]):?\*\*[ \t]*:?[ \t]*$/gm;

/** Takes out what nobody wants to hear. With `keepStructure`, headings are read out. */
function stripNonSpokenBlocks(text: string, keepStructure: boolean): string {
  const spoken = replaceAllOf(text, unspokenBlocks);
  return [heading, boldLabel].reduce((rest, pattern) => rest.replace(pattern, (line, title: string, at: number) => {
    // A heading tells what stands below it. With nothing there, it is the message.
    const isMessage = at + line.length === rest.length;
    if (!keepStructure && !isMessage) return " ";
    const label = title.replace(/:$/, "");
    return /[.!?…。！？]$/.test(label) ? `${label} ` : `${label}. `;
  }), spoken);
}

const links: readonly Rule[] = [
  // The number of a source, such as "[2]", is no word of the sentence; in code it may be one.
  [/(`[^`\n]*`)|(?<=\S ?)\[\^?\d{1,3}\](?:\([^()\s]*\))?|【[^】\n]*】/g, "$1"],
  [/!?\[([^\]\n]*)\]\([^()\s]*(?:\([^()\s]*\)[^()\s]*)*(?:\s+"[^"\n]*")?\)/g, "$1"],
  // The signs of the sentence, and text that follows without a blank, belong to no address.
  [/(?:\b[a-z][a-z\d+.-]*:\/\/|\bwww\.)(?:[^\s"'<>)\]“”‘’«»、。，；*|]*[^\s"'<>)\]“”‘’«»、。，；*|.,;:!?…])?/gi, " "],
  [/(?<![\p{L}\p{N}@./-])((?:[\p{L}\p{N}-]+\.)+(?:com|org|net|io|dev|app|ai|eu|de|ch|at|fr|uk|test))\/[^\s"'`<>)\]]*[^\s"'`<>)\].,;:!?]/giu, "$1"],
  [/\b[a-z]:\\[^\s"'`)]*/gi, " "],
  // Of a file, its name is enough.
  [/(?<![\p{L}\p{N}_./~])~?\/(?:[\p{L}\p{N}_.@-]+\/)+/gu, ""],
  [/(?<![\p{L}\p{N}_./-])(?:[\p{L}\p{N}_.@-]+\/)+(?=[\p{L}\p{N}_-][\p{L}\p{N}_.-]*\.[a-z]{1,5}\b)/giu, ""],
  // The same of a folder: `Documents/Invoices` is no choice of two. But `3/4` is a number, and `npm run build/test` a command.
  [/`\p{L}[\p{L}\p{N}_.@-]*\/(?:[\p{L}\p{N}_.@ -]+\/)*([\p{L}\p{N}_.@ -]+)\/?`/gu, "$1"],
  // Keys, digests and other data.
  [/(?<![\w+/=])(?=[a-z+/=]*\d)[a-z\d+/=]{32,}/gi, " "],
];
const markup: readonly Rule[] = [
  // What is left of tags, whole or half written.
  [/<\/?vyra_[^<>]*>?|<\/?[a-z][^<>]*>/gi, " "],
  [/`([^`\n]+)`/g, "$1"],
  [/\*\*(.+?)\*\*/gs, "$1"],
  [/(?<![\p{L}\p{N}])\*(?!\s)([^*\n]+)\*(?![\p{L}\p{N}])/gu, "$1"],
  [/(?<![\p{L}\p{N}_])(__?)([^_\n]+)\1(?![\p{L}\p{N}_])/gu, "$2"],
  // ":-)", and "<3" where it is no number.
  [/(?<=^|\s)(?:[:;]-?[)(DP]|<3)(?=\s*(?:$|[.!?,]|\p{Lu}\p{Ll}))/gmu, " "],
  [/(?<![\p{L}\p{N}])([CFJ])#(?![\p{L}\p{N}])/gu, "$1 sharp"],
  [/(?:\p{Extended_Pictographic}\ufe0f|\p{Emoji_Presentation})\p{Emoji_Modifier}?\u200d?|[\ufe0f\u20e3]/gu, " "],
];
const labelledItem = /^[ \t]*(?:[-*•]|\d{1,3}\.)[ \t]+\*\*([^*\n]+?)(?::\*\*|\*\*[ \t]*:)[ \t]*/gm;
/** Between paragraphs and between items the voice makes a pause, also where no full stop stands. */
const openLineEnd = /(?<=[\p{L}\p{N}\p{Sc}%)\]"'”’»][*`]{0,3}(?: ?[\p{So}\ufe0f]{1,6})?)[ \t]*\n(?=\s*\n|\s*(?:[-*•]|\d{1,3}[.)]|\p{Extended_Pictographic}\ufe0f?)\s|\*\*\p{L})/gu;
const inlineCode: Rule = [/`[^`\n]*`/g, " "];
const bullets: Rule = [/^[ \t]*(?:[-*•>][ \t]+)+(?:\[[ x]\][ \t]+)?/gim, ""];
/** "24. Dezember" begins no item. */
const numbering = /^[ \t]*(\d{1,3})\.[ \t]+(?!jan|feb|mar|apr|ma[ij]|jun|jul|aug|sep|o[ck]t|nov|de[cz])/gim;

/** "17. The newest came today." is an answer: in a list, another number stands before or behind it. */
function withoutNumbering(text: string, before: string): string {
  const numbers = new Set([...`${before}${text}`.matchAll(numbering)].map(([, number]) => Number(number)));
  const isInLine = /[^\n\s][ \t]*$/.test(before);
  return text.replace(numbering, (marker, number: string, at: number) => {
    const isItem = number === "1" || numbers.has(Number(number) - 1) || numbers.has(Number(number) + 1);
    return isItem && !(isInLine && at === 0) ? "" : marker;
  });
}

const englishSigns: readonly Rule[] = [
  [/\s*(?:⇄|↔|<->)\s*/g, " and "],
  [/\s*(?:->|=>|→|⇒)\s*/g, " to "],
  [/\s*&+\s*/g, " and "],
  [/<(?=\s?[\d$€£])/g, " less than "],
  [/>(?=\s?[\d$€£])/g, " more than "],
  [/(?<=\d)\s?\*\s?(?=\d)/g, " times "],
  [/\band\/or\b/gi, "and or"],
  [/\/(?=(?:h|hr|hour|s|sec|min|minute|day|week|mo|month|yr|year)\b)/g, " per "],
  // "24/7" and dates are read as they stand.
  [/(?<=[\p{L}_])\/(?=[\p{L}\p{N}_])|(?<=\p{N})\/(?=[\p{L}_])/gu, " or "],
];
/** The voices read "&" in their own language. */
const otherSigns: readonly Rule[] = [
  [/\s*(?:⇄|↔|<->|->|=>|→|⇒)\s*/g, ", "],
  [/(?<=\p{L}{3})\/(?=\p{L}{2})/gu, " "],
];
const leftOvers: readonly Rule[] = [
  // "Settings > Billing"
  [/ > /g, ", "],
  [/[*~`#|^[\]{}<>\\]/g, " "],
  [/\s*[-—]{2,}\s*/g, ", "],
  [/:(?=\s)/g, ","],
  [/\s+(?=[.,;:!?…](?:\s|$))/g, ""],
];

/** What is to be heard of a text; maybe nothing. Cues for the voice stay in it, as tags. `before` has been heard already. */
export function cleanTextForSpeech(text: string, keepStructure = false, before = ""): string {
  // Rules that try each blank of a long run would take seconds.
  const tidy = text.replace(/[^\S\n]+/g, " ").replace(/\n\s*\n\s*/g, "\n\n");
  const spoken = replaceAllOf(withoutSecrets(stripNonSpokenBlocks(tidy, keepStructure), before), links);
  const marked = normalizeVocalExpressionTags(spoken).replace(openLineEnd, ".\n").replace(labelledItem, keepStructure ? "$1. " : "$1, ");
  const words = withoutEntities(replaceAllOf(marked, markup));
  // Of a short sentence alone, nobody could tell.
  const isEnglish = mayBeEnglish(`${replaceAllOf(stripNonSpokenBlocks(before, true), [...links, inlineCode])} ${words}`);
  const lines = replaceAllOf(words, [bullets]);
  const signs = isEnglish ? englishSigns : otherSigns;
  return restoreProtectedVocalTags(replaceAllOf(isEnglish ? withoutNumbering(lines, before) : lines, [...signs, ...leftOvers]));
}

/** Others may be in the room. What names a password may stand in the line before. */
function withoutSecrets(text: string, before: string): string {
  const cover = "•••";
  let named = before;
  let covered = scrubSensitiveText(text).scrubbedText.replace(/\[REDACTED_\w+\]/g, cover);
  for (;;) {
    const { password = "" } = findSpokenPassword(named + covered) ?? {};
    if (password.length <= cover.length) break;
    named = named.includes(password) || covered.includes(password) ? named.replaceAll(password, cover) : "";
    covered = covered.replaceAll(password, cover);
  }
  for (const code of findSpokenCodes(named + covered)) covered = covered.replaceAll(code, cover);
  return covered.replaceAll(cover, " ");
}

function replaceAllOf(text: string, rules: readonly Rule[]): string {
  return rules.reduce((rest, [pattern, replacement]) => rest.replace(pattern, replacement), text);
}
