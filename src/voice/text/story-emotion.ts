/*
 * Picks one emotion for a paragraph by looking for typical phrases and signs. The moods form an
 * ordered table, and the first whose words or signs are found wins, however many others would fit.
 * When none is found, as in an empty text, the caller's fallback is returned. No score is kept, so
 * moving a row changes results.
 */
import { phrasePattern } from "#common/text/phrase-pattern.ts";

/**
 * Source for a pattern, spliced into phrases such as "holding ... breath". The group keeps the
 * choice to the one word; without it, "her" alone would be an alternative to the whole phrase.
 */
const someone = "(?:his|her|their)";

/**
 * One row of the table. Words and signs are alternatives: either is enough, and a row without
 * signs rests on its words.
 */
interface Mood {
  /**
   * Returned to the caller exactly as written here.
   */
  emotion: string;
  /**
   * Built from phrases that may hold pieces of a pattern, such as a group of pronouns, so a sign
   * with a meaning in patterns has to be written with care.
   */
  words: RegExp;
  /** Cues for the voice, and signs that words can't tell. */
  signs?: RegExp;
}

/** In the order in which they are looked for. */
const moods: readonly Mood[] = [
  { emotion: "whisper", words: phrasePattern("whispered", "tiptoed", "don't make a sound"), signs: /<whispering>|\[whispers?\]/i },
  {
    emotion: "shouting",
    words: phrasePattern("shouted", "yelled", "screamed", "roared", "bellowed"),
    // "Run for your lives!", but not "Happy to help!"
    signs: /<yelp>|\p{Lu}{4,}!|(?<=^\W*|[.,;:!?…—"“”]\W*)(?:[Ww]atch out|[Rr]un|[Hh]elp|[Ss]top|[Ll]ook out|[Gg]et back|[Ff]ire|[Dd]anger)\b[^.]{0,25}?!/u,
  },
  {
    emotion: "afraid",
    words: phrasePattern(
      "terrified", "trembled", "trembling", "shivered", "shaking with fear", "horrified", "petrified", "afraid", "scared", "monster", "growled in the dark",
    ),
    signs: /<shiver>/,
  },
  {
    emotion: "suspenseful",
    words: phrasePattern(
      "creaked", "footsteps", "shadow", "lurking", "eerie", "mysterious", "silence fell", `holding ${someone} breath`, "something was watching",
    ),
    signs: /<long pause>|(?:\.{3}|…)[^]*(?:\.{3}|…)/,
  },
  {
    emotion: "angry",
    words: phrasePattern("furious", "enraged", "seething", "snapped", "glared", "clenched", "how dare", "unacceptable", "betrayed"),
  },
  { emotion: "frustrated", words: phrasePattern("frustrated", "groaned", "exasperated", "annoyed", "fed up", "impossible"), signs: /<groan>/ },
  {
    emotion: "sad",
    words: phrasePattern("sobbed", "wept", "tears rolled", "heartbroken", "grief", "mourned", "cried softly", `ache in ${someone} heart`),
    signs: /<sob>/,
  },
  {
    emotion: "comforting",
    words: phrasePattern(
      "you're safe", "it's okay", "i've got you", "soothed", "cradled", "gently stroked", "hushed", "don't worry", "safe now", "comforted",
    ),
    signs: /<shh>/,
  },
  {
    emotion: "passionate",
    words: phrasePattern(
      "passionate", "breathless", "heart pounded against", "pulled (?:him|her|them) close", "kissed deeply", "desire", "yearning", "moaned softly",
    ),
    signs: /<panting>|<moan>/,
  },
  {
    emotion: "loving",
    words: phrasePattern(
      "adoring", "tenderly", "beloved", "cherished", "melted", "warm embrace", "i love you", "sweetheart", "darling", "affection",
    ),
    signs: /<aww>/,
  },
  {
    emotion: "awed",
    words: phrasePattern(
      "breathtaking", "magical", "shimmering", "enchanted", "wonder", "astonished", "marveled", "stars above", "glowed with",
    ),
    signs: /<ooh>/,
  },
  {
    emotion: "triumphant",
    words: phrasePattern("triumphant", "victory", "victorious", "conquered", "cheered", "hero", "saved the day", "at last!", "we did it!"),
  },
  { emotion: "mischievous", words: phrasePattern("mischievous", "sneaky", "grinned slyly", "winked", "prank", "secret plan", "chuckled softly") },
  {
    emotion: "sleepy",
    words: phrasePattern(
      "sleepy", "drowsy", "eyelids grew heavy", "yawned", "drifted off to sleep", "goodnight", "lullaby", "curled up to sleep",
    ),
    signs: /<yawn>/,
  },
  {
    emotion: "relieved",
    words: phrasePattern("phew", "thank goodness", "at last they were safe", "wave of relief", "sighed with relief"),
  },
  { emotion: "shy", words: phrasePattern("blushed", "shyly", "stammered", "flustered", "nervously", "looked down") },
  { emotion: "excited", words: phrasePattern("delighted", "joyfully", "bounced with excitement", "hooray", "yay!"), signs: /<giggle>|<laugh>/ },
];

/** How a paragraph wants to be told, by its words. */
export function inferParagraphStoryEmotion(text: string, fallback = "flirty_pro"): string {
  // A paragraph with both <sob> and <giggle>, and nothing that an earlier row knows, is "sad", for
  // that row stands above "excited". The signs expect cues in the spelling that vocal-tags.ts puts
  // out: "<giggle>" counts, but "[giggles]" does not. They carry no global flag, so a test leaves
  // no position behind for the next paragraph.
  return moods.find(({ words, signs }) => words.test(text) || signs?.test(text))?.emotion ?? fallback;
}
