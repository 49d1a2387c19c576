import { saysChange } from "./sent-paths.ts";

const aboutCookies = /^(?:cookies?(?:banner|bar|choice|consent|law|notice|policy|settings)?|gdpr|dsgvo|rgpd|ccpa|tcf)$/i;
/** Beside "consent" alone, which may also let others see something of the owner's. */
const purpose = /^(?:ads|advertising|analytics|essential|functional|necessary|needed|required|statistics|targeting)$/i;
const answering =
  /^(?:accept(?:ed)?|agreed?|all|allow(?:ed)?|banner|bar|choices?|closed?|consent(?:ed|s)?|declined?|den(?:y|ied)|dialog|dismiss(?:ed)?|marketing|modal|notice|only|performance|policy|pop-?up|preferences?|privacy|refused?|reject(?:ed)?|save|set|settings|tracking|update)$/i;
/** They stand before what a path names. */
const prefix = /^(?:api|ajax|rest|v\d+|[a-z]{2}(?:[-_][a-z]{2})?)$/i;
/** Switches, languages, dates and codes. */
const wordless = /^(?:|true|false|on|off|yes|no|[a-z]{2}|[\d.:TZ+-]+|(?=\D*\d)[\w.~+/=:-]{8,})$/i;

/**
 * Whether a request does no more than to answer a site's question about cookies. A shop or a member may be called "Cookie" as well,
 * so everything in it must belong to such an answer.
 */
export function answersNotice(path: string, body: string): boolean {
  const isNotice = (words: readonly string[]) => words.some((word) => aboutCookies.test(word)) && words.every(isAnswer);
  const fields = fieldsOf(body);
  const steps = path.split("/").filter((step) => !prefix.test(step));
  const place = steps.flatMap(wordsOf);
  const names = fields.map(([name]) => wordsOf(name));
  const deeds = fields.filter(([name]) => /^(?:action|operationName)$/.test(name)).map(([, value]) => wordsOf(value));
  const values = fields.filter(([name, value]) => !(name === "query" && deeds.length > 0) && !wordless.test(value)).map(([, value]) => wordsOf(value));
  const isForPurposes = place.includes("consent") && place.every(isAnswer) && [...names, ...values].flat().some((word) => purpose.test(word));
  const isNamed = isNotice(place) || isForPurposes || (!saysChange(path) && !/\d/.test(path) && [...names, ...deeds].some(isNotice));
  return isNamed && values.flat().every(isAnswer);
}

function isAnswer(word: string): boolean {
  return [aboutCookies, purpose, answering].some((words) => words.test(word));
}

function wordsOf(text: string): string[] {
  return text.split(/[^\p{L}\p{N}]+|(?<=\p{Ll})(?=\p{Lu})/u).filter(Boolean);
}

/** All values of a body with their names, also those that lie deeper. */
function fieldsOf(body: string): [name: string, value: string][] {
  try {
    return valuesIn("", JSON.parse(body));
  } catch {
    return [...new URLSearchParams(body)];
  }
}

function valuesIn(name: string, value: unknown): [string, string][] {
  if (typeof value !== "object" || value === null) return [[name, String(value ?? "")]];
  return Object.entries(value).flatMap(([key, part]) => valuesIn(Array.isArray(value) ? name : key, part));
}
