/** The addresses with http or https that stand in a text, as they are written. */
export function webAddressesIn(text: string): string[] {
  return text.match(/https?:\/\/[^\s"'<>)\]]+/gi) ?? [];
}
