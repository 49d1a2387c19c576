/** The commonest words of its neighbours, and those with letters that English lacks. Names in mid-sentence tell nothing: "Pay Müller in Des Moines". */
const otherLanguage = new RegExp(
  "(?<!\\p{L})(?:\\p{Ll}*[ß-öø-žƀ-ɏ]\\p{Ll}*|das|dem|den|der|des|ein|eine|es|ich|ist|mit|nicht|oder|und|wir|zu|zum|avec|dans|est|et|le|les|nous|pour|une|vous"
  + "|con|el|hay|las|por|que|una|che|di|il|non(?!-)|sono|uma|een|het|niet|och|att|ikke|og|jest|nie)(?!\\p{L})", "gu",
);
const otherScript = /(?!\p{Script=Latin})\p{L}/u;
const sentenceStart = /(?=\p{Lu})(?<=^[^\p{L}]*|[.!?:][^\p{L}]+)\p{Lu}/gmu;
/** Its neighbours have none of these. */
const english = /\b(?:and|from|have|if|it|its|our|that|the|their|then|there|they|this|what|when|where|which|who|with|you|your)\b/gi;

/** Whether English words fit into a text. Of a few words nobody can tell: they count as English. */
export function mayBeEnglish(text: string): boolean {
  const { own, others } = signsOf(text);
  return others <= own;
}

/** Whether any of it is: "De bestelling is vandaag verstuurd" has no sign of either. */
export function hasSignOfLanguage(text: string): boolean {
  const { own, others } = signsOf(text);
  return own + others > 0;
}

function signsOf(text: string): { own: number; others: number } {
  if (otherScript.test(text)) return { own: 0, others: 1 };
  const others = text.replace(sentenceStart, (letter) => letter.toLowerCase()).match(otherLanguage) ?? [];
  return { own: text.match(english)?.length ?? 0, others: others.length };
}
