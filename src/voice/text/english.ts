/** Letters that English lacks (but for "ſ", which counts as an "s"), and the commonest words of its neighbours. */
const otherLanguage =
  /(?!\p{Script=Latin})\p{L}|[ß-öø-žƀ-ɏ]|\b(?:das|dem|den|der|des|ein|eine|es|ich|ist|mit|nicht|oder|und|wir|zu|zum|avec|dans|est|et|le|les|nous|pour|une|vous|con|el|hay|las|por|que|una|che|di|il|non(?!-)|sono|uma|een|het|niet|och|att|ikke|og|jest|nie)\b/iu;

/** Whether English words fit into a text. Of a few words nobody can tell: they count as English. */
export function mayBeEnglish(text: string): boolean {
  return !otherLanguage.test(text);
}
