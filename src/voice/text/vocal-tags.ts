/**
 * Recognises the many ways in which a model writes a sound or a pause, and turns each into the one
 * tag the voice knows. This takes two passes: the first swaps cues for placeholders, the caller
 * then cleans the text, and the second swaps the placeholders for tags. Tags put in at once would
 * be lost when the cleaning removes what stands in angle brackets. Both passes share the kind as
 * their key, so a cue needs its place in the patterns as well as in the map of tags.
 */
interface Cue {
  /**
   * Capitals and single underscores only: the way back reads no other characters, and two
   * underscores in a row would end the name too early.
   */
  kind: string;
  /** What the voices know it as. */
  tag: string;
  /** What models write for it in each kind of brackets, and between stars. */
  angle: string;
  /**
   * May differ from the angle form: "<scream>" is a cue, while "[scream]" is not.
   */
  square: string;
  stars: string;
  /**
   * Left out for cues such as the pauses, so "(pause)" remains ordinary text in brackets.
   */
  round?: string;
}

/** In the order in which they are looked for. */
const cues: readonly Cue[] = [
  { kind: "GIGGLE", tag: "<giggle>", angle: "giggles?|giggling", square: "giggles?|giggling", stars: "(?:soft )?giggle|giggles|giggling", round: "giggles?" },
  { kind: "LAUGH", tag: "<laugh>", angle: "laugh(?:s|ing)?", square: "laugh(?:s|ing)?", stars: "(?:soft )?laugh|laughs|laughing", round: "laughs?" },
  { kind: "CHUCKLE", tag: "<chuckle>", angle: "chuckles?|chuckling", square: "chuckles?|chuckling", stars: "chuckles?|chuckling" },
  { kind: "SIGH", tag: "<sigh>", angle: "sigh(?:s|ing)?|exhales?", square: "sighs?|exhales?", stars: "(?:soft )?sigh|sighs|exhales?", round: "sighs?" },
  { kind: "GASP", tag: "<gasp>", angle: "gasp(?:s|ing)?", square: "gasps?", stars: "(?:sharp )?gasp|gasps", round: "gasps?" },
  { kind: "SOB", tag: "<sob>", angle: "sob(?:s|bing)?|sniffles?|crying|tearful", square: "sobs?|sniffles?|crying", stars: "sobs|sniffles|cries softly" },
  { kind: "SHIVER", tag: "<shiver>", angle: "shiver(?:s|ing)?|trembl(?:es?|ing)", square: "shivers?|trembles?", stars: "shivers|trembles" },
  { kind: "PANTING", tag: "<panting>", angle: "pant(?:s|ing)?|out of breath|breathless", square: "pant(?:s|ing)|out of breath", stars: "pant(?:s|ing)|out of breath" },
  { kind: "YAWN", tag: "<yawn>", angle: "yawn(?:s|ing)?", square: "yawns?", stars: "(?:sleepy )?yawn|yawns" },
  { kind: "GROAN", tag: "<groan>", angle: "groan(?:s|ing)?|ugh", square: "groans?|ugh", stars: "groans?" },
  { kind: "MOAN", tag: "<moan>", angle: "moan(?:s|ing)?|mm+", square: "moans?|mm+", stars: "(?:soft )?moan|moans" },
  { kind: "AWW", tag: "<aww>", angle: "aww+", square: "aww+", stars: "aww+" },
  { kind: "OOH", tag: "<ooh>", angle: "ooh+|ahh+", square: "ooh+|ahh+", stars: "ooh+|ahh+" },
  { kind: "HMM", tag: "<hmm>", angle: "hmm+|thinking", square: "hmm+|thinking", stars: "hmm+|hums thoughtfully" },
  { kind: "SHH", tag: "<shh>", angle: "shh+|hush", square: "shh+|hush", stars: "shh+|hushes softly" },
  { kind: "YELP", tag: "<yelp>", angle: "yelps?|cry out|scream", square: "yelps?|cry out", stars: "yelps|cries out" },
  { kind: "AHEM", tag: "<ahem>", angle: "ahem|throat clear|clears throat", square: "ahem|clears throat", stars: "ahem|clears throat" },
  { kind: "LONG_PAUSE", tag: "<long pause>", angle: "(?:long|dramatic) pause", square: "(?:long|dramatic) pause", stars: "(?:long|dramatic) pause" },
  {
    kind: "PAUSE", tag: "<short pause>", angle: "(?:short )?pause|breath(?:es)?", square: "(?:short )?pause|breath(?:es)?|inhale",
    stars: "pauses|takes a breath|inhales|breathes",
  },
  { kind: "SMIRK", tag: "<smirk>", angle: "smirks?|winks?", square: "smirks?|winks?|grins?", stars: "smirks?|winks?|grins?" },
];

/**
 * Kept apart from the cues because a whisper spans text and so needs a beginning and an end.
 */
const whispers = "whisper(?:s|ing)?";
/**
 * Applied from first to last, each to what the one before has left. The beginning of a whisper
 * can't swallow its end, since it allows no slash in front of the word. Stars have no closing
 * form: "*whispers*" only opens.
 */
const patterns: readonly (readonly [RegExp, kind: string])[] = [
  ...cues.map(({ kind, ...written }) => [wrapped(written), kind] as const),
  // Models often leave out the end of a whisper, or its beginning.
  [wrapped({ angle: whispers, square: whispers, stars: whispers }), "WHISPER_START"],
  [wrapped({ angle: `/\\s*${whispers}`, square: `/\\s*${whispers}` }), "WHISPER_END"],
];
/**
 * Has to hold each kind that the patterns can write, as a placeholder without an entry here turns
 * into a blank.
 */
const tags = new Map([
  ...cues.map(({ kind, tag }) => [kind, tag] as const),
  ["WHISPER_START", "<whispering>"],
  ["WHISPER_END", "</whispering>"],
]);

function wrapped({ angle, square, stars, round }: Partial<Omit<Cue, "kind" | "tag">>): RegExp {
  // A form that isn't given yields undefined and is filtered out below. Joined as it is, it would
  // leave an empty alternative, which matches at every position.
  const ways = [
    angle && `<\\s*(?:${angle})\\s*/?>`,
    square && `\\[\\s*(?:${square})\\s*\\]`,
    stars && `\\*+\\s*(?:${stars})\\s*\\*+`,
    round && `\\(\\s*(?:${round})\\s*\\)`,
  ];
  // Blanks in the written forms stand for any run of blanks or underscores, so "<long_pause>" is
  // found like "<long pause>".
  return new RegExp(ways.filter(Boolean).join("|").replaceAll(" ", "[\\s_]+"), "gi");
}

/** Puts each cue for the voice into letters and underscores, which survive the cleaning of the text. */
export function normalizeVocalExpressionTags(text: string): string {
  // Each form begins with one of these four signs, so text without them has no cue. A new kind of
  // bracket must be added here too, or it may never be looked for.
  if (!/[<[*(]/.test(text)) return text;
  // The blanks keep a placeholder from sticking to a word beside it; doubled ones go when the tags
  // are restored.
  return patterns.reduce((rest, [pattern, kind]) => rest.replace(pattern, ` __VYRA_TAG_${kind}__ `), text);
}

export function restoreProtectedVocalTags(text: string): string {
  // Has to come last, since it also folds line breaks into blanks, and the rules for lists need
  // the lines. For example, "*soft sigh*" has become "__VYRA_TAG_SIGH__" and leaves here as
  // "<sigh>".
  return text.replace(/__VYRA_TAG_([A-Z_]+?)__/g, (_, kind: string) => tags.get(kind) ?? " ").replace(/\s+/g, " ").trim();
}
