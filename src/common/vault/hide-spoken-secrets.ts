import { scrubSensitiveText } from "../guards/data-safety/scrub-sensitive-text.ts";
import { isMadeUp, isNoPassword, isSentence } from "./password-shapes.ts";
import { withoutSpokenPasswords } from "./spoken-password.ts";

const code = "(?:access|security|verification) code";
const names = `(?:pass(?:word|code|phrase|wd|(?=\\s*[:=]))|pwd|pin|secret|token|api[ _-]?key|${code})s?`;
const speaksOfSecrets = new RegExp(`\\b(?:${names}|credentials?|(?:log|sign)(?:ed|ged)?[ -]?in(?:to)?)\\b`, "i");
/** "token: …", "the pin of the safe is …", "pin 4711" */
const namedSecret = new RegExp(`((?<!\\ban? )\\b(?:${names}(?: (?:for|of|to) [^.:=\\n]{1,40}?)?(?: is\\b|\\s*[:=])|(?:pin|${code})(?= \\d{3,12}(?!\\w)))\\s*)(.+)`, "gi");

/** What the owner said, fit to be shown in a list: passwords and keys that he named on the way are taken out. */
export function hideSpokenSecrets(text: string): string {
  const scrubbed = scrubSensitiveText(withoutSpokenPasswords(text)).scrubbedText.replace(/\[REDACTED_\w+\]/g, "•••");
  if (!speaksOfSecrets.test(text)) return scrubbed;
  return scrubbed
    .replace(namedSecret, (whole, name: string, said: string) => (isNoPassword(said) || isSentence(said) ? whole : `${name}•••`))
    .replace(/\S{6,}/g, (word) => (isMadeUp(word) ? "•••" : word));
}
