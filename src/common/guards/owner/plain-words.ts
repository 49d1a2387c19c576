import { namePattern } from "../../text/escape-pattern.ts";

/** What phones and haste make of the words that rules look for. */
const inFull = new Map(Object.entries({
  please: "pls plz plese plase pleas pelase", you: "u", stop: "sotp stpo tsop stopp", cancel: "cancle cancell", "don't": "dotn dnot", yes: "yse yess yea yeh", ok: "okey okie kk",
  your: "ur", thanks: "thx tnx", "never mind": "nvm nevermind", "let me": "lemme", "give me": "gimme", "want to": "wanna", continue: "contine continu contiune",
}).flatMap(([word, forms]) => forms.split(" ").map((form) => [form, word] as const)));
/** What says a word only as a whole message: in Spanish, "y" is "and". */
const wholeMessages: readonly (readonly [RegExp, string])[] = [
  [/^(?:y|[👍👌✅]+)$/iu, "yes"], [/^(?:n|[👎❌]+)$/iu, "no"], [/^(?:k|🆗+)$/iu, "ok"], [/^[🛑✋]+$/u, "stop"],
];
const longestSign = 20;
/** The colour of a hand, and marks behind it. */
const besideSign = /[\p{EMod}\uFE0F\s.!]+/gu;
/** "Stoppp", "nooo" */
const cry = /([eops])\1{2,}/gi;
/** Whoever dictates pauses with these. */
const hesitation = /(?<![\p{L}\p{N}'’-])(?:u+h+m*|u+m+|erm+|h+m+m+)(?:\s?[,.…]+)?\s(?=\S)/giu;
const hesitationFirst = new RegExp(`^(?:${hesitation.source})+`, "iu");
const outcry = /^(?:(?:oops|whoops|omg|argh+|ugh+|shit|fuck|damn|crap)[,.!]* (?=\S))+/i;
const greeting = "(?:hey|hi|hello|ok|okay)[,.!]* ";
const studio = "(?:vyra|daravor)(?: ?bot|(?! ?bot))";
/** "Delete Vyra" may mean one of the bots. */
const studioLast = new RegExp(`(?:[,.!?] ?|(?<=\\b(?:ahead|continue|done|everything|immediately|it|no|now|ok|okay|on|please|stop|sure|thanks|that|this|wait|yeah|yes)) )${studio}(?=[.!? ]{0,5}$)`, "i");

const studioFirst = new RegExp(`^(?:${greeting})?${studio}(?:[,.!:]+ ?| )(?=\\S)`, "i");
const nobody = /^(?!)/;
let botFirst = nobody;

/** To be called with the names of all bots. A bot may be called like a site or a company: only "Hey Max", "Max, …" and "Max stop" call it. */
export function knowBotsByName(names: readonly string[]): void {
  const name = `(?:${names.map(namePattern).join("|")})`;
  const order = "(?:can|cancel|could|don['’]?t|no|please|stop|wait|yes)\\b";
  botFirst = names.length > 0 ? new RegExp(`^(?:${greeting}${name}[,.!]* |${name}(?:[,!]+ ?| (?=${order})))(?=\\S)`, "i") : nobody;
}

/** What he says after "um, hey Vyra", letter by letter. */
export function withoutCall(text: string): string {
  return text.trim().replace(hesitationFirst, "").replace(outcry, "").replace(studioFirst, "").replace(outcry, "");
}

/** A text in the words that rules know: "um hey vyra can u stop pls" is "can you stop please". */
export function inPlainWords(text: string): string {
  const said = text.length <= longestSign ? wholeMessages.find(([sign]) => sign.test(text.replace(besideSign, "")))?.[1] : undefined;
  if (said) return said;
  const spelled = text.trim().replace(/(?<![\p{L}\p{N}'’@./-])\p{L}{1,9}(?![\p{L}\p{N}'’@/-]|\.\w)/gu, (word) => inFull.get(word.toLowerCase()) ?? word.replace(cry, "$1"));
  return withoutCall(spelled.replace(hesitation, "")).replace(botFirst, "").replace(studioLast, "");
}

/** Nobody needs more for one order. */
const longestOrder = 200;
const praise = "(?:good|great|fine|perfect)";
/** What says nothing before an order. */
export const opening = `(?:(?:that|this|it) )?(?:looks|sounds) ${praise}|(?:that|it)(?:['’]?s| is) ${praise}|(?:good|great|nice) (?:job|work)|good morning|love it`
  + "|thanks|thank you|hi|hello|ok|okay|yes|yeah|yep|yup|sure|great|good|perfect|nice|cool|awesome|alright|all right|right|hey|so|and|now|then|just|please";
const courtesyFirst = new RegExp(
  `^(?:(?:${opening}|let['’]?s`
    + "|(?:can|could) you|(?:will|would) you(?= please)|you (?:can|may|should)|i(?:(?:['’]d| would) like| want| need) you to|go ahead and)[ ,.!;:–—-]{1,4}(?=[^ ]))+",
  "i",
);
/** The same behind it. */
export const closing = "please|(?:(?:for|right) )?now|then|thanks(?: a lot)?|thank you(?: (?:so|very) much)?|for me"
  + "|bitte|danke|merci|por favor|gracias|s['’]il (?:te|vous) pla[iî]t";
const courtesyLast = new RegExp(`(?:[,.!]* (?:${closing}))+(?=[^\\p{L}\\p{N}]{0,8}$)`, "iu");

/** The order by itself: "OK, can you please continue now? Thanks" is "continue". */
export function bareOrder(text: string): string {
  if (text.length > longestOrder) return text;
  const said = inPlainWords(text).replace(/\s+/g, " ");
  const [courtesy = ""] = courtesyFirst.exec(said) ?? [];
  // "Continue?" asks, and "Can you continue?" doesn't.
  const end = /\byou\b/i.test(courtesy) ? /[^\p{L}\p{N}]+$/u : /[^\p{L}\p{N}?]+$/u;
  return said.slice(courtesy.length).replace(courtesyLast, "").replace(end, "");
}
