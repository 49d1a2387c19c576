/** The addresses with http or https that stand in a text, as they are written. The signs of the sentence belong to none. */
export function webAddressesIn(text: string): string[] {
  const found = text.match(/https?:\/\/[^\s"'<>)\]“”‘’«»、。，；]+/gi) ?? [];
  return found.map((address) => address.replace(/[.,;:!?…*|}]+$/, ""));
}
