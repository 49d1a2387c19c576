import { holdsCode } from "../guards/holds-code.ts";

/**
 * The host hides what it knows. Short ones, and those that a site has given itself, show only by their names. "shipping", "passengers" and
 * "tokens" are none: what stands there has to be seen.
 */
const secretField = /(?<![\w.[\]-])([\w.[\]-]{0,80}(?:csrf|cv[cv]|nonce|pass(?:code|phrase|w)|pwd|(?:auth|jwt|otp|pass|pin|secret|sid|token)(?:[-_]?code)?(?![a-z]))[\w.[\]-]{0,80}(?:\\*["']?\s*[:=]\s*|"\r\n\r\n))(?:"(?:[^"\\]|\\.)*"|\\+"[^"]*"|[^"&\s,}]+)/gi;

/** No code at all, though it stands under such a name: "refund-900-to-eve". Of a password, nobody can tell. */
function isPlain(name: string, value: string): boolean {
  return !/cv[cv]|nonce|otp|pass|pin|pwd/i.test(name) && /\p{L}{3}/u.test(value) && !holdsCode(value);
}

/** By which anybody may read a feed: "tasks.atom?key=49eae708…". */
const longKey = /([?&](?:[\w-]*[-_])?key=)[\w-]{16,}/gi;

export function withoutSecrets(text: string): string {
  return text.replace(longKey, "$1•••").replace(secretField, (field: string, name: string) => (isPlain(name, field.slice(name.length)) ? field : `${name}•••`));
}
