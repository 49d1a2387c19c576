export interface MiddleCut {
  /** Characters kept at the start and at the end. */
  head: number;
  tail: number;
  /** The longest text that stays whole; head and tail together when left out. */
  limit?: number;
  /** What stands in place of the middle, told how many characters are gone. */
  note?: (omitted: number) => string;
}

/** Takes the middle out of a long text and says how much is gone. */
export function middleCut(text: string, { head, tail, limit = head + tail, note = defaultNote }: MiddleCut): string {
  if (text.length <= limit) return text;
  const start = splitsCharacter(text, head) ? head - 1 : head;
  const end = splitsCharacter(text, text.length - tail) ? text.length - tail + 1 : text.length - tail;
  return text.slice(0, start) + note(end - start) + text.slice(end);
}

function defaultNote(omitted: number): string {
  return `\n\n... [${omitted} middle characters left out] ...\n\n`;
}

/** Emoji and rare letters are two units long; half of one is no text. */
function splitsCharacter(text: string, index: number): boolean {
  return /^[\uD800-\uDBFF][\uDC00-\uDFFF]/.test(text.slice(index - 1, index + 1));
}
