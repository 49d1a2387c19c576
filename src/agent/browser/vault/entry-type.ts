import { vaultEntryTypeSchema, type VaultEntryType } from "#common/operations/vault-operations.ts";
import { nameToken } from "#common/text/name-token.ts";

// Saved as a sign-in, a key could be brought into no field that asks for one.
const keyStart = /^(?:[spr]k_|AIza|sk-[\w-]{20})/;
const tokenStart = /^(?:whsec_|ghp_|github_pat_|cfut_)/;

/** What kind of credential a save is about, when it doesn't say so itself. */
export function chooseEntryType(given: string, siteName: string, secret: string): VaultEntryType {
  const named = vaultEntryTypeSchema.options.find((type) => nameToken(type) === nameToken(given));
  if (named) return named;
  const text = `${siteName} ${secret}`;
  const begins = (mark: RegExp) => mark.test(text) || mark.test(secret);
  if (/api[_ -]?key/i.test(text) || begins(keyStart)) return "api_key";
  if (/token|webhook/i.test(text) || begins(tokenStart)) return "secret_token";
  if (/recovery|backup/i.test(siteName)) return "recovery_code";
  if (/otp|one[- ]time/i.test(siteName)) return "otp_backup";
  return "login";
}
