import { secretNamedBy } from "../../vault/secret-names.ts";
import { placeOf, type SecretPlace } from "./secret-place.ts";
import { isOfChance, isSecretValue } from "./secret-values.ts";

const string = "\"(?:\\\\.|[^\"\\\\\\n]){0,200}\"|'(?:\\\\.|[^'\\\\\\n]){0,200}'|`(?:\\\\.|[^`\\\\\\n]){0,200}`";
/** login("ana", "…"): which of them is the password, only its looks tell. */
const signingIn = /\b\w{0,40}(?:log_?[io]n|sign_?in|auth|connect|credential)\w{0,40}\((?=[^()]{0,300}["'`])/gi;
/** fill("#password", "…"), getByLabel("Password").fill("…") */
const besideName = new RegExp(`(${string})(?:\\s{0,40},|\\)\\s{0,40}\\.\\w{2,20}\\()\\s{0,40}(?=(${string}))`, "g");

const longestName = 60;
/** "CRYPTO_NONCE_BYTES", "@types/passport" */
const namesCode = /^(?:[A-Z\d]+(?:_[A-Z\d]+)+|@[\w-]+\/[\w.-]+)$/;

/** What stands in code as a password, though no name is assigned to it. There, a plain word may be anything. */
export function findInCalls(text: string): SecretPlace[] {
  const given = Array.from(text.matchAll(signingIn)).flatMap(({ index, 0: head }) => {
    const start = index + head.length;
    const [values = ""] = /^[^()]{0,400}/.exec(text.slice(start, start + 400)) ?? [];
    return Array.from(values.matchAll(new RegExp(`(?<=,\\s{0,40})(?:${string})`, "g")), (value) => placeOf(value, start, "password"));
  });
  const named = Array.from(text.matchAll(besideName), ({ index, 0: whole, 1: name = "", 2: value = "" }) => (
    { name: name.slice(1, -1), start: index + whole.length, end: index + whole.length + value.length }
  ));
  return [...given, ...named].map((place) => ({ ...place, start: place.start + 1, end: place.end - 1 })).filter(({ name, start, end }) => {
    const value = text.slice(start, end);
    // A list may name anything after "token".
    return name.length <= longestName && !namesCode.test(value) && (secretNamedBy(name) === "password" || isOfChance(value)) && isSecretValue(name, value, "code");
  });
}
