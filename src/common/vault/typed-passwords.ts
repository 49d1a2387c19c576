import { secretNames } from "./secret-names.ts";

const [fewestLetters, mostKept] = [4, 50];
/** What was typed into fields for a password, and what the owner has let pass to the model, the latest last. It stays in memory. */
const typed = new Set<string>();

/** Whatever it looks like, this is a password: the field that takes it says so, or the owner. */
export function noteTypedPassword(text: string): void {
  const password = text.trim();
  if (password.length < fewestLetters) return;
  typed.delete(password);
  typed.add(password);
  if (typed.size > mostKept) typed.delete([...typed][0] as string);
}

/** A text for somebody who has no need of them. A password that is a word may mean just that elsewhere. */
export function withoutTypedPasswords(text: string): string {
  return [...typed].filter((password) => text.includes(password)).toSorted((one, other) => other.length - one.length).reduce(withoutPassword, text);
}

export function withoutPassword(text: string, password: string): string {
  if (password.length < fewestLetters) return text;
  if (!/^\p{L}+$/u.test(password)) return text.replaceAll(password, "•••");
  const places = `["“]|\\s[/|]\\s|(?:${secretNames.password})["'”]?(?:\\s*[:=]|\\s+is)?\\s+["'“]?`;
  return text.replace(new RegExp(`(?<=${places})${password}(?![\\p{L}\\p{N}_-])`, "gu"), "•••");
}
