/** Quotes, escapes, backslashes that escape nothing, line breaks and tabs, commas with nothing behind them. */
const marks = /"|\\(?:["\\/bfnrt]|u[\da-f]{4})|[\\\n\r\t]|,(?=\s*[}\]])/gi;
const escapes: Record<string, string> = { "\\": "\\\\", "\n": "\\n", "\r": "\\r", "\t": "\\t" };

/** Mends what models get wrong most: stray commas, line breaks inside texts, Windows paths with single backslashes. */
export function repairJson(text: string): string {
  let isQuoted = false;
  return text.replace(marks, (mark) => {
    if (mark === '"') isQuoted = !isQuoted;
    else if (isQuoted) return escapes[mark] ?? mark;
    return mark === "," ? "" : mark;
  });
}
