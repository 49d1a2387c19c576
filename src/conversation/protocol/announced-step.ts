import { phrasePattern } from "#common/text/phrase-pattern.ts";

/** In German, the present tense announces too. */
const germanStep = "ich (?:(?:schau|such|lese|prüf|öffne|start|führ|test|beheb|korrigier|änder|reparier)\\w*|sehe (?:mir|nach))";
const intention = phrasePattern(
  "I'll", "I will", "I(?:'m| am) (?:now )?(?:going|about) to", "let me", "let's", "(?:now|next),? I", "I now",
  "ich werde", germanStep, "ich \\S+ (?:jetzt|nun|als nächstes)", "(?:jetzt|nun|als nächstes) \\S+ ich", "lass(?:en Sie)? mich",
  "je vais", "laisse[rz]?-moi", "voy a", "déjame", "permítame", "vado a", "lasciami", "vou", "deixe-me",
);
/** "Let me know", "Once you have signed in, I'll go on", "I'll keep that in mind". */
const laterOrNever = phrasePattern(
  "let me know", "if", "once", "when(?:ever)?", "as soon as", "until", "unless", "after you", "later", "tomorrow", "next time", "from now on",
  "remind", "remember", "keep", "wait", "be (?:here|happy|glad|able)", "won't", "will not",
  "wenn", "falls", "sobald", "bis", "morgen", "merke", "warte", "si", "quand", "dès que", "cuando", "se", "quando",
);
/** "Tell me which, and I'll book it": the owner's turn comes first. */
const ownersTurn = /^(?:(?:just|please|then)\s+)*(?:tell|say|give|send|choose|pick|press|click|type|confirm|approve|reply|answer|sign|log)\b.*\b(?:and|then)\s+I(?:['’]ll|\s+will)\b/i;
/** What only a step can do. */
const work = phrasePattern(
  "look", "search", "check", "open", "browse", "find", "run", "execute", "navigate", "visit", "fetch", "read", "click", "start", "load", "scan", "fix", "edit", "rename", "test",
  "download", "log in", "sign in", "examine", "inspect", "pull up", "jetzt", "nun", germanStep, "(?:an|nach)(?:sehen|schauen)", "suchen", "lesen", "prüfen",
  "öffnen", "starten", "ausführen", "testen", "beheben", "korrigieren", "ändern", "maintenant", "ahora", "ora", "adesso", "agora",
);

/** A longer reply is what was asked for: a letter, a story. */
const longestPromise = 400;

/** Whether words end with what their speaker is about to do: "I'll fill it in." */
export function speaksOfOwnStep(words: string): boolean {
  const lastSentence = lastSentenceOf(words);
  return intention.test(lastSentence) && !laterOrNever.test(lastSentence);
}

/** Whether a reply without an action ends with a step that is still to come: "Now I'll run the script:". */
export function announcesStep(reply: string, hasActed: boolean): boolean {
  const lastSentence = lastSentenceOf(reply);
  if (/[?？]/.test(lastSentence) || laterOrNever.test(lastSentence) || ownersTurn.test(lastSentence)) return false;
  if (hasActed && /(?:[:：…]|\.\.\.)$/.test(lastSentence)) return true;
  return intention.test(lastSentence) && (hasActed || (reply.length < longestPromise && work.test(lastSentence)));
}

function lastSentenceOf(text: string): string {
  const lastLine = text.trimEnd().split("\n").at(-1)?.replace(/[*_\s]+$/, "") ?? "";
  return lastLine.split(/(?<=[.!?])\s+/).at(-1) ?? "";
}
