/** A name, a title or an address is his own, wherever he has it from. Longer texts can be somebody's order. */
const mayBeOrder = /(?:\S+\s+){4}\S|[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Thai}]{8}/u;

/** Of what he has pasted, fewer words can be an order: "Cancel order 7". */
const mayBeShortOrder = /(?:\S+\s+){2}\S|[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Thai}]{4}/u;

/** Each ends at the next mark: a line of nothing but marks would else take minutes. */
const quotation = /"[^"]*"|“[^“”]*”|„[^„“”]*[“”]|«[^«»]*»|»[^«»]*«|「[^「」]*」|『[^『』]*』|```[^]*?```|`[^`\n]*`|^>.*(?:\n>.*)*/gm;

/** What an owner quotes in his message, others may have written. */
export function quotedIn(text: string): string[] {
  return (text.match(quotation) ?? []).filter((quoted) => mayBeOrder.test(quoted));
}

/** What still stands in his message of what he has pasted into it. A sentence that he has changed since is his own. */
export function pastedIn(text: string, pastes: readonly string[]): string[] {
  return passagesOf(text, pastes).filter((passage) => mayBeShortOrder.test(passage));
}

/** What of it others may have written. A message that he has pasted as a whole is his own order: it holds no other. */
export function pastedBesideWords(text: string, pastes: readonly string[]): string[] {
  return /[\p{L}\p{N}]/u.test(withoutPassages(text, passagesOf(text, pastes))) ? pastedIn(text, pastes) : [];
}

/** He may have pasted a letter by itself, and writes next what he wants with it. */
export function isPastedWhole(text: string, pastes: readonly string[]): boolean {
  const passages = pastedIn(text, pastes);
  return passages.length > 0 && !/[\p{L}\p{N}]/u.test(withoutPassages(text, passages));
}

function passagesOf(text: string, pastes: readonly string[]): string[] {
  const passages = pastes.map((paste) => paste.replace(/\r\n?/g, "\n").trim()).flatMap((paste) => (text.includes(paste) ? [paste] : paste.split(/(?<=[.!?…。！？])\s+|\n/)));
  return [...new Set(passages.map((passage) => passage.trim()))].filter((passage) => passage !== "" && text.includes(passage));
}

/** His own words, in a text that others may have written parts of. */
export function withoutPassages(text: string, passages: readonly string[]): string {
  return passages.reduce((rest, passage) => rest.replaceAll(passage, () => " "), text);
}
