import { findEntryToChange } from "#common/vault/entry-choice.ts";
import type { StoredEntry } from "#common/vault/stored-entry.ts";
import type { VaultContent } from "./recovery-kit.ts";
import { entryRecord, sealText, settingRecord, unsealText } from "./sealed-text.ts";
import type { VaultKey } from "./vault-key.ts";
import type { VaultStore } from "./vault-store.ts";

/** What closes up bots that are handed on. Those that two installations have sealed need both their keys. */
export const packageSecretName = "packageSecret";
export const earlierPackageSecretsName = "packageSecret.earlier";

/** All of it, for a recovery kit. What can't be read is left out. */
export function readContent(store: VaultStore, key: Buffer): VaultContent {
  return {
    key: key.toString("base64"),
    entries: store.entries().map(({ entry, otherIds, sealedSecret }) => ({ entry, otherIds, secret: sealedSecret && unsealText(key, entryRecord(entry.id), sealedSecret) })),
    settingsSecrets: Object.fromEntries(store.settingsSecrets().flatMap(({ name, sealedSecret }) => {
      const secret = unsealText(key, settingRecord(name), sealedSecret);
      return secret === null ? [] : [[name, secret]];
    })),
  };
}

/** Adds what a kit holds, whole or not at all, sealed with this computer's own key. */
export async function takeContent(content: VaultContent, store: VaultStore, ownKey: VaultKey): Promise<void> {
  const kitKey = Buffer.from(content.key, "base64");
  const key = await ownKey.get().catch((error: Error) => {
    // What opens all that is saved here is the very key that was lost.
    if (opensStore(store, kitKey)) return ownKey.restore(kitKey);
    throw new Error(`This kit was made with another vault, and can't open what is saved here. ${error.message}`);
  });
  // Under an earlier key of this vault, the kit may still open what the present one can't.
  const open = (record: string, sealed: string) => unsealText(key, record, sealed) ?? unsealText(kitKey, record, sealed);
  store.inOneStep(() => {
    takeEntries(content, store, key, open);
    takeSettingsSecrets(content, store, key, open);
  });
}

/** As the owner would count them: his passwords and keys, without what the studio keeps there for itself. */
export function countSecrets({ entries, settingsSecrets }: VaultContent): number {
  return entries.filter(({ secret }) => secret !== null).length + Object.keys(settingsSecrets).filter((name) => /apiKey$/i.test(name)).length;
}

type Open = (record: string, sealed: string) => string | null;

function opensStore(store: VaultStore, key: Buffer): boolean {
  const sealed = [
    ...store.entries().map(({ entry, sealedSecret }) => ({ record: entryRecord(entry.id), sealedSecret })),
    ...store.settingsSecrets().map(({ name, sealedSecret }) => ({ record: settingRecord(name), sealedSecret })),
  ].filter(({ sealedSecret }) => sealedSecret !== null);
  return sealed.length === 0 || sealed.some(({ record, sealedSecret }) => unsealText(key, record, sealedSecret ?? "") !== null);
}

function takeEntries({ entries }: VaultContent, store: VaultStore, key: Buffer, open: Open): void {
  const secrets = new Map<StoredEntry, string | null>();
  for (const stored of store.entries()) {
    const secret = stored.sealedSecret === null ? null : open(entryRecord(stored.entry.id), stored.sealedSecret);
    secrets.set(stored, secret);
    if (secret !== null) save(stored, secret);
  }
  const left = new Set(secrets.keys());
  for (const { entry, otherIds, secret } of entries) {
    // Two computers know the same account under two ids.
    const here = findEntryToChange([...left], entry);
    if (here) left.delete(here);
    const ownSecret = (here && secrets.get(here)) ?? null;
    const isNewerHere = here !== undefined && ownSecret !== null && here.entry.updatedAt > entry.updatedAt;
    const id = here?.entry.id ?? entry.id;
    const ids = new Set([...(here?.otherIds ?? []), ...otherIds, entry.id]);
    ids.delete(id);
    const kept = isNewerHere ? (ownSecret ?? secret) : (secret ?? ownSecret);
    save({ entry: { ...(isNewerHere ? here.entry : entry), id, hasPassword: kept !== null }, otherIds: [...ids], sealedSecret: null }, kept);
  }

  function save(stored: StoredEntry, secret: string | null): void {
    store.saveEntry({ ...stored, sealedSecret: secret === null ? null : sealText(key, entryRecord(stored.entry.id), secret) });
  }
}

function takeSettingsSecrets({ settingsSecrets }: VaultContent, store: VaultStore, key: Buffer, open: Open): void {
  const here = Object.fromEntries(store.settingsSecrets().map(({ name, sealedSecret }) => [name, open(settingRecord(name), sealedSecret)]));
  const readable = Object.entries(here).filter((entry): entry is [string, string] => entry[1] !== null);
  const merged = { ...settingsSecrets, ...Object.fromEntries(readable) };
  const packageSecrets = [here, settingsSecrets].flatMap((secrets) => [secrets[packageSecretName], ...(secrets[earlierPackageSecretsName]?.split("\n") ?? [])]);
  const earlier = new Set(packageSecrets.filter((secret) => secret && secret !== merged[packageSecretName]));
  if (earlier.size > 0) merged[earlierPackageSecretsName] = [...earlier].join("\n");
  store.saveSettingsSecrets(Object.entries(merged).map(([name, secret]) => ({ name, sealedSecret: sealText(key, settingRecord(name), secret) })));
}
