/** Words with letters that English lacks (but for "ſ", which counts as an "s"), and the commonest words of its neighbours. */
const otherLanguage =
  /\p{L}*[ß-öø-žƀ-ɏ]\p{L}*|\b(?:das|dem|den|der|des|ein|eine|es|ich|ist|mit|nicht|oder|und|wir|zu|zum|avec|dans|est|et|le|les|nous|pour|une|vous|con|el|hay|las|por|que|una|che|di|il|non(?!-)|sono|uma|een|het|niet|och|att|ikke|og|jest|nie)\b/giu;
const otherScript = /(?!\p{Script=Latin})\p{L}/u;
/** Its neighbours have none of these. */
const english = /\b(?:and|are|but|by|from|has|have|if|it|its|not|of|our|that|the|their|then|there|they|this|what|when|where|which|who|with|you|your)\b/gi;

/** Whether English words fit into a text, also one about Müller in Des Moines. Of a few words nobody can tell: they count as English. */
export function mayBeEnglish(text: string): boolean {
  if (otherScript.test(text)) return false;
  return (text.match(otherLanguage)?.length ?? 0) <= (text.match(english)?.length ?? 0);
}
