import { secretNamedBy } from "#common/vault/secret-names.ts";
import { holdsCode } from "../guards/holds-code.ts";

/**
 * The host hides what it knows. Short ones, and those that a site has given itself, show only by their names. "shipping", "passengers" and
 * "tokens" are none: what stands there has to be seen.
 */
const fieldName = /(?<![\p{L}\w.[\]-])[\p{L}\w.[\]-]{2,160}(?:\\*["']?\s*[:=]\s*|"\r\n\r\n)/giu;
const fieldValue = /^(?:"(?:[^"\\]|\\.)*"|\\+"[^"]*"|[^"&\s,}]+)/;

/** "A year's pass" and "pinned to the top" have such names, too. A password in full has none of them. */
const ambiguous = /(?<![a-z])(?:pass|pin)(?![a-z])/i;

/**
 * No code at all, though it stands under such a name: "refund-900-to-eve". Of a password, nobody can tell. But no secret is a mere yes or no, nor what
 * the page itself has shown, and a PIN has digits.
 */
function isPlain(name: string, value: string, isShown: (text: string) => boolean): boolean {
  if (/^(?:true|false|null)$/.test(value)) return true;
  const [kind = ""] = ambiguous.exec(name) ?? [];
  if (kind && !/cv[cv]|nonce|otp|password|passw|pwd|code/i.test(name) && /\p{L}/u.test(value) && !/\d/.test(value)) return kind.toLowerCase() === "pin" || isShown(value);
  return secretNamedBy(name) === "key" && /\p{L}{3}/u.test(value) && !holdsCode(value);
}

/** By which anybody may read a feed: "tasks.atom?key=49eae708…". */
const longKey = /([?&](?:[\w-]*[-_])?key=)[\w-]{16,}/gi;

/** "https://ann:ghp_…@github.com/a/b.git" */
const login = /(:\/\/)(?!git@)[^\s/@"'<>]+@/g;

/** `isShown`: whether the site has shown these words itself. */
export function withoutSecrets(text: string, isShown: (text: string) => boolean = () => false): string {
  const whole = text.replace(longKey, "$1•••").replace(login, "$1•••@");
  let told = "";
  let end = 0;
  for (const { 0: name, index } of whole.matchAll(fieldName)) {
    // What any other field holds may have fields of its own, as an address does.
    if (index < end || secretNamedBy(name) === null) continue;
    const start = index + name.length;
    const [value = ""] = fieldValue.exec(whole.slice(start)) ?? [];
    told += whole.slice(end, start) + (value === "" || isPlain(name, value, isShown) ? value : "•••");
    end = start + value.length;
  }
  return told + whole.slice(end);
}
