import type { VaultEntry } from "../../operations/vault-operations.ts";
import { scrubSensitiveText } from "./scrub-sensitive-text.ts";

const loginNotice =
  '[🔒 REDACTED LOGIN ACCOUNT PASSWORD — Entry type is "login" (website sign-in ONLY). NEVER inject via "type" into an API key or secret field; ONLY use tool "login" to sign into this website.]';
const keyNotice =
  '[🔒 REDACTED BY BLIND VAULT BROKER — Raw API key/secret never enters LLM context. Use tool "type" with "vaultHandle" on the matching integration field, "login" for sign-in, or "inject_vault_secret_to_env" for server-side .env injection.]';

/** What the model gets in place of a stored credential. */
export function formatBlindVaultHandle(entry: Partial<VaultEntry>, companyName = ""): string {
  const entryType = entry.entryType?.trim().toLowerCase() || "login";
  // The vault leaves the secret out when it is asked blindly, and says only that there is one.
  const hasSecret = entry.password === undefined ? entry.hasPassword : entry.password.trim() !== "";
  const notice = entryType === "login" ? loginNotice : keyNotice;
  return [
    `=== 🔐 BLIND VAULT CREDENTIAL HANDLE (COMPANY: ${entry.companyName || companyName || "Vyra Bot Studio"}) ===`,
    `Site / Key Label: ${entry.siteName || "Unknown"}`,
    `URL: ${entry.url || "N/A"}`,
    `Username / Account: ${entry.username || "N/A"}`,
    `Entry Type: ${entryType}`,
    `Opaque Handle: [VAULT_SECRET_HANDLE:${entry.id?.trim() || "bound_entry"}]`,
    `Secret / Password / API Key: ${hasSecret ? notice : "(empty)"}`,
    `Notes: ${scrubSensitiveText(entry.notes).scrubbedText || "None"}`,
  ].join("\n");
}
