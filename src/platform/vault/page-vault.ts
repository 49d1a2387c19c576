/*
 * Keeps vault entries in a stored list that the browser's windows share, with each password sealed
 * apart from the entry's metadata. Saving settles the id first, seals the password for that id and
 * then changes the list. The methods that give back lists strip passwords, and only a request for
 * credentials unseals one.
 */
import { z } from "zod";
import { createId } from "#common/ids.ts";
import { mayGetSecret } from "#common/net/public-site.ts";
import { vaultEntrySchema, type VaultEntry, type VaultOperations } from "#common/operations/vault-operations.ts";
import { findEntryToChange, findRequestedEntry } from "#common/vault/entry-choice.ts";
import { changedEntry, type StoredEntry } from "#common/vault/stored-entry.ts";
import { storedList } from "../storage/stored-list.ts";
import { sealSecret, unsealSecret } from "./sealed-secret.ts";

const stored = storedList<StoredEntry>({
  key: "daravor_vault_entries_v1",
  schema: z.object({
    entry: vaultEntrySchema,
    otherIds: z.array(z.string()),
    sealedSecret: z.string().nullable(),
  }),
  idOf: ({ entry }) => entry.id,
  // Newest first: an entry updated at 200 comes before one updated at 100.
  compare: (one, other) => other.entry.updatedAt - one.entry.updatedAt,
});

export type CredentialVault = Pick<VaultOperations, "vaultSave" | "vaultDelete" | "vaultList" | "vaultGetCredentials">;

/** The vault of a studio that runs without a host. */
export const pageVault: CredentialVault = {
  async vaultSave({ password, ...change }) {
    // The id is needed to seal the secret, and another window may save the same entry meanwhile.
    const newId = change.id || createId("vault");
    const id = findEntryToChange(stored.getState(), change)?.entry.id ?? newId;
    // Sealing is asynchronous and the change to the list is not, so it is done beforehand. The
    // seal opens only under this id, so the entry must be stored under the same one.
    const newSecret = password ? await sealSecret(id, password) : null;
    const isStored = stored.update((entries) => {
      const old = entries.find(({ entry }) => entry.id === id);
      // Without a new password the old seal stays, so a changed name or address doesn't lose the
      // secret.
      const sealedSecret = newSecret ?? old?.sealedSecret ?? null;
      const changed = changedEntry(old && withoutSecret(old), change, newSecret !== null);
      const entry = { ...changed, id, hasPassword: sealedSecret !== null };
      const otherIds = new Set(old?.otherIds);
      // If a change with id "x" was matched to entry "y", the entry stays "y" and remembers "x"
      // once.
      if (change.id && change.id !== id) otherIds.add(change.id);
      return [{ entry, otherIds: [...otherIds], sealedSecret }, ...entries.filter((other) => other !== old)];
    });
    if (!isStored) throw new Error("The browser's storage is full, so the entry lasts only until the studio is closed.");
    return stored.getState().map(withoutSecret);
  },

  async vaultDelete({ id }) {
    stored.update((entries) => entries.filter(({ entry }) => entry.id !== id));
    return stored.getState().map(withoutSecret);
  },

  async vaultList() {
    // A secret that is found in the clear doesn't stay so.
    for (const { entry } of stored.getState()) if (entry.password) await pageVault.vaultSave(entry);
    return stored.getState().map(withoutSecret);
  },

  async vaultGetCredentials(request) {
    const found = findRequestedEntry(stored.getState(), request);
    if (!found) return null;
    const { sealedSecret } = found;
    const entry = withoutSecret(found);
    const { liveWebviewUrl } = request;
    // Comes before the unsealing: a refused page gets the metadata and the mark, but no password.
    if (liveWebviewUrl !== undefined && !mayGetSecret(liveWebviewUrl, entry.url)) return { ...entry, originBlocked: true };
    if (request.blindOnly || sealedSecret === null) return entry;
    const password = await unsealSecret(entry.id, sealedSecret);
    // Null here means a seal that doesn't open. Giving back the bare entry would look like one
    // without a password.
    if (password === null) throw new Error(`The saved secret of "${entry.siteName}" can't be read. Save it again.`);
    return { ...entry, password };
  },
};

function withoutSecret({ entry }: StoredEntry): VaultEntry {
  const { password: _, ...metadata } = entry;
  return metadata;
}

export const onPageVaultChange = stored.subscribe;
