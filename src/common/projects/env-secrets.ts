import { quotedEnvValue } from "./env-files.ts";

const hidden = "•••";
/** Old ones are often left as comments. In ".npmrc" an address may stand before the name. */
const assignment = new RegExp(`^([ \\t\\uFEFF#]*(?:export[ \\t]+)?(?://\\S+:)?([\\w.-]+)[ \\t]*[=:][ \\t]*)(?=\\S)(${quotedEnvValue}|.*)`, "gm");
const secretName = /key|secret|token|pass|pwd|credential|private|auth(?!or)|salt|cookie|jwt|_pat$|_ur[il]$|dsn/i;
/** "://user:password@", "Password=…" */
const secretInside = /:\/\/[^\s/@]*:[^\s/@]*@|(?:key|secret|token|password|pwd)=/i;
/** As a model writes it back: some put quotes around it. */
const writtenSign = new RegExp(`^(["'\`]?)(${hidden}\\d*)\\1(?!\\S)`);

/** The file as a model may read it: which secrets there are, but none of them. */
export function hideEnvSecrets(text: string): string {
  const secrets = secretsIn(text);
  return text.replace(assignment, (whole, start: string, name: string, value: string) => {
    const sign = isSecret(name, value) && signsOf(secrets.get(name)).get(value);
    return sign ? start + sign : whole;
  });
}

/**
 * What a model has made of the file, with each secret back where its sign stands. Null for a sign that stands for none
 * of this name.
 */
export function restoreEnvSecrets(text: string, old: string): string | null {
  const secrets = secretsIn(old);
  let isWhole = true;
  const restored = text.replace(assignment, (whole, start: string, name: string, value: string) => {
    if (!value.includes(hidden)) return whole;
    const [written = "", , sign] = writtenSign.exec(value) ?? [];
    const secret = [...signsOf(secrets.get(name))].find(([, own]) => own === sign)?.[0];
    isWhole &&= secret !== undefined;
    return start + secret + value.slice(written.length);
  });
  return isWhole ? restored : null;
}

/** The names of the secrets that the old file holds and the new one doesn't. */
export function lostEnvSecrets(text: string, old: string): string[] {
  return [...secretsIn(old)].filter(([, values]) => [...values].some((value) => !text.includes(value))).map(([name]) => name);
}

/** By their names; some have several. */
export function secretsIn(text: string): Map<string, Set<string>> {
  const secrets = new Map<string, Set<string>>();
  for (const [, , name = "", value = ""] of text.matchAll(assignment)) {
    if (isSecret(name, value)) secrets.set(name, (secrets.get(name) ?? new Set()).add(value));
  }
  return secrets;
}

/** What stands for each of the secrets that have the same name. */
function signsOf(values: ReadonlySet<string> = new Set()): Map<string, string> {
  return new Map([...values].map((value, index) => [value, values.size > 1 ? `${hidden}${index + 1}` : hidden]));
}

function isSecret(name: string, value: string): boolean {
  return secretName.test(name) || secretInside.test(value) || value.includes(hidden) || (value.match(/[\w+=-]{20,}/g) ?? []).some(isRandom);
}

function isRandom(text: string): boolean {
  return /\d/.test(text) && /[a-z]/i.test(text);
}
