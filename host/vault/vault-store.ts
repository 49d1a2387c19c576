/*
 * Keeps the vault in two SQLite tables, one for entries and one for the secrets of the settings.
 * An entry and its other ids are stored as JSON text and parsed again on reading, while the sealed
 * secret has a column of its own. Sealing and opening are left to the caller, as strings pass
 * through here unchanged.
 */
import type { Database } from "node-sqlite3-wasm";
import type { VaultEntry } from "#common/operations/vault-operations.ts";
import type { StoredEntry } from "#common/vault/stored-entry.ts";
import { inTransaction } from "../data/database.ts";

interface SettingsSecret {
  name: string;
  /** Null removes it. */
  sealedSecret: string | null;
}

/** The vault's rows. Secrets come and go sealed. */
export class VaultStore {
  readonly #database: Database;

  constructor(database: Database) {
    this.#database = database;
  }

  /** Newest first. */
  entries(): StoredEntry[] {
    const rows = this.#database.all("SELECT entry, other_ids, sealed_secret FROM vault_entries") as
      { entry: string; other_ids: string; sealed_secret: string | null }[];
    // The time of the last change lies inside the JSON, so the order is made here and not in the
    // query.
    return rows
      .map((row) => ({
        entry: JSON.parse(row.entry) as VaultEntry,
        otherIds: JSON.parse(row.other_ids) as string[],
        sealedSecret: row.sealed_secret,
      }))
      .sort((one, other) => other.entry.updatedAt - one.entry.updatedAt);
  }

  /** All of it is stored, or none. */
  inOneStep(work: () => void): void {
    inTransaction(this.#database, work);
  }

  saveEntry({ entry, otherIds, sealedSecret }: StoredEntry): void {
    // The whole row is replaced, so a null sealedSecret wipes the one stored before. Who changes
    // only the metadata must pass the old sealed secret along.
    this.#database.run(
      "INSERT OR REPLACE INTO vault_entries (id, entry, other_ids, sealed_secret) VALUES (?, ?, ?, ?)",
      [entry.id, JSON.stringify(entry), JSON.stringify(otherIds), sealedSecret],
    );
  }

  deleteEntry(id: string): void {
    this.#database.run("DELETE FROM vault_entries WHERE id = ?", [id]);
  }

  settingsSecrets(): { name: string; sealedSecret: string }[] {
    return this.#database.all("SELECT name, sealed_secret AS sealedSecret FROM settings_secrets") as
      { name: string; sealedSecret: string }[];
  }

  saveSettingsSecrets(secrets: readonly SettingsSecret[]): void {
    for (const { name, sealedSecret } of secrets) {
      // Deleting first serves both cases: null ends here, and any other value can't meet an older
      // row of its name.
      this.#database.run("DELETE FROM settings_secrets WHERE name = ?", [name]);
      if (sealedSecret === null) continue;
      this.#database.run("INSERT INTO settings_secrets (name, sealed_secret) VALUES (?, ?)", [name, sealedSecret]);
    }
  }

  hasSealedSecrets(): boolean {
    // LIMIT 1 counts for the whole union, so one row from either table is enough.
    const found = this.#database.get(`
      SELECT 1 FROM vault_entries WHERE sealed_secret IS NOT NULL UNION ALL SELECT 1 FROM settings_secrets LIMIT 1
    `);
    return found !== null;
  }
}
