/*
 * Holds the accents a voice can have and applies them in two ways. For voices that read plain
 * text, applyAccentDialect respells the words piece by piece; for voices that take a prompt,
 * buildAccentStylePrompt describes the accent in words. Both look the accent up by its id in one
 * list and bring the intensity into the range of 10 to 100 first. The rewriting functions get it
 * as a level from 0.1 to 1, and several change more words from a certain level on.
 */
import { inCaseOf, rewriteWords } from "./rewrite-speech.ts";

interface AccentDialectOption {
  id: string;
  label: string;
  /** For voices that take a prompt. */
  stylePrompt: string;
  /** Whoever is described with one of these names has it. */
  speakers?: readonly string[];
  /** The local voice has it only in British. */
  preferredBritishKokoro?: boolean;
}

/**
 * Kept apart from the options, so that the exported list doesn't show the rewriting function in
 * its type.
 */
interface Accent extends AccentDialectOption {
  /** The strength goes from 0.1 to 1. Without it, the accent is only in the voice. */
  rewrite?: (text: string, level: number) => string;
}

type Words = Readonly<Record<string, string>>;

/**
 * In percent. It becomes level 0.75, which reaches every threshold in the list below.
 */
const standardIntensity = 75;

/** Whole words, in any case, written as they are given here. */
const exchange = (text: string, words: Words) => exchangeWords(text, words, (_, replacement) => replacement);
/** The same, with a capital where there was one. */
const exchangeInCase = (text: string, words: Words) => exchangeWords(text, words, inCaseOf);

/**
 * The words are exchanged one after the other in the order of the table, each in the text that the
 * one before has left. A replacement can therefore be hit again by a later entry, which matters
 * when words are added.
 */
function exchangeWords(text: string, words: Words, write: (found: string, replacement: string) => string): string {
  return Object.entries(words).reduce((spoken, [word, replacement]) => {
    // Matches whole words only, so "all" leaves "ball" alone, and "don't" is also found with a
    // curly apostrophe. The word goes into the pattern unescaped: keys must not contain characters
    // with a meaning in regular expressions, and only their first apostrophe is widened.
    const pattern = new RegExp(`(?<!\\w)${word.replace("'", "['’]")}(?!\\w)`, "gi");
    // A function as the second argument makes replace take its result literally, even with a "$"
    // in it.
    return spoken.replace(pattern, (found) => write(found, replacement));
  }, text);
}

/** "Talking" becomes "talkin'"; "going" is too short for it. */
function withoutG(text: string): string {
  // Three letters must stand before "ing": "talking" has four, "going" and "thing" have two and
  // stay. Only small letters match, so "TALKING" stays too.
  return text.replace(/(?<=[A-Za-z]{3})ing(?!\w)/g, "in'");
}

function cockney(text: string): string {
  return withoutG(exchange(text, {
    hello: "'ello", house: "'ouse", here: "'ere", have: "'ave", think: "fink", thing: "fing", things: "fings", with: "wiv", brother: "bruvver",
  }));
}

function scottish(text: string): string {
  // "You cannot" first becomes "Ye cannot", with its capital kept, and then "Ye cannae". The words
  // of the second table are written as they stand there, whatever the case was.
  const spoken = exchange(exchangeInCase(text, { you: "ye", your: "yer" }), {
    "don't": "dinnae", "do not": "dinnae", cannot: "cannae", "can't": "cannae", little: "wee",
  });
  return withoutG(exchangeInCase(spoken, { yes: "aye" }));
}

const accents: readonly Accent[] = [
  { id: "american_standard", label: "American (Standard)", stylePrompt: "a plain General American accent" },
  {
    id: "southern_drawl", label: "Southern Drawl", stylePrompt: "a slow, warm Southern American drawl", speakers: ["Texas", "Texan", "cowboy"],
    rewrite(text, level) {
      // withoutG leaves "going" whole, so "going to" can still be found in the next step.
      const spoken = withoutG(exchange(text, { "you all": "y'all" }));
      return level >= 0.6 ? exchange(spoken, { "going to": "fixin to", "about to": "fixin to" }) : spoken;
    },
  },
  {
    id: "new_york", label: "New York", stylePrompt: "a quick New York City accent", speakers: ["New York"],
    rewrite: (text, level) => (level >= 0.45 ? exchange(text, { coffee: "cawfee", talk: "tawk", walk: "wawk", all: "awl" }) : text),
  },
  { id: "london_cockney", label: "London Cockney", stylePrompt: "a cheeky East London Cockney accent", speakers: ["Cockney"], preferredBritishKokoro: true, rewrite: cockney },
  { id: "scottish_highland", label: "Scottish Highland", stylePrompt: "a rolling Scottish Highland accent", speakers: ["Scottish", "Scotland", "Scot"], preferredBritishKokoro: true, rewrite: scottish },
  {
    id: "irish_lilt", label: "Irish Lilt", stylePrompt: "a melodic Irish lilt", speakers: ["Irish", "Ireland"], preferredBritishKokoro: true,
    rewrite: (text, level) => (level >= 0.55 ? exchangeInCase(withoutG(text), { my: "me" }) : withoutG(text)),
  },
  {
    id: "australian_outback", label: "Australian Outback", stylePrompt: "a relaxed Australian outback accent", speakers: ["Australian", "Australia"], preferredBritishKokoro: true,
    rewrite(text, level) {
      const spoken = withoutG(exchange(text, { hello: "G'day" }));
      return level >= 0.6 ? exchange(spoken, { today: "to-die" }) : spoken;
    },
  },
  {
    id: "french_romantic", label: "French", stylePrompt: "a soft, romantic French accent", speakers: ["French", "France"],
    // The inner exchange writes its words as given, since they begin with an apostrophe; the outer
    // one keeps capitals, so "The" becomes "Ze".
    rewrite: (text) => exchangeInCase(exchange(text, { hello: "'ello", here: "'ere", have: "'ave", happy: "'appy" }), {
      the: "ze", this: "zis", that: "zat", these: "zese", those: "zose",
    }),
  },
  {
    id: "german_precision", label: "German", stylePrompt: "a crisp, precise German accent", speakers: ["German", "Germany"],
    rewrite: (text) => exchangeInCase(text, {
      what: "vat", where: "vere", when: "ven", will: "vill", with: "vith", wonderful: "vonderful", the: "ze", this: "zis",
    }),
  },
  {
    id: "russian_slavic", label: "Russian", stylePrompt: "a deep, deliberate Russian accent", speakers: ["Russian", "Russia"],
    rewrite(text, level) {
      const spoken = exchangeInCase(text, { the: "ze", this: "zis", that: "zat" });
      // Drops the article after "is" or "are": "She is a doctor" becomes "She is doctor". "is an"
      // and "is about" don't match, because no word character may follow the "a".
      return level >= 0.75 ? spoken.replace(/(?<!\w)(is|are) a(?!\w)/gi, "$1") : spoken;
    },
  },
  { id: "sneaky_goblin", label: "Sneaky Goblin", stylePrompt: "the quick, scratchy chatter of a sneaky goblin", speakers: ["goblin"], preferredBritishKokoro: true, rewrite: cockney },
  { id: "mountain_dwarf", label: "Mountain Dwarf", stylePrompt: "the hearty, gruff burr of a mountain dwarf", speakers: ["dwarf"], preferredBritishKokoro: true, rewrite: scottish },
  {
    id: "lizardfolk_reptilian", label: "Lizardfolk", stylePrompt: "the long hisses of a reptile", speakers: ["lizard", "dragon"],
    rewrite(text, level) {
      const [hiss, buzz] = level >= 0.65 ? ["sss", "zzz"] : ["ss", "zz"];
      // The steps cover an s between vowels, at the start of a word and at its end, then every z.
      // At level 0.75 "Some houses" becomes "Sssome housssesss". At the end two letters must come
      // before the s, so "as" stays.
      return text
        .replace(/(?<=[aeiouy])s(?=[aeiouy])/gi, hiss)
        .replace(/(?<!\w)s(?=[aeiouy])/gi, (found) => (found === "S" ? "Sss" : hiss))
        .replace(/(?<=[A-Za-z]{2})s(?!\w)/g, hiss)
        .replace(/z/g, buzz);
    },
  },
  {
    id: "werewolf_lycan", label: "Werewolf", stylePrompt: "the low growl of a werewolf", speakers: ["werewolf"],
    rewrite(text, level) {
      const growl = level >= 0.65 ? "rrr" : "rr";
      // "$&" puts the found letters back before the growl: at level 0.75 "great" becomes
      // "grrrreat" and "Red" becomes "Rrred". The second step can't hit the first one's result, as
      // that r no longer starts a word.
      return text
        .replace(/(?<!\w)[gbtcdfp]r(?=[aeiouy])/gi, `$&${growl}`)
        .replace(/(?<!\w)r(?=[aeiouy])/gi, (found) => (found === "R" ? "Rrr" : growl));
    },
  },
  {
    id: "wisp_spirit", label: "Wisp", stylePrompt: "the airy, fading whisper of a spirit", speakers: ["spirit", "ghost"],
    // Lengthens "sh" before a vowel and adds a pause after punctuation, so "Hush, now" becomes
    // "Hush, ... now".
    rewrite: (text) => text.replace(/(?<!\w)sh(?=[aeiouy])/gi, "shhh").replace(/([,;:—])\s+/g, "$1 ... "),
  },
  { id: "ogre_brute", label: "Ogre", stylePrompt: "the slow, heavy rumble of an ogre", rewrite: withoutG },
  { id: "high_elf", label: "High Elf", stylePrompt: "the noble, clear and flowing speech of a high elf", speakers: ["elf"], preferredBritishKokoro: true },
  { id: "pixie_fairy", label: "Pixie", stylePrompt: "the bright, quick and tiny voice of a pixie", speakers: ["pixie", "fairy"], preferredBritishKokoro: true },
];

export const accentDialectOptions: readonly Readonly<AccentDialectOption>[] = accents;

/** Writes a sentence as the bot pronounces it, for voices that read what they get. */
export function applyAccentDialect(text: string, accent: string, intensity = standardIntensity): string {
  // An unknown id gives the empty object, and so the text comes back unchanged, just as with an
  // accent that has no rewrite.
  const { rewrite } = accents.find(({ id }) => id === accent) ?? {};
  return rewrite ? rewriteWords(text, (piece) => rewrite(piece, clamped(intensity) / 100)) : text;
}

/** The same in words, for voices that take a prompt. */
export function buildAccentStylePrompt(accent: string, intensity = standardIntensity): string {
  // The standard accent needs no description and is treated like an unknown one.
  const known = accentDialectOptions.find(({ id }) => id === accent && id !== "american_standard");
  if (!known) return "";
  const percent = clamped(intensity);
  // The bounds belong to the upper step: 80 is already "thick", 50 already "clear", and the
  // standard 75 falls in the middle.
  const strength = percent >= 80 ? "thick, unmistakable, full-strength" : percent >= 50 ? "clear, authentic, natural" : "subtle, light hint of";
  return `${known.stylePrompt} (${strength} accent/creature dialect at ${percent}% intensity)`;
}

/**
 * An intensity of 5 counts as 10 and one of 130 as 100, so even the weakest setting leaves a
 * trace.
 */
function clamped(intensity: number): number {
  return Math.min(100, Math.max(10, intensity));
}
