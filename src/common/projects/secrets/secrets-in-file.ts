import { escapePattern } from "../../text/escape-pattern.ts";
import { inOrder, placeOf, type SecretPlace } from "./secret-place.ts";
import { isSecretValue } from "./secret-values.ts";
import { findByLooks } from "./secrets-by-looks.ts";
import { findInCalls } from "./secrets-in-calls.ts";
import { documentEnding, findInDocument } from "./secrets-in-document.ts";
import { findInProse } from "./secrets-in-prose.ts";
import { findInSql } from "./secrets-in-sql.ts";
import { findInTable } from "./secrets-in-table.ts";

/** They say how a program is to run, and hold little else. */
const settingsFile = /\.(?:json[5c]?|ya?ml|toml|ini|cfg|cnf|conf|config|properties|xml|plist|tf|tfvars|tfstate|hcl)$|(?:^|[\\/])(?:\.[\w-]+|config|(?:Docker|Container)file)$/i;
const settingsInCode = /(?:^|[\\/._-])(?:config|credentials?|database|secrets?|settings)\.(?:[cm]?[jt]s|php|py|rb|exs?)$/i;
const script = /\.(?:sh|bash|zsh|ps1|bat|cmd)$|(?:^|[\\/])(?:Dockerfile|Containerfile|Makefile)[^\\/]*$/i;
/** There, people write "Password: …" without any quotes. */
const notes = /\.(?:md|txt|rst|adoc|org)$|(?:^|[\\/])[^.\\/]+$/i;
/** There, a plain word opens nothing: "password: devstack". */
const madeForTests = /(?:^|[\\/])(?:__\w+__|e2e|examples?|fixtures?|mocks?|samples?|specs?|tests?|testdata)[\\/]|[._-](?:dist|example|fixture|mock|sample|spec|stories|template|test)s?(?:\.|$)/i;
/** "en.json": "password" stands there beside how a language calls it. */
const translations = /(?:^|[\\/])(?:i18n|lang|languages|locales?|messages|translations?)[\\/]/i;
const namedByLanguage = /(?:^|[\\/._-])([a-z]{2})(?:[-_][a-z]{2,4})?\.(?:json|ya?ml|properties|php|[jt]s)$/i;
const languages = new Intl.DisplayNames("en", { type: "language", fallback: "none" });
const anyValue = /[:=>][ \t]*["']?([^\s"'{[<][^\n"'<]*)/g;
/** "Passwort vergessen?", "Wachtwoord", "密码" */
const saidToPeople = /^(?=.*\p{L}{2}[,:]? \p{L}|.*[^\0-\x7f]|\p{Lu}\p{Ll}+[ ,.:!?]*$)[^\d=/\\_$&|;{}]+$/u;
/** Of the values in translations. In settings, it is a tenth. */
const shareSaid = 0.3;

const named: readonly RegExp[] = [
  // password: "…", DB_PASSWORD=…, 'secret' => '…', Password=…;
  /(?<![\w$.-])([\w$.-]{3,80})["']?\]?[ \t]{0,40}(?:=>|[?:]=|[:=])[ \t]{0,40}/g,
  // password: >, and then a line of its own
  /(?<![\w$.-])([\w$.-]{3,80})["']?:[ \t]{1,40}[|>][+-]?[ \t]{0,40}\r?\n[ \t]{1,40}/g,
  /(?<=^ENV[ \t]{1,9})(\w{3,80})[ \t]{1,9}/gm,
  /\bdefine\(\s{0,9}["'](\w{3,80})["']\s{0,9},\s{0,9}/g,
  /\b(?:key|name)=["']([\w.:-]{3,80})["']\s{1,9}value=/gi,
  /<([\w.:-]{3,80})>(?=[^<\s])/g,
  /<key>([\w.:-]{3,80})<\/key>\s{0,40}<string>/g,
  // redis-server --requirepass …
  /(?<=\s)--?([a-z][\w-]{2,80}) (?=[^\s-])/gi,
];
/** Most names need no closer look. */
const mayNameSecret = /auth|code|cookie|credential|cv[cv]|jwt|key|pass|pin|psw|pwd|salt|secret|senha|sid|token|wort/i;
const quoted = /(["'`])((?:\\.|(?!\1)[^\\\n]){0,2000})\1/y;
const toEndOfLine = /[^\s"'`](?:[^\n]{0,500}?[^\s,;])??(?=[,;]?\s*(?:\n|$)|\s+#)/y;
const toNextTag = /[^\s<][^<\n]{0,500}/y;
const plainWord = /[^\s,;&<>"'`|(){}[\]]{1,500}/y;
/** Whether a setting begins its line: then all that stands behind it is its value. A changed line has a sign before it. */
const lineStart = /(?:^|\n)[+-]?[ \t]*(?:- |export |ENV |ARG |set )?["']?$/;

/** Whether such a file holds settings, and so perhaps passwords. */
export function isSettingsFile(path: string): boolean {
  return settingsFile.test(path) || settingsInCode.test(path);
}

/**
 * By its path in the project, and by the secrets that are known from elsewhere. Those of environment files are found by `secretsIn`: nearly all that
 * stands there is one.
 */
export function findSecrets(path: string, text: string, known: readonly string[] = []): SecretPlace[] {
  const found = known.length > 0 ? Array.from(text.matchAll(new RegExp(known.map(escapePattern).join("|"), "g")), (match) => placeOf(match)) : [];
  const mayBeWord = !madeForTests.test(path) && !isTranslation(path, text);
  return inOrder(text, [
    ...found, ...findByLooks(text, mayBeWord && isSettingsFile(path)), ...findByName(path, text, mayBeWord), ...findInCalls(text), ...findInTable(path, text, mayBeWord), ...findInSql(text, mayBeWord),
    ...findInDocument(path, text), ...(isProse(path) ? findInProse(text) : []),
  ]);
}

function isProse(path: string): boolean {
  return notes.test(path) || documentEnding.test(path);
}

/** Settings may be named by a language, too: "application-de.properties". */
function isTranslation(path: string, text: string): boolean {
  const [, language] = namedByLanguage.exec(path) ?? [];
  if (!translations.test(path) && (language === undefined || languages.of(language) === undefined)) return false;
  const values = Array.from(text.matchAll(anyValue), ([, value = ""]) => value);
  return values.filter((value) => saidToPeople.test(value)).length >= values.length * shareSaid;
}

/** `mayBeWord`: whether a password may also be a plain word there, and not only what has come by chance. */
function findByName(path: string, text: string, mayBeWord: boolean): SecretPlace[] {
  const isIn = !mayBeWord ? "code" : settingsFile.test(path) ? "settings" : settingsInCode.test(path) ? "settings in code" : "code";
  const needsNoQuotes = settingsFile.test(path) || script.test(path);
  return named.flatMap((pattern) => Array.from(text.matchAll(pattern)).flatMap(({ index, 0: whole, 1: name = "" }) => {
    if (!mayNameSecret.test(name)) return [];
    const before = text.slice(Math.max(0, index - 80), index);
    const beginsLine = lineStart.test(before);
    const unquoted = whole.startsWith("<") ? toNextTag : beginsLine && !script.test(path) ? toEndOfLine : plainWord;
    const value = valueAt(text, index + whole.length, needsNoQuotes || (beginsLine && isProse(path)) ? unquoted : null);
    return value && isSecretValue(name, withoutEscapes(value.text), isIn) ? [{ name, start: value.start, end: value.start + value.text.length }] : [];
  }));
}

/** `unquoted`: how a value stands there that has no quotes, if it may. */
function valueAt(text: string, start: number, unquoted: RegExp | null): { start: number; text: string } | null {
  const take = (pattern: RegExp) => {
    pattern.lastIndex = start;
    return pattern.exec(text);
  };
  const inQuotes = take(quoted);
  if (inQuotes) return { start: start + 1, text: inQuotes[2] ?? "" };
  const [bare] = (unquoted && take(unquoted)) || [];
  return bare ? { start, text: bare } : null;
}

/** "\u0073k_live_…", as JSON may write any letter. */
function withoutEscapes(value: string): string {
  return value.replace(/\\u([\da-f]{4})/gi, (_, code: string) => String.fromCharCode(Number.parseInt(code, 16)));
}
