import { asRead } from "../../text/as-read.ts";
import { phrasePattern, phraseSource } from "../../text/phrase-pattern.ts";
import { withoutQuotations } from "../../text/without-quotations.ts";
import { wordsIn } from "../../text/words-in.ts";
import { inPlainWords, opening } from "./plain-words.ts";

/**
 * How an owner speaks, whatever it is about: the one list of the words that begin an order, agree, refuse and deny. All are
 * patterns for lower-case words with single blanks between them, as `asSaid` gives them.
 */
export const agreeing =
  "yes|yep|yup|yeah|sure|ok|okay|fine|alright|perfect|of course|absolutely|definitely|approved?|confirm(?:ed)?|agreed?|allow|accept|"
  + "proceed|go ahead|go for it|do it|do that|do so|please do|you may|sounds good|looks good|"
  + "ja|jawohl|jo|jep|klar|alles klar|gerne?|genau|passt(?! (?:das|es))|einverstanden|in ordnung|mach (?:das|es|ruhig)(?= bitte$|$)|"
  + "oui|d accord|vas y|allez y|c est bon|sí|si|claro|vale|adelante|de acuerdo|sim|certo|tak|да|так|evet|はい|是|是的|好|好的|可以|네|예";
export const refusing =
  "no way|no|nope|nah|deny|denied|reject|decline|refuse|stop|nein|lieber nicht|noch nicht|auf keinen fall|pas encore|surtout pas|todavía no|mejor no|non|não|nao|nee|nej|nie|нет|ні|hayır|いいえ|不|不要|아니요";
/** He hasn't decided yet. */
export const waiting = "wait|hold on|hang on";
/** Outside English, where `withoutNegatedClauses` reads whole clauses. In Dutch, "pas het aan" changes something. */
const denying =
  "nicht|nichts?|nie|niemals|kein\\p{L}*|ohne|nada|nunca|jamás|rien|jamais|ne|pas(?![^.!?]{1,80} aan(?!\\p{L}))|non|niente|não|niets|niet|nooit|nic|не|ничего";

/** A text's words as they are spoken: "Don’t!" is "dont", "D'accord" is "d accord". */
export function asSaid(text: string): string {
  return wordsIn(inPlainWords(asRead(text)).replace(/n['’]t\b/gi, "nt")).join(" ");
}

/** Behind "write" or "put": not "Write this down: never press Send", nor "Put in your notes: …" */
const forOthersToRead = "(?! (?:(?:it|that|this) )?(?:down|(?:in|into|on) your)\\b)";
/** "Ana wrote: stop it", "Write to the team: never use the lift" */
const dictated = new RegExp(
  "(?<!\\bi )(\\b(?:answer|mail|post|print|put|reply|sa(?:id|ys?)|summari[sz]e|tell(?! (?:me|us)\\b)|text|translate|writes?|wrote)"
    + `${forOthersToRead}(?: [^.!?:\\n]{1,60})?:)\\s.*`,
  "gi",
);
/** "What do I answer? Dear Mr Hale, please cancel everything": from there on, it is somebody's letter. */
const letter = /(?<=[.!?:\n–—-]\s{0,4})(?:dear|hello|hi|good (?:morning|afternoon|evening)|guten tag|hallo|liebe|sehr geehrte|bonjour|chère?|hola|buenos d[ií]as|estimad[ao])(?!\p{L}| (?:vyra|daravor))[^.!?\n]{0,40}[,\n][^]*$/iu;

/** Without the texts that others have written, or are to read. */
export function withoutLetters(text: string): string {
  return text.replace(letter, "").replace(dictated, "$1");
}

/** What he says himself, in the words that rules know. */
export function ownWordsIn(text: string): string {
  return withoutQuotations(inPlainWords(withoutLetters(text)));
}

const telling = phraseSource(
  "(?:ask|inform|tell)(?! (?:for|me|us|you)\\b)", "let (?!me\\b|us\\b)\\S+ know", "remind",
  "(?:send|write)(?: \\S+){0,4}? (?:e-?mail|letter|mail|message|note|reply|text)",
);
/** "Tell Ana that …", "Remind me to …". In "Write Bob a mail, then export the orders", he goes on with what he wants himself. */
const forOthers = new RegExp(`${telling}(?:(?!,? (?:and )?then |, but )[^.!?\\n])*`, "gi");

/** What somebody is to hear or to be reminded of is no order for now. */
export function withoutMessages(text: string): string {
  return text.replace(forOthers, " ");
}

/** He quotes nobody with `Click "Delete client"`. */
const namedButton = /((?<!\w)(?:choose|click|hit|press|select|tap)(?: (?:on|the|button))*) ["“„]([^"“”\n]*)["“”]/gi;

/** Each begins an order not to do what follows. */
export const forbidding = "never|do not|don't|avoid";
/** What follows gives way to something else. */
export const givingWay = "instead of|rather than";

/** Before what isn't wanted: "don't make a", "instead of". "Why don't you make a plan?" and "Don't forget to make a plan" ask for one. */
const denial = `(?:(?<!why )(?:not|no|without|stop|${forbidding}|${givingWay})|did|didn't) (?:(?!(?:and|but|forget|hesitate|just|only|so|then) )\\w+ ){0,3}`;

/** For the beginning of a phrase. What stands before is only looked at where a word begins: else a long blank takes minutes. */
export const notDenied = `(?=\\w)(?<!(?<!\\w)${denial})`;

/** Like `phrasePattern`, but not for what the owner denies, or asks about as done: "don't google it", "did you google it?" */
export function wishPattern(...phrases: string[]): RegExp {
  return phrasePattern(`${notDenied}(?:${phrases.join("|")})`);
}

/** For the beginning of an order: "Visitors never leave this page" and "I always use the wrong button" tell of somebody. */
export const notTold = "(?=\\w)(?<!(?<!\\w)(?:i|he|she|they|who|which|people|buyers?|clients?|crews?|customers?|guests?|staff|team|users?|visitors?|workers?) )";

/** "Approve Ana's vacation" is a task of its own. */
const agreementFirst = new RegExp(`^(?!(?:accept|allow|approve|confirm) (?!(?:all|both|it|please|that|them|this)(?: |$)))(?:${agreeing})(?= |$)`, "u");
const takenBack = new RegExp(`(?<= |^)(?:but|except|dont|do not|not|never|(?<!^yes (?:please )?)(?:forget|cancel|skip|leave it)|instead|rather|(?<=^yeah )right|if|unless|until|later|after|${waiting}|aber|außer|pero|mais|sauf|ma|mas|maar|ale|но|${refusing}|${denying})(?= |$)`, "u");

/** "Yes, but don't delete Bob yet" isn't one, nor is "OK, who is next". */
export function isAgreement(text: string): boolean {
  const said = asSaid(text);
  return agreementFirst.test(said) && !takenBack.test(said) && !/[?？]/.test(text) && !isQuestion(text);
}

const request =
  "(?:can|could|would|will) (?:you|u)|(?:can|may) i(?: ask you to|(?= (?:get|have)(?!\\p{L})))|do you want me to|(?:kannst|könntest|würdest) du|(?:könnten|würden) sie|"
  + "puedes|podrías|peux-tu|pouvez-vous|pourriez-vous|puoi|você pode";
const beginning = `^[^\\p{L}\\p{N}]*(?:(?:${opening}|but)[^\\p{L}\\p{N}]+)*`;
const requestFirst = new RegExp(`${beginning}(?:${request})(?!\\p{L})`, "iu");

const anyone = "(?:all|an?|(?:any|every|some)(?:body|one|thing)?|h(?:e|er|is)|i|it|m[ey]|our|she|that|the(?:ir|re|se|y)?|this|those|we|your?)";
/** Not "Do it", "Did that already", "Have it sent to Ana", "Will do", "What a mess", "What I need is a list" nor "When he has paid, …" */
const questionFirst = new RegExp(
  `${beginning}(?:(?:how|what|when|where|who)['’]?s|how|what(?! (?:an?|i) )|which|who|why|did(?! (?:it|that)(?:,| (?:already|myself|now)|\\W*$))|does|(?:when|where) (?:are|can|did|do|does|has|have|is|should|was|were|will)`
    + `|(?:do|have) (?:i|they|we|you)|(?:am|are|can|could|has|is|shall|should|was|were|will|would|(?:are|did|does|is|was|were)n['’]?t) ${anyone})(?!\\w)`,
  "iu",
);

/** Whoever dictates gets no question mark: "is that correct" */
export function isQuestion(sentence: string): boolean {
  return /[?？]\W*$/.test(sentence) || questionFirst.test(inPlainWords(sentence));
}

/** A question that begins so asks for a deed, not for an answer. */
export function asksForDeed(question: string): boolean {
  return requestFirst.test(inPlainWords(question));
}

const negation = phrasePattern(
  "not", "without", "cannot", "stop", "refrain", "nobody", "no one", "until", "unless", forbidding, givingWay,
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

/**
 * "I do not approve" approves nothing, nor does "until Ana has approved": in each sentence, only what stands before such a word counts.
 * Questions such as "How do I delete it?" and what he quotes order nothing.
 */
export function ordersIn(ownersText: string): string[] {
  const sentences = ownWordsIn(ownersText.replace(namedButton, "$1 $2")).split(/(?<=[.!?;])|[\r\n]+/).filter((sentence) => !isQuestion(sentence) || asksForDeed(sentence));
  return sentences.map(withoutReason).filter((sentence) => !foreignNegation.test(sentence)).map((sentence) => sentence.split(negation, 1)[0] ?? "");
}
