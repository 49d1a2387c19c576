/*
 * Respells a text so that a plain voice sounds impeded, or describes the same impediments in a
 * prompt. Both paths look up ids in one table. For respelling, the table's order decides, and each
 * rewrite works on the result of the one before; the tags in the text are kept away from them. For
 * prompts, the order of the ids given decides, and a phrase about the voice's resonance may come
 * first.
 */
import { inCaseOf, rewriteWords } from "./rewrite-speech.ts";

interface SpeechImpedimentOption {
  id: string;
  label: string;
  shortLabel: string;
  description: string;
  /** Whoever is described with one of these names has it. */
  speakers?: readonly string[];
  /** For voices that take a prompt. */
  stylePrompt: string;
  /** Shows it off when the owner tests the voice. */
  sampleSentence: string;
}

/**
 * Adds the respelling to what menus need. A rewrite gets the words between two tags, not the whole
 * text, so anything it counts starts again after each tag.
 */
interface Impediment extends SpeechImpedimentOption {
  /** The strength goes from 0.1 to 1. */
  rewrite: (text: string, level: number) => string;
}

/**
 * In percent. It also replaces an intensity of 0, and several thresholds of 0.65 lie exactly on
 * it, so the standard strength includes those steps.
 */
const standardIntensity = 65;

/** The letter at the start of a word, before a vowel. */
function initial(letter: string, replacement: string): (text: string) => string {
  // The vowel is only looked at, not consumed, and y counts as one. So "so" matches, but neither
  // "stop" nor the s within "also" does.
  const pattern = new RegExp(`(?<!\\w)${letter}(?=[aeiouy])`, "gi");
  return (text) => text.replace(pattern, (found) => inCaseOf(found, replacement));
}

const initialS = initial("s", "th");
const initialZ = initial("z", "th");
const initialR = initial("r", "w");
const initialL = initial("l", "w");
const slurredS = initial("s", "sh");
const whistledS = initial("s", "ss");
const hissedS = initial("s", "sss");
const tuskedV = initial("v", "bw");
const blockedM = initial("m", "mb");
const blockedN = initial("n", "nd");

/** In the order in which they change a text. */
const impediments: readonly Impediment[] = [
  {
    id: "frontal_lisp", label: "Frontal Lisp", shortLabel: "Lisp", description: "The tongue slips between the teeth: s becomes th.",
    stylePrompt: "speaks with a frontal lisp, every s and z softened to th", sampleSentence: "Sunny Sunday mornings are simply sensational.",
    rewrite(text, level) {
      // Double letters go first. "Sssam" becomes "Tham", and "kiss" becomes "kith"; the plural
      // step alone would take just the last s and leave "kisth".
      const ends = text.replace(/(?<!\w)s(?:sh?)+/gi, (found) => inCaseOf(found, "th")).replace(/(?<=[a-z])ss(?!\w)/gi, "th");
      // After a t the tongue is there already.
      const plurals = level >= 0.45 ? ends.replace(/(?<=[A-Za-z])t?s(?!\w)/g, "th") : ends;
      const initials = initialZ(initialS(plurals));
      // An s between vowels needs the full standard strength: "busy" stays at 50 and becomes
      // "buthy" at 65.
      return level >= 0.65 ? initials.replace(/(?<=[aeiouy])s(?=[aeiouy])/gi, "th") : initials;
    },
  },
  {
    id: "lateral_lisp", label: "Lateral Lisp", shortLabel: "Slushy S", description: "The air leaves at the sides of the tongue: s becomes sh.",
    stylePrompt: "speaks with a lateral lisp, a wet and slushy s", sampleSentence: "Some messages pass through several classes.",
    // The second step needs a letter before the double s, so it works within and at the end of
    // words: "classes" gives "clashes". A single s there stays.
    rewrite: (text) => slurredS(text).replace(/(?<=[A-Za-z])ss/g, "sh"),
  },
  {
    id: "missing_tooth_whistle", label: "Missing Tooth Whistle", shortLabel: "Whistle", description: "Each s whistles through a gap in the teeth.",
    stylePrompt: "whistles every s through a missing front tooth", sampleSentence: "So I said something silly to the sailor.",
    rewrite: whistledS,
  },
  {
    id: "rhotacism", label: "Soft R", shortLabel: "Soft R", description: "The r doesn't roll: it becomes w.",
    stylePrompt: "can't pronounce r, which comes out as a soft w", sampleSentence: "Really brave rabbits run around the red river.",
    rewrite(text, level) {
      // The r after a consonant, as in "great", which gives "gweat". From 0.6 the r between vowels
      // follows, and "very" gives "vewy".
      const soft = initialR(text).replace(/(?<=[bdfgkptvBDFGKPTV])r(?=[aeiouyAEIOUY])/g, "w");
      return level >= 0.6 ? soft.replace(/(?<=[aeiouy])r(?=[aeiouy])/gi, "w") : soft;
    },
  },
  {
    id: "lambdacism", label: "Soft L", shortLabel: "Soft L", description: "The l becomes w.",
    stylePrompt: "can't pronounce l, which comes out as a soft w", sampleSentence: "Little yellow lemons look lovely.",
    // Within a word only a double l between vowels changes: "yellow" gives "yewow".
    rewrite: (text) => initialL(text).replace(/(?<=[aeiouy])ll(?=[aeiouy])/gi, "w"),
  },
  {
    id: "ogre_tusks", label: "Ogre Tusks", shortLabel: "Tusks", description: "Large lower tusks keep the lips from closing.",
    stylePrompt: "speaks around large lower tusks, with heavy, half-open lips", sampleSentence: "The village promised me a very proper dinner.",
    rewrite(text, level) {
      // Only the p is replaced and the r stays: "proper" gives "bwroper".
      const tusked = tuskedV(text).replace(/(?<!\w)[pP](?=r)/g, (found) => inCaseOf(found, "bw"));
      return level >= 0.55 ? tusked.replace(/(?<!\w)th(?=[aeiouy])/gi, "d") : tusked;
    },
  },
  {
    id: "vampire_fangs", label: "Vampire Fangs", shortLabel: "Fangs", description: "Each s hisses past long fangs.",
    stylePrompt: "hisses softly past long vampire fangs", sampleSentence: "Such a silent night, and yes, it is so sweet.", speakers: ["vampire"],
    // The s at the end hisses only after a vowel: "yes" gives "yess", while "cats" stays.
    rewrite: (text) => hissedS(text).replace(/(?<=[aeiouy])s(?!\w)/g, "ss"),
  },
  {
    id: "stuffed_nose", label: "Stuffed Nose", shortLabel: "Stuffed Nose", description: "A heavy cold: m and n are blocked.",
    stylePrompt: "speaks with a completely blocked nose, as in a heavy cold", sampleSentence: "My nose needs more medicine now.",
    rewrite: (text) => blockedN(blockedM(text)),
  },
  {
    id: "tavern_tipsy", label: "Tavern Tipsy", shortLabel: "Tipsy", description: "A late evening at the tavern: s slurs to sh.",
    stylePrompt: "slurs the words a little, cheerful after a long evening at the tavern", sampleSentence: "Stop, I can still speak and stand straight, yes.",
    rewrite(text, level) {
      // Covers the s before t, k, l or p, so "stop" gives "shtop" and "so" stays. From 0.65 the s
      // at the end joins in: "yes" gives "yesh".
      const slurred = text.replace(/(?<!\w)[sS](?=[tklp])/g, (found) => inCaseOf(found, "sh"));
      return level >= 0.65 ? slurred.replace(/(?<=[aeiouy])s(?!\w)/g, "sh") : slurred;
    },
  },
  {
    id: "stutter", label: "Stutter", shortLabel: "Stutter", description: "Repeats the first sound of a word or two.",
    stylePrompt: "stutters now and then on the first sound of a word", sampleSentence: "Hello there, could you please wait for me?",
    rewrite(text, level) {
      // How many words may still stutter in this piece: two from 0.7, else one.
      let left = level >= 0.7 ? 2 : 1;
      // Fits words of four letters or more that begin with a consonant other than x and go on in
      // small letters. "The" is too short, so in "The Hello there" the first to stutter is
      // "H-hello".
      return text.replace(/(?<!\w)(?![aeiouxyAEIOUXY])([A-Za-z])([a-z]{3,})(?!\w)/g, (word, first: string, rest: string) =>
        left-- > 0 ? `${first}-${first.toLowerCase()}${rest}` : word);
    },
  },
  {
    id: "glitchy_android", label: "Glitchy Android", shortLabel: "Glitch", description: "A machine that gets stuck on a syllable.",
    stylePrompt: "speaks like a damaged android that gets stuck on a syllable", sampleSentence: "System check finished. Everything works perfectly.", speakers: ["android"],
    // Without the g flag only the first word of six letters or more is caught: "system" gives
    // "sy-sy-stem", and a later "starts" stays.
    rewrite: (text) => text.replace(/(?<!\w)([A-Za-z]{2})([a-z]{4,})(?!\w)/, "$1-$1-$2"),
  },
  {
    id: "out_of_breath", label: "Out of Breath", shortLabel: "Breathless", description: "Has just run up the stairs, and sighs at each comma.",
    stylePrompt: "is out of breath and pants between the phrases", sampleSentence: "Wait, I ran all the way, give me a second, please.",
    // Has to stay the last in the table. The new tag is part of the piece by now, and a later
    // rewrite would respell it too: the lisp would make "<thigh>" of it. A comma at the very end
    // gets no sigh.
    rewrite: (text) => text.replace(/,\s+/g, ", <sigh> "),
  },
];

export const speechImpedimentOptions: readonly Readonly<SpeechImpedimentOption>[] = impediments;

/** Writes a sentence as the bot pronounces it, for voices that read what they get. */
export function applySpeechImpediments(text: string, ids: readonly string[], intensity = standardIntensity): string {
  // 150 gives 1, 5 gives 0.1, and 0 gives 0.65.
  const level = Math.min(1, Math.max(0.1, (intensity || standardIntensity) / 100));
  // Filtering the table instead of walking through the ids keeps its order, drops unknown ids and
  // lets a repeated id count once.
  const own = impediments.filter(({ id }) => ids.includes(id));
  return own.length > 0 ? rewriteWords(text, (piece) => own.reduce((spoken, { rewrite }) => rewrite(spoken, level), piece)) : text;
}

interface VoiceColour {
  femininity?: number | undefined;
  masculinity?: number | undefined;
}

/** The same in words, for voices that take a prompt. */
export function buildImpedimentStylePrompt(ids: readonly string[], intensity = standardIntensity, colour: VoiceColour = {}): string {
  // The number goes into the prompt as it came, without the limits that hold for respelling: 150
  // is written as 150%.
  const strength = intensity >= 80 ? "pronounced, heavy" : intensity >= 50 ? "clear, natural" : "subtle, light";
  const phrases = ids.flatMap((id) => {
    const known = impediments.find((impediment) => impediment.id === id);
    return known ? [`${known.stylePrompt} (${strength} intensity, ${intensity}%)`] : [];
  });
  // Without the filter an empty resonance would leave a stray ". " at the front.
  return [resonanceOf(colour), ...phrases].filter(Boolean).join(". ");
}

/**
 * A missing value counts as 50, and 50 with 50 says nothing. The order of the checks matters: 70
 * feminine with 70 masculine still gets the female balance, 70 with 30 the bright female voice,
 * and 50 with 70 the baritone.
 */
function resonanceOf({ femininity = 50, masculinity = 50 }: VoiceColour): string {
  if (femininity >= 65 && masculinity >= 40) {
    return `Vocal resonance balance: ${femininity}% feminine vocal cords with ${masculinity}% deep chest resonance (unmistakably female voice with strong lower-chest power)`;
  }
  if (femininity >= 65) return `Vocal resonance: ${femininity}% feminine, bright, silky female vocal tract`;
  return masculinity >= 65 ? `Vocal resonance: ${masculinity}% masculine, deep chest-heavy baritone resonance` : "";
}
