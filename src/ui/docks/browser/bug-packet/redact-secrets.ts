import { providerKeyPattern } from "#common/guards/data-safety/scrub-sensitive-text.ts";

const anyKey = new RegExp(`${providerKeyPattern}|\\b(?:sk-[A-Za-z\\d]{16,}|AIza[\\w-]{25,})\\b`, "g");
/** Of all starts of a token in one word only the first is tried: later ones end at the same dots. */
const webToken = /eyJ(?<!eyJ[\w-]*?eyJ)[\w-]{10,}\.[\w-]{10,}\.[\w-]{10,}/g;

/** As in "postgres://shop:…@db", which servers print when they can't reach their database. */
const passwordInAddress = /(:\/\/[^\s/@:]{0,100}:)[^\s/@]{1,200}(?=@)/g;
const secretName = "(?:passw(?:or)?d|pwd|secret|token|(?:api|secret|private)[_-]?key)";
/** "DB_PASSWORD=…", and "password": "…" in what a server has answered. */
const namedSecret = new RegExp(`(${secretName}(?:=["']?|["']\\s{0,9}:\\s{0,9}["']))(?!\\[REDACTED)[^\\s"'&;,]+`, "gi");

/** Headers that sign in, as a failed request lists them. */
const secretHeader = /(\b(?:authorization["']?\s{0,9}:\s{0,9}["']?[a-z]{1,20}\s+|x-api-key["']?\s{0,9}:\s{0,9}["']?))(?!\[REDACTED)[^\s"',;]+/gi;

/** Takes keys and tokens out of a text, by fixed marks. */
export function redactSecrets(text: unknown): string {
  return String(text ?? "")
    .replace(/\b(bearer\s+)[\w.~+/-]+=*/gi, "$1[REDACTED]")
    .replace(webToken, "[REDACTED_JWT]")
    .replace(anyKey, "[REDACTED_KEY]")
    .replace(/([?&](?:token|key|api_key|apikey|secret|password|auth|session|sig|signature|x-(?:amz|goog)-signature)=)[^&\s]+/gi, "$1[REDACTED]")
    .replace(secretHeader, "$1[REDACTED]")
    .replace(passwordInAddress, "$1[REDACTED]")
    .replace(namedSecret, "$1[REDACTED]");
}
