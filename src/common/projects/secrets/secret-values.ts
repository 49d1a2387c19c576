import { standsForKey } from "../../security/secret-leaks.ts";
import { withoutChance } from "../../text/without-chance.ts";
import { isCode, isMadeUp } from "../../vault/password-shapes.ts";
import { secretNamedBy } from "../../vault/secret-names.ts";

/** "$DB_PASSWORD", "${password}", "{{ token }}", "%env(TOKEN)%", "!Ref Token", "<password>" */
export const standsForOther = /^(?:\$\w+|%.*%|<.*>|![A-Z]\w* .*|[*&]\w+|[|>][+-]?|[*•.]+)$|[$#][{(]["'\w]|\{\{ ?\w|<%/;
/** A right, a type, a version, a number, an address or a path. */
const noSecret = /^(?:read|write|true|false|bool(?:ean)?|string|null|none|nil|undefined|[\^~>=<]*\d+(?:\.[\dx*]+)+.*|\d{1,5}|\w+:\/\/.*|(?:~|\.{1,2}|[a-z]:)?[\\/].*)$/i;

/** "password123", "0123456789abcdef": nothing of that has come by chance. */
const counted = /0?123(?:4(?:5(?:6(?:7(?:89?0?)?)?)?)?)?|abc(?:d(?:ef?)?)?/gi;

const longestPhrase = 4;

/** Whether a value is a secret by the name before it. In settings, it may be any word; in code, "password" mostly speaks of a field. */
export function isSecretValue(name: string, value: string, isIn: "settings" | "settings in code" | "code"): boolean {
  const word = lastWord(name);
  if (value.length < 4 || standsForOther.test(value) || noSecret.test(value) || isCode(value) || /public|publish/i.test(name) || /^id$/i.test(word)) return false;
  if (secretNamedBy(name) === null) return isIn !== "code" && isOfChance(value) && /^(?:cookie|credential|key|salt)$/i.test(word);
  // "tokenUrl" and "passwordHint" only speak of one.
  const named = secretNamedBy(word);
  if (named === null) return isIn !== "code" && isOfChance(value);
  if (isMixed(value) && !/\s/.test(value)) return true;
  const mayBeWord = isIn !== "code" && secretNamedBy(value) === null && !/^(?:auth|csrf|jwt|sid)$/i.test(word);
  return mayBeWord && (!/\s/.test(value) || isMixed(value) || (named === "password" && isIn === "settings" && isPhrase(value)));
}

/** "mossy stone", but not "At least 12 characters." */
function isPhrase(value: string): boolean {
  return value.split(/\s+/).length <= longestPhrase && !/[.:!?]$/.test(value);
}

/** Chance takes no letters like those of Chinese or Arabic: there, it is a sentence that has numbers. */
function isMixed(value: string): boolean {
  return value.length >= 8 && /\d.*\d/.test(value.replace(counted, "")) && isMadeUp(value) && !/\p{Lo}/u.test(value) && !standsForKey.test(value);
}

export function isOfChance(value: string): boolean {
  return value.length >= 16 && (withoutChance(value) === "…" || (isMixed(value) && /[#$%&*+=@^|~]/.test(value)));
}

/** "Password" in "dbPassword" and "DB_PASSWORD" */
function lastWord(name: string): string {
  return name.split(/[^A-Za-z\d]+|(?<=[a-z\d])(?=[A-Z])/).findLast(Boolean) ?? "";
}
