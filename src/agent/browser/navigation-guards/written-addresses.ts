import { webAddressesIn } from "#common/text/web-addresses.ts";

/** "github.com/acme/tea" */
const withoutScheme = /(?<![\w./@-])(?:[\w-]+\.)+[a-z]{2,}\/[^\s"'“”‘’«»<>)\]]+/gi;

/** Also as people write them. */
export function writtenAddressesIn(text: string): string[] {
  return [...webAddressesIn(text), ...(text.match(withoutScheme) ?? []).map(withoutClosingMarks)];
}

/** The full stop belongs to the sentence. */
export function withoutClosingMarks(address: string): string {
  return address.replace(/(?<![.,;!?])[.,;!?]+$/, "");
}
