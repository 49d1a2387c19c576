import { phrasePattern } from "#common/text/phrase-pattern.ts";

const name = "\\p{Lu}[\\p{L}\\p{M}'’-]{0,40}(?: \\p{Lu}[\\p{L}\\p{M}'’-]{0,40}){0,3}";
/** "Hanna Berg, Ivo Santos and June Park". Without the last word, "Austin, Texas" would be two. */
const inSentence = new RegExp(`(?<![\\p{L}\\p{N}])${name}(?:, ${name}){0,50},? (?:and|und|et|y|e|en|&) ${name}`, "gu");
const nameFirst = new RegExp(`^\\s*(?:[-*•|]|\\d{1,3}[.)])\\s*(?:\\*\\*)?(${name})(?=\\W|$)`, "u");

const looked = "(?:found|looked|checked|searched|compared|opened|visited|listed|reviewed|collected|gathered|noticed|need)(?!\\w)";
const dealtWith = "(?:added|sent|reminded|updated|invited|booked|ordered|created|informed|notified)";
/** "They sell Assam and Earl Grey" and "I've found Assam and Earl Grey" answer a question. */
const tellsOfWork = phrasePattern(
  `I(?:'ve| have)? (?:(?:now|also|just|already|successfully) )*(?!${looked})(?:\\w+ed|sent|told|written|wrote|put|made|paid)`,
  `(?:are|were|(?:has|have) been) (?:now |all |both )?${dealtWith}`, `${dealtWith}(?=[^.!?]{0,60}:)`, "(?:is|are|has|have)(?: [^\\s.!?]+){1,8} now",
  "(?:ich habe|habe ich)(?![^.!?]{0,200}(?:gefunden|gesehen|gesucht|geprüft|verglichen|gelesen))", "j'ai(?! (?:trouvé|vu|regardé|lu|comparé|vérifié|cherché))",
  "he (?:enviado|añadido|recordado|avisado|invitado|guardado)", "ho (?:inviato|aggiunto|ricordato|avvisato|invitato|salvato)",
  "(?:enviei|adicionei|lembrei|avisei|convidei|guardei)",
);

/** Whoever says what is still open doesn't claim to have done it all. */
const isOpen = /n['’]t\b|(?<!\p{L})(?:not|no|never|still|yet|only|left|remain\p{L}*|missing|open|un\p{L}+ed|unpaid|nicht|noch|kein\p{L}*|nur|offen|pas|encore|falta\p{L}*|aún|todavía|ancora|ainda)(?!\p{L})/iu;
const isDay = /^(?:mon|tues|wednes|thurs|fri|satur|sun|diens|donners|frei|sams|sonn)(?:day|tag)s?$/i;

/** The people and things that a reply names one after the other, in a sentence, a list or a table, as what was done for all of them. */
export function namesListedIn(reply: string): string[][] {
  const lines = reply.split("\n");
  const sentences = lines.flatMap((line) => line.split(/(?<=[.!?;])\s+(?=\p{Lu})/u)).filter((sentence) => tellsOfWork.test(sentence) && !isOpen.test(sentence));
  const lists = sentences.flatMap((sentence) => sentence.match(inSentence) ?? []).map((list) => list.split(/,? (?:and|und|et|y|e|en|&) |, /));
  const firstNames = tellsOfWork.test(reply) && !isOpen.test(reply) ? lines.flatMap((line) => nameFirst.exec(line)?.[1] ?? []) : [];
  return [...lists, firstNames]
    .map((names) => names.filter((one) => !isDay.test(one))).filter((names) => names.length > 1);
}
