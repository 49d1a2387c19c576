/** What follows these in a path belongs to one person, whoever is shown there. */
const people = /^(?:accounts?|authors?|clients?|contacts?|customers?|employees?|leads?|members?|patients?|people|persons?|profiles?|suppliers?|tenants?|u|users?|vendors?)$/i;
/** Lists of an app's own parts, not of records. */
const parts = /^(?:access|analytics|apis?|apps|assets|business|docs|features|news|options|preferences|reports|sales|services|settings|status|tools)$/i;
const commonWords = new Set(
  `active add all archived batch billing bulk categories count create current dashboard details edit export favorites filter
  import index latest list login logout me mine new notifications overview password preferences recent recommended register
  roles search settings signup stats status summary tags types unread`.split(/\s+/),
);

const deepest = 12;

/** "/customers/ana-smith/orders/17" → "/customers/:id/orders/:id". `isOwnWord` tells of words that the app itself uses. */
export function generalPath(path: string, isOwnWord: (segment: string) => boolean = () => false): string {
  const segments = path.split("/").filter(Boolean).slice(0, deepest);
  const general = segments.map((segment, index) => {
    const before = segments[index - 1] ?? "";
    if (isValue(segment)) return ":id";
    if (commonWords.has(segment.toLowerCase())) return segment;
    if (people.test(before)) return ":id";
    return !isOwnWord(segment) && /[^s]s$/.test(before) && !parts.test(before) ? ":id" : segment;
  });
  return `/${general.join("/")}`;
}

/** A number, a key, a name: nothing that a program's maker would call a part of it. */
export function isValue(word: string): boolean {
  return !/^[\w$.~-]{1,40}$/.test(word) || /\d{2}|\d[a-z]+\d/i.test(word);
}
