/** In characters: the files of a large project. */
const mostKept = 8_000_000;

/** Tests are run again after each change, and most files are still the same by then. */
export function onceForText<Result>(find: (text: string) => Result): (text: string) => Result {
  let [recent, older, length] = [new Map<string, Result>(), new Map<string, Result>(), 0];
  return (text) => {
    const known = recent.get(text);
    if (known !== undefined) return known;
    const result = older.get(text) ?? find(text);
    recent.set(text, result);
    length += text.length;
    if (length > mostKept) [recent, older, length] = [new Map(), recent, 0];
    return result;
  };
}
