/** Also as people write them: "github.com/acme/tea". */
const writtenAddress = /https?:\/\/[^\s"'“”‘’«»<>)\]]+|(?<![\w./@-])(?:[\w-]+\.)+[a-z]{2,}\/[^\s"'“”‘’«»<>)\]]+/gi;

export function writtenAddressesIn(text: string): string[] {
  return (text.match(writtenAddress) ?? []).map(withoutClosingMarks);
}

/** The full stop belongs to the sentence. */
export function withoutClosingMarks(address: string): string {
  return address.replace(/(?<![.,;!?])[.,;!?]+$/, "");
}
