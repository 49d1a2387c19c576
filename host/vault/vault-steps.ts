/*
 * Creates the vault's two tables; an entry may lack a sealed secret, a settings row may not.
 */
import type { SchemaSteps } from "../data/schema.ts";

export const vaultSteps: SchemaSteps = {
  "vault/1": `
    CREATE TABLE vault_entries (id TEXT PRIMARY KEY, entry TEXT NOT NULL, other_ids TEXT NOT NULL, sealed_secret TEXT);
    CREATE TABLE settings_secrets (name TEXT PRIMARY KEY, sealed_secret TEXT NOT NULL)
  `,
};
