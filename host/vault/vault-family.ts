import { createId } from "#common/ids.ts";
import { mayGetSecret } from "#common/net/public-site.ts";
import type { BlindFill, VaultOperations } from "#common/operations/vault-operations.ts";
import { findEntryToChange, findRequestedEntry } from "#common/vault/entry-choice.ts";
import { changedEntry, type StoredEntry } from "#common/vault/stored-entry.ts";
import { outcomeOf } from "../operations/outcome-of.ts";
import type { DataFolder } from "../data/data-folder.ts";
import type { PageHands } from "../page-driver/page-hands.ts";
import { realPathOf } from "../projects/path-in-folder.ts";
import { ProjectRegistry } from "../projects/project-registry.ts";
import { fillBlindly } from "./blind-fill.ts";
import { writeEnvVariable } from "./env-file.ts";
import { KnownSecrets } from "./known-secrets.ts";
import type { VaultContent } from "./recovery-kit.ts";
import { sealText, unsealText } from "./sealed-text.ts";
import { systemKeyStore, type SystemKeyStore } from "./system-key-store.ts";
import { vaultKey } from "./vault-key.ts";
import { VaultStore } from "./vault-store.ts";

interface VaultSurroundings {
  keyStore?: SystemKeyStore;
  /** Learns all that the vault opens. */
  knownSecrets?: KnownSecrets;
  /** The pages that stored values can be typed into; without them there is no blind filling. */
  pages?: {
    find(webContentsId: number): PageHands | undefined;
    /** The active tab of the owner's own Chrome. */
    findInRealChrome(): PageHands | undefined;
  };
}

type VaultFamily = () => Omit<VaultOperations, "vaultBlindFillField"> & Partial<VaultOperations>;

export interface Vault {
  family: VaultFamily;
  getKey(): Promise<Buffer>;
  /** All of it, for a recovery kit. */
  readContent(): Promise<VaultContent>;
  /** Adds what a kit holds, sealed with this computer's own key. Answers how many secrets there were. */
  takeContent(content: VaultContent): Promise<number>;
}

export function vaultFamily(...given: Parameters<typeof openVault>): VaultFamily {
  return openVault(...given).family;
}

export function openVault(
  data: Pick<DataFolder, "path" | "database">,
  { keyStore = systemKeyStore, knownSecrets = new KnownSecrets(), pages }: VaultSurroundings = {},
): Vault {
  const store = new VaultStore(data.database);
  const projects = new ProjectRegistry(data.database, data.path);
  const ownKey = vaultKey({ folder: data.path, keyStore, hasSealedSecrets: () => store.hasSealedSecrets() });
  let hasLearned = false;
  // Pages may show what is saved before anybody asks the vault for it.
  if (store.hasSealedSecrets()) knownSecrets.learning = getKey().then(() => {}, () => {});

  const operations: Omit<VaultOperations, "vaultBlindFillField"> = {
    async vaultSave({ password, ...change }) {
      const key = password ? await getKey() : null;
      if (password) knownSecrets.add(password);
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

    async vaultDelete({ id }) {
      store.deleteEntry(id);
      return store.entries().map(({ entry }) => entry);
    },

    vaultList: async () => store.entries().map(({ entry }) => entry),

    async vaultGetCredentials(request) {
      const found = findRequestedEntry(store.entries(), request);
      if (!found) return null;
      const { entry, sealedSecret } = found;
      const { liveWebviewUrl } = request;
      const isElsewhere = liveWebviewUrl !== undefined && !mayGetSecret(liveWebviewUrl, entry.url);
      if (isElsewhere) return { ...entry, originBlocked: true };
      if (request.blindOnly || sealedSecret === null) return entry;
      return { ...entry, password: await openSecret(found) };
    },

    vaultInjectSecretToEnv: ({ projectPath, vaultQuery, envKey }) => outcomeOf(async () => {
      const folder = projects.folderOf(projectPath);
      const project = projects.hub().projects.find(({ path }) => realPathOf(path) === folder);
      const found = findRequestedEntry(store.entries(), {
        query: vaultQuery,
        activeCompanyName: String(project?.["companyName"] || project?.name),
        excludeEntryTypes: ["login"],
      });
      const secret = found && (await openSecret(found));
      if (!secret) throw new Error(`The vault holds no key "${vaultQuery}" for this project.`);
      return { envFile: await writeEnvVariable(folder, envKey, secret) };
    }),

    async vaultLoadSettingsSecrets() {
      const sealed = store.settingsSecrets();
      if (sealed.length === 0) return {};
      const key = await getKey();
      const secrets = sealed.map(({ name, sealedSecret }) => [name, unsealText(key, settingRecord(name), sealedSecret)]);
      return Object.fromEntries(secrets.filter(([, secret]) => secret !== null)) as Record<string, string>;
    },

    async vaultSaveSettingsSecrets(secrets) {
      const key = Object.values(secrets).some(Boolean) ? await getKey() : null;
      for (const secret of Object.values(secrets)) knownSecrets.add(secret);
      store.saveSettingsSecrets(Object.entries(secrets).map(([name, secret]) => ({
        name,
        sealedSecret: key && secret ? sealText(key, settingRecord(name), secret) : null,
      })));
    },
  };
  const family: VaultFamily = () => (pages ? { ...operations, vaultBlindFillField: (request) => fillField(pages, request) } : operations);
  return { family, getKey, readContent, takeContent };

  async function fillField(pages: NonNullable<VaultSurroundings["pages"]>, request: BlindFill): ReturnType<VaultOperations["vaultBlindFillField"]> {
    const { vaultRecordId: id, webContentsId = 0, targetChrome, fieldKind } = request;
    const hands = targetChrome ? pages.findInRealChrome() : pages.find(webContentsId);
    if (!hands) return { ok: false, verified: false, error: "This page is no longer open." };
    const found = store.entries().find(({ entry, otherIds }) => entry.id === id || otherIds.includes(id));
    const cancelled = hands.inputSignal();
    const text = found && (fieldKind === "username" ? found.entry.username : await openSecret(found)).trim();
    if (!text) return { ok: false, verified: false, error: `The vault holds no ${fieldKind} under this id.` };
    // The key store may have waited for the owner, and the step may be over since.
    if (cancelled.aborted) return { ok: false, verified: false, error: "The typing was stopped." };
    return fillBlindly(hands, found.entry, text, request, (server) => keepServer(found.entry.id, server));
  }

  async function readContent(): Promise<VaultContent> {
    const key = await getKey();
    return {
      key: key.toString("base64"),
      entries: store.entries().map(({ entry, otherIds, sealedSecret }) => ({ entry, otherIds, secret: sealedSecret && unsealText(key, entryRecord(entry.id), sealedSecret) })),
      settingsSecrets: Object.fromEntries(store.settingsSecrets().flatMap(({ name, sealedSecret }) => {
        const secret = unsealText(key, settingRecord(name), sealedSecret);
        return secret === null ? [] : [[name, secret]];
      })),
    };
  }

  async function takeContent(content: VaultContent): Promise<number> {
    // A lost key keeps nobody from beginning anew with what the kit holds.
    const key = await getKey().catch(() => ownKey.renew());
    const kitKey = Buffer.from(content.key, "base64");
    /** What came after the kit was made, the kit's key may still open. */
    const sealAnew = (record: string, sealed: string | null) => {
      const secret = sealed !== null && unsealText(key, record, sealed) === null ? unsealText(kitKey, record, sealed) : null;
      return secret === null ? sealed : sealText(key, record, secret);
    };
    for (const stored of store.entries()) store.saveEntry({ ...stored, sealedSecret: sealAnew(entryRecord(stored.entry.id), stored.sealedSecret) });
    const standing = store.settingsSecrets().map(({ name, sealedSecret }) => ({ name, sealedSecret: sealAnew(settingRecord(name), sealedSecret) }));
    const known = new Map(store.entries().map((stored) => [stored.entry.id, stored.entry.updatedAt]));
    for (const { entry, otherIds, secret } of content.entries) {
      // What was changed here since is newer than the kit.
      if ((known.get(entry.id) ?? 0) > entry.updatedAt) continue;
      if (secret) knownSecrets.add(secret);
      store.saveEntry({ entry, otherIds, sealedSecret: secret === null ? null : sealText(key, entryRecord(entry.id), secret) });
    }
    const missing = Object.entries(content.settingsSecrets).filter(([name]) => !standing.some((secret) => secret.name === name));
    store.saveSettingsSecrets([...standing, ...missing.map(([name, secret]) => ({ name, sealedSecret: sealText(key, settingRecord(name), secret) }))]);
    return content.entries.filter(({ secret }) => secret !== null).length;
  }

  function keepServer(id: string, server: string): void {
    const stored = store.entries().find(({ entry }) => entry.id === id);
    if (stored) store.saveEntry({ ...stored, entry: { ...stored.entry, sentTo: [...(stored.entry.sentTo ?? []), server] } });
  }

  async function getKey(): Promise<Buffer> {
    const key = await ownKey.get();
    if (hasLearned) return key;
    hasLearned = true;
    const sealed = [
      ...store.entries().map(({ entry, sealedSecret }) => ({ record: entryRecord(entry.id), sealedSecret })),
      ...store.settingsSecrets().map(({ name, sealedSecret }) => ({ record: settingRecord(name), sealedSecret })),
    ];
    for (const { record, sealedSecret } of sealed) knownSecrets.add((sealedSecret && unsealText(key, record, sealedSecret)) ?? "");
    return key;
  }

  /** "" for an entry without one. */
  async function openSecret({ entry, sealedSecret }: StoredEntry): Promise<string> {
    const secret = sealedSecret === null ? "" : unsealText(await getKey(), entryRecord(entry.id), sealedSecret);
    if (secret === null) throw new Error(`The saved secret of "${entry.siteName}" can't be read. Save it again.`);
    return secret;
  }
}

const entryRecord = (id: string) => `entry ${id}`;
const settingRecord = (name: string) => `setting ${name}`;
