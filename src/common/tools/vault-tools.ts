/*
 * Describes the vault's tools as plain data: saving a sign-in or key, getting a handle for a saved
 * one, and writing one into a project's .env. The handle from get_vault_secret is what
 * inject_vault_secret_to_env takes as vaultHandle, so the secret itself stands in neither call.
 * Entries with sameAs point to another entry by its key, so renaming that one means changing both.
 */
import type { ToolGroup } from "./tool-facts.ts";

/**
 * Shared by save_vault and get_vault_secret: a name added here counts for both.
 */
const siteName = ["site", "service", "label"];
const username = ["user", "email", "login", "account"];

/** Saved sign-ins and keys. The model never gets to see one. */
export const vaultToolFacts = {
  save_vault: {
    effect: "changes", reach: "vault", example: { siteName: "Shop", url: "https://shop.com", username: "ana", password: "…" },
    otherNames: { siteName, username, password: ["pass", "apiKey", "token"], entryType: ["type", "kind"] },
    guide: "keeps a sign-in or key that the owner gave you",
  },
  vault_set: { isNamedByToolOnly: true, sameAs: "save_vault" },
  get_vault_secret: {
    effect: "changes", reach: "vault", worksOn: "secret", needs: [["siteName", "query", "title", "url"]], otherNames: { siteName, username },
    example: { siteName: "Stripe" },
    guide: 'gives a handle for a saved key, never the key; "type" with "vaultHandle" puts it into a field',
  },
  vault_get: { isNamedByToolOnly: true, sameAs: "get_vault_secret" },
  inject_vault_secret_to_env: {
    effect: "changes", reach: "vault", worksOn: "project", needs: [["vaultHandle", "siteName", "query", "text"], ["envKey", "name", "key"]],
    example: { vaultHandle: "vault_…", envKey: "STRIPE_SECRET_KEY" },
    guide: "writes a saved key into the project's .env; you never see it",
  },
} as const satisfies ToolGroup;
