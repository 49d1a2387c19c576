/** Where a secret stands in a text. */
export interface SecretPlace {
  /** "" for one that is known by its looks. */
  name: string;
  start: number;
  end: number;
}

export function placeOf({ index, 0: whole }: RegExpExecArray, before = 0, name = ""): SecretPlace {
  return { name, start: before + index, end: before + index + whole.length };
}

/** Each once, in their order. One with several lines is as many, so that no line moves where they are hidden. */
export function inOrder(text: string, found: readonly SecretPlace[]): SecretPlace[] {
  let last = 0;
  const whole = found.toSorted((one, other) => one.start - other.start || other.end - one.end).filter(({ start, end }) => {
    if (start < last) return false;
    last = end;
    return true;
  });
  return whole.flatMap(({ name, start, end }) => Array.from(text.slice(start, end).matchAll(/\S(?:.*\S)?/g), (line) => placeOf(line, start, name)));
}
