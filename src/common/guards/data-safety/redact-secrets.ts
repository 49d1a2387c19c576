import { providerKeyPattern } from "./scrub-sensitive-text.ts";

/** In what a program prints, shorter ones than in a letter are keys as well. */
const anyKey = new RegExp(`${providerKeyPattern}|(?<![\\w-])(?:sk-(?:(?:ant|or|proj)-)?[\\w-]{16,}|AIza[\\w-]{20,}|gsk_[\\w-]{16,})`, "g");
/** Of all starts of a token in one word only the first is tried: later ones end at the same dots. */
const webToken = /eyJ(?<!eyJ[\w-]*?eyJ)[\w-]{10,}\.[\w-]{10,}\.[\w-]{10,}/g;

const notYet = "(?!\\[REDACTED)";
/** Headers that sign in, as a failed request lists them. */
const secretHeader = new RegExp(`(\\b(?:authorization["']?\\s{0,9}:\\s{0,9}["']?(?:[a-z]{1,20}\\s+|(?=[^\\s"',;]*\\d))|x-api-key["']?\\s{0,9}:\\s{0,9}["']?))${notYet}[^\\s"',;]+`, "gi");
/** Each has a name and a value. "Our new cookie: oatmeal" is a baker's. */
const cookies = /(\bcookie["']?\s{0,9}:\s{0,9}["']?)(?=[^\s"'=]{1,200}=)[^\n"']*/gi;
/** As in "postgres://shop:…@db", which servers print when they can't reach their database. */
const passwordInAddress = /(:\/\/[^\s/@:]{0,100}:)[^\s/@]{1,200}(?=@)/g;

const secretName = "(?<!unexpected )(?:passw(?:or)?d|pwd|secret|token|(?:api|secret|private)[_-]?key)";
/** "Password: must be longer" tells none, nor does "Secret: 2 eggs". */
const joint = `(?:=|["']?\\s{0,9}:\\s{0,9}(?=["']|(?=[^\\s"']{4})[^\\s"']{0,100}\\d))`;
/** "DB_PASSWORD=…", "password": "…" in what a server has answered, and "--auth-token …". */
const namedSecret = new RegExp(
  `((?:${secretName}${joint}|--(?:[\\w-]{0,40}-)?(?:${secretName}|key)[ =])["']?)(?!=)${notYet}(?:(?<=")[^"\\n]+|(?<=')[^'\\n]+|[^\\s"'&;,<]+)`,
  "gi",
);

/** Takes keys, tokens and passwords out of what a program or a page has told, by fixed marks. */
export function redactSecrets(text: unknown): string {
  return String(text ?? "")
    .replace(/\b(bearer\s+)[\w.~+/-]+=*/gi, "$1[REDACTED]")
    .replace(webToken, "[REDACTED_JWT]")
    .replace(anyKey, "[REDACTED_KEY]")
    .replace(/([?&](?:token|key|api_key|apikey|secret|password|auth|session|sig|signature|x-(?:amz|goog)-signature)=)[^&\s]+/gi, "$1[REDACTED]")
    .replace(secretHeader, "$1[REDACTED]")
    .replace(cookies, "$1[REDACTED]")
    .replace(passwordInAddress, "$1[REDACTED]")
    .replace(namedSecret, "$1[REDACTED]");
}
