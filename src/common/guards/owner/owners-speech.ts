import { asRead } from "../../text/as-read.ts";
import { phrasePattern } from "../../text/phrase-pattern.ts";
import { wordsIn } from "../../text/words-in.ts";

/**
 * How an owner speaks, whatever it is about: the one list of the words that begin an order, agree, refuse and deny. All are
 * patterns for lower-case words with single blanks between them, as `asSaid` gives them.
 */
export const agreeing =
  "yes|yep|yup|yeah|sure|ok|okay|fine|alright|perfect|of course|absolutely|definitely|approved?|confirm(?:ed)?|agreed?|allow|accept|"
  + "proceed|go ahead|go for it|do it|do that|do so|please do|you may|sounds good|looks good|"
  + "ja|jawohl|klar|gerne|genau|oui|d accord|vas y|sí|si|claro|vale|sim|certo|tak|да|так|evet|はい|是|是的|好|好的|可以|네|예";
export const refusing =
  "no way|no|nope|nah|deny|denied|reject|decline|refuse|stop|nein|non|não|nao|nee|nej|nie|нет|ні|hayır|いいえ|不|不要|아니요";
/** Outside English, where `withoutNegatedClauses` reads whole clauses. In Dutch, "pas het aan" changes something. */
const denying =
  "nicht|nichts?|nie|niemals|kein\\p{L}*|ohne|nada|nunca|jamás|rien|jamais|ne|pas(?![^.!?]{1,80} aan(?!\\p{L}))|non|niente|não|niets|niet|nooit|nic|не|ничего";

/** A text's words as they are spoken: "Don’t!" is "dont", "D'accord" is "d accord". */
export function asSaid(text: string): string {
  return wordsIn(asRead(text).replace(/n['’]t\b/gi, "nt")).join(" ");
}

const agreementFirst = new RegExp(`^(?:${agreeing})(?= |$)`, "u");
const takenBack = new RegExp(`(?<= |^)(?:but|except|dont|do not|not|never|aber|außer|pero|mais|sauf|ma|mas|maar|ale|но|${refusing}|${denying})(?= |$)`, "u");

/** "Yes, but don't delete Bob yet" isn't one. */
export function isAgreement(text: string): boolean {
  const said = asSaid(text);
  return agreementFirst.test(said) && !takenBack.test(said);
}

const request =
  "(?:can|could|would|will) (?:you|u)|(?:can|may) i(?: ask you to|(?= (?:get|have)(?!\\p{L})))|do you want me to|(?:kannst|könntest|würdest) du|(?:könnten|würden) sie|"
  + "puedes|podrías|peux-tu|pouvez-vous|pourriez-vous|puoi|você pode";
const requestFirst = new RegExp(`^[^\\p{L}\\p{N}]*(?:please[, ]+)?(?:${request})(?!\\p{L})`, "iu");

/** A question that begins so asks for a deed, not for an answer. */
export function asksForDeed(question: string): boolean {
  return requestFirst.test(question);
}

const negation = phrasePattern(
  "not", "never", "without", "cannot", "stop", "avoid", "refrain", "nobody", "no one", "until", "unless",
  "(?:do|does|did|ca|wo|is|are|was|were|have|has|had|should|must|would|could)n't",
);

/** In these languages, a verb may stand before what denies it. */
const foreignNegation = new RegExp(`(?<![\\p{L}\\p{N}-])(?:no (?=elimin|borr|suprim)|${denying})(?![\\p{L}\\p{N}-])`, "iu");

/** "Sag den Termin ab, ich kann da nicht": who gives his reason takes nothing back. */
const reason = /,\s*(?:ich|wir|er|sie|es|ik|we|wij|hij|zij|ze|het|je|on|nous|ils?|elles?)\s+\S+\s+\S[^,]*$/iu;
/** But these do, in such a clause. */
const takingBack =
  /(?<!\p{L})(?:aber|auch|bitte|darf\p{L}*|dürf\p{L}*|möchte\p{L}*|sei|soll\p{L}*|will|wollen|maar|mag|moet\p{L}*|mogen|ook|wil|willen|aussi|doi\p{L}*|souhait\p{L}*|veul?\p{L}*|voulons)(?!\p{L})/iu;

function withoutReason(sentence: string): string {
  return sentence.replace(reason, (clause) => (takingBack.test(clause) ? clause : ""));
}

/** "I do not approve" approves nothing, nor does "until Ana has approved": in each sentence, only what stands before such a word counts. */
export function ordersIn(ownersWords: string): string[] {
  return ownersWords.split(/[.!?;\r\n]+/).map(withoutReason).filter((sentence) => !foreignNegation.test(sentence)).map((sentence) => sentence.split(negation, 1)[0] ?? "");
}
