import { scrubSensitiveText } from "../guards/data-safety/scrub-sensitive-text.ts";
import { isMadeUp } from "./password-shapes.ts";
import { withoutSpokenPasswords } from "./spoken-password.ts";

const names = "(?:pass(?:word|code|phrase|wd)?|pwd|pin|secret|token|api[ _-]?key|(?:access|security|verification) code)s?";
const speaksOfSecrets = new RegExp(`\\b(?:${names}|credentials?|(?:log|sign)(?:ed|ged)?[ -]?in(?:to)?)\\b`, "i");
/** "password: …", "the pin of the safe is …", "pin 4711" */
const namedSecret = new RegExp(`(\\b${names}\\b(?:[^.:=\\n]{0,40}?(?:\\bis\\b|[:=])|(?=\\s+\\S{0,80}\\d))\\s*).+`, "gi");

/** What the owner said, fit to be shown in a list: passwords and keys that he named on the way are taken out. */
export function hideSpokenSecrets(text: string): string {
  const scrubbed = scrubSensitiveText(withoutSpokenPasswords(text)).scrubbedText.replace(/\[REDACTED_\w+\]/g, "•••");
  if (!speaksOfSecrets.test(text)) return scrubbed;
  return scrubbed.replace(namedSecret, "$1•••").replace(/\S{6,}/g, (word) => (isMadeUp(word) ? "•••" : word));
}
