import { createId } from "#common/ids.ts";
import { hasSameAccounts } from "#common/net/public-site.ts";
import type { VaultEntry, VaultOperations } from "#common/operations/vault-operations.ts";
import type { DataFolder } from "../data/data-folder.ts";
import { findEntryToChange, findRequestedEntry } from "./entry-choice.ts";
import { sealText, unsealText } from "./sealed-text.ts";
import { systemKeyStore, type SystemKeyStore } from "./system-key-store.ts";
import { vaultKey } from "./vault-key.ts";
import { VaultStore } from "./vault-store.ts";

export function vaultFamily(
  data: Pick<DataFolder, "path" | "database">,
  keyStore: SystemKeyStore = systemKeyStore,
): () => Omit<VaultOperations, "vaultBlindFillField"> {
  const store = new VaultStore(data.database);
  const getKey = vaultKey({ folder: data.path, keyStore, hasSealedSecrets: () => store.hasSealedSecrets() });

  const operations: Omit<VaultOperations, "vaultBlindFillField"> = {
    async vaultSave({ password, ...change }) {
      const key = password ? await getKey() : null;
      // Nothing waits from here on, so two saves never work on the same old state.
      const old = findEntryToChange(store.entries(), change);
      const id = old?.entry.id ?? (change.id || createId("vault"));
      const sealedSecret = key && password ? sealText(key, entryRecord(id), password) : (old?.sealedSecret ?? null);
      const entry = { ...changedEntry(old?.entry, change, key !== null), id, hasPassword: sealedSecret !== null };
      const otherIds = new Set(old?.otherIds);
      if (change.id && change.id !== id) otherIds.add(change.id);
      store.saveEntry({ entry, otherIds: [...otherIds], sealedSecret });
      return store.entries().map(({ entry }) => entry);
    },

    vaultList: async () => store.entries().map(({ entry }) => entry),

    async vaultGetCredentials(request) {
      const found = findRequestedEntry(store.entries(), request);
      if (!found) return null;
      const { entry, sealedSecret } = found;
      const { liveWebviewUrl } = request;
      const isElsewhere = liveWebviewUrl !== undefined && !hasSameAccounts(liveWebviewUrl, entry.url);
      if (isElsewhere) return { ...entry, originBlocked: true };
      if (request.blindOnly || sealedSecret === null) return entry;
      const password = unsealText(await getKey(), entryRecord(entry.id), sealedSecret);
      if (password === null) throw new Error(`The saved secret of "${entry.siteName}" can't be read. Save it again.`);
      return { ...entry, password };
    },

    async vaultLoadSettingsSecrets() {
      const sealed = store.settingsSecrets();
      if (sealed.length === 0) return {};
      const key = await getKey();
      const secrets = sealed.map(({ name, sealedSecret }) => [name, unsealText(key, settingRecord(name), sealedSecret)]);
      return Object.fromEntries(secrets.filter(([, secret]) => secret !== null)) as Record<string, string>;
    },

    async vaultSaveSettingsSecrets(secrets) {
      const key = Object.values(secrets).some(Boolean) ? await getKey() : null;
      store.saveSettingsSecrets(Object.entries(secrets).map(([name, secret]) => ({
        name,
        sealedSecret: key && secret ? sealText(key, settingRecord(name), secret) : null,
      })));
    },
  };
  return () => operations;
}

const entryRecord = (id: string) => `entry ${id}`;
const settingRecord = (name: string) => `setting ${name}`;

const clearedByEmptyText = new Set(["username", "notes"]);

function changedEntry(old: VaultEntry | undefined, change: Partial<VaultEntry>, hasNewSecret: boolean) {
  const isGiven = ([name, value]: [string, unknown]) => value !== "" || clearedByEmptyText.has(name);
  const given: Partial<VaultEntry> = Object.fromEntries(Object.entries(change).filter(isGiven));
  const renewed = hasNewSecret ? { authStatus: undefined, needsPasswordUpdate: undefined } : {};
  return { siteName: "Saved Site", url: "", username: "", notes: "", ...old, ...renewed, ...given, updatedAt: Date.now() };
}
