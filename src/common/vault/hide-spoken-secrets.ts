import { scrubSensitiveText } from "../guards/data-safety/scrub-sensitive-text.ts";
import { isMadeUp, isNoPassword, isSentence } from "./password-shapes.ts";
import { findSpokenCodes } from "./spoken-code.ts";
import { secretNames } from "./secret-names.ts";
import { being, sentenceEnd, speaksOfAccess, withoutSpokenPasswords } from "./spoken-password.ts";
import { withoutTypedPasswords } from "./typed-passwords.ts";

const names = "(?:pass(?:word|code|phrase|wd|(?=\\s*[:=]))|pwd|pin|secret|token|api[ _-]?key|(?:access|security|verification) code)s?";
const speaksOfSecrets = new RegExp(`\\b(?:${names}|credentials?|(?:log|sign)(?:ed|ged)?[ -]?in(?:to)?)\\b|${secretNames.password}|${speaksOfAccess.source}`, "iu");
/** "token: …", "the pin of the safe is …" */
const namedSecret = new RegExp(`((?<!\\ban? )\\b(?:${names}(?: (?:for|of|to) [^.:=\\n]{1,40}?)?(?: is\\b|\\s*[:=](?!//)))\\s*)(.+?)(?=${sentenceEnd.source}|$)`, "giu");
/** "Wifi: TulipNet / Tulip!2024x", whatever the language. In a long line, it rather is code. */
const shortLine = /^.{1,80}$/gm;
const introduced = new RegExp(`(?<=(?:[:/|]|\\s${being})\\s{1,3}|：)[^\\s,;]{8,}`, "giu");
const mixed = /^(?=.*\p{L})(?=.*\d).*[\p{L}\d][!#$%&*+=?@^~]+[\p{L}\d]/u;

/** What the owner said, fit to be shown in a list: passwords and keys that he named on the way are taken out. */
export function hideSpokenSecrets(text: string): string {
  const withCodes = scrubSensitiveText(withoutSpokenPasswords(withoutTypedPasswords(text))).scrubbedText.replace(/\[REDACTED_\w+\]/g, "•••");
  const scrubbed = findSpokenCodes(withCodes).reduce((rest, code) => rest.replaceAll(code, "•••"), withCodes)
    .replace(shortLine, (line) => line.replace(introduced, (word) => (mixed.test(word) && isMadeUp(word) ? "•••" : word)));
  if (!speaksOfSecrets.test(text)) return scrubbed;
  return scrubbed
    .replace(namedSecret, (whole, name: string, said: string) => (isNoPassword(said) || isSentence(said) ? whole : `${name}•••`))
    .replace(/\S{6,}/g, (word) => (isMadeUp(word) ? "•••" : word));
}
