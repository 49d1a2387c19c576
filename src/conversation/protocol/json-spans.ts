const marks = /\\.|["{}[\]]/gs;
const openings = /[\s,]*(?:```(?:json)?\s*)?(?=[{[])/iy;

/** Where the object or list ends that begins at `from`; null when it doesn't end before the limit. */
function endOfValue(text: string, from: number, limit: number): number | null {
  let depth = 0;
  let isQuoted = false;
  marks.lastIndex = from;
  for (let mark = marks.exec(text); mark && mark.index < limit; mark = marks.exec(text)) {
    const [sign] = mark;
    if (sign === '"') isQuoted = !isQuoted;
    else if (isQuoted || sign.length > 1) continue;
    else if (sign === "{" || sign === "[") depth += 1;
    else if (--depth === 0) return mark.index + 1;
  }
  return null;
}

/** The same for all that stand there one behind the other; null when the text begins with something else. */
export function endOfValues(text: string, from = 0, limit = text.length): number | null {
  for (let end: number | null = null, at = from; ; at = end) {
    openings.lastIndex = at;
    const start = openings.test(text) ? openings.lastIndex : limit;
    const next = start < limit ? endOfValue(text, start, limit) : null;
    if (next === null) return end;
    end = next;
  }
}

/** Every whole object of a text, without those within another one. */
export function wholeObjects(text: string): string[] {
  const objects: string[] = [];
  let at = 0;
  for (;;) {
    const start = text.indexOf("{", at);
    const end = start < 0 ? null : endOfValue(text, start, text.length);
    if (end === null) return objects;
    objects.push(text.slice(start, end));
    at = end;
  }
}
