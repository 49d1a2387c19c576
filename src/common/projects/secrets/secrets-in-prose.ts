import { secretNames } from "../../vault/secret-names.ts";
import { being } from "../../vault/spoken-password.ts";
import type { SecretPlace } from "./secret-place.ts";
import { isSecretValue } from "./secret-values.ts";

/** "The till's password is …", "Passwort der Kasse: …" */
const told = new RegExp(`(?<![\\p{L}\\p{N}])(?:${secretNames.password}|pin|token|(?:api|access) key)(?![\\p{L}\\p{N}])[^\\n.:=]{0,60}?(?:\\s(?:${being})\\s|\\s?[:：]\\s?)\\s{0,3}["'\`*]{0,3}(?=([^\\s"'\`]{8,200}))`, "giu");

/** What a sentence gives as a password. There, only what has come by chance counts: any word may follow. */
export function findInProse(text: string): SecretPlace[] {
  return Array.from(text.matchAll(told)).flatMap((match) => {
    const value = (match[1] ?? "").replace(/[.,;:!?)*]+$/, "");
    const start = match.index + match[0].length;
    return isSecretValue("password", value, "code") ? [{ name: "password", start, end: start + value.length }] : [];
  });
}
