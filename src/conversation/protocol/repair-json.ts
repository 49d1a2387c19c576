/** Paths of Windows, quotes, escapes, backslashes that escape nothing, line breaks and tabs, commas with nothing behind them, words of Python. */
const marks = /(?<![a-z])[a-z]:(?:\\[^\\"'\r\n\t]+)+|["']|\\(?:["'\\/bfnrt]|u[\da-f]{4})|[\\\n\r\t]|,(?=\s*[}\]])|\b(?:True|False|None)\b/gi;
/** There is no line break in "C:\Users\new": one backslash that escapes nothing tells of the others. */
const plainBackslash = /\\(?!["'\\/bfnrt]|u[\da-f]{4})/i;
const escapes: Record<string, string> = { "\n": "\\n", "\r": "\\r", "\t": "\\t", "\\'": "'", '"': '\\"' };
const literals: Record<string, string> = { ",": "", True: "true", False: "false", None: "null" };
const textEnd = /\s*(?:[,:}\]]|$)/y;
const singleQuotedKey = /[{,]\s*'\w+'\s*:/;

/**
 * Mends what models get wrong most: stray commas, line breaks inside texts, Windows paths with single backslashes, and
 * objects as Python writes them.
 */
export function repairJson(text: string): string {
  let quote = "";
  return text.replace(marks, (mark: string, at: number) => {
    const isQuote = mark === '"' || mark === "'";
    if (!quote) {
      if (isQuote) quote = mark;
      return isQuote ? '"' : (literals[mark] ?? mark);
    }
    if (plainBackslash.test(mark)) return mark.replaceAll("\\", "\\\\");
    if (mark !== quote || (mark === "'" && !endsText(text, at + 1))) return escapes[mark] ?? mark;
    quote = "";
    return '"';
  });
}

/** JSON as it is; an object in single quotes as JSON. */
export function withDoubleQuotes(text: string): string {
  return singleQuotedKey.test(text) ? repairJson(text) : text;
}

/** Tells a closing quote from an apostrophe. */
function endsText(text: string, at: number): boolean {
  textEnd.lastIndex = at;
  return textEnd.test(text);
}
