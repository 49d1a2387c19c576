/*
 * Keeps saved logins and keys in a database with their secrets sealed, and gives them out for
 * reading, for env files and for typing into pages. The operations share one store, one key and
 * one collection of known secrets, all held by openVault's closure. A secret is opened or sealed
 * only after getKey has delivered the key, and its first success also teaches knownSecrets what
 * the store holds. Uses and changes of entries are told as audit events that carry names and
 * places, not the secret.
 */
import { createId } from "#common/ids.ts";
import { siteNamed } from "#common/net/address.ts";
import { mayGetSecret } from "#common/net/public-site.ts";
import type { AuditEvent } from "#common/operations/recovery-operations.ts";
import type { BlindFill, VaultEntry, VaultOperations } from "#common/operations/vault-operations.ts";
import { companyIdentityOf, resolveCompanyWorkspaceIdentity } from "#common/projects/company-identity.ts";
import { findEntryToChange, findRequestedEntry, nameOfEntry, requestedEntries } from "#common/vault/entry-choice.ts";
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
import { entryRecord, sealText, settingRecord, unsealText } from "./sealed-text.ts";
import { readContent, takeContent } from "./vault-content.ts";
import { systemKeyStore, type SystemKeyStore } from "./system-key-store.ts";
import { vaultKey } from "./vault-key.ts";
import { VaultStore } from "./vault-store.ts";

/** A service may be asked many times in a minute, and its key is read for each. */
const sameNewsMs = 3_600_000;

interface VaultSurroundings {
  keyStore?: SystemKeyStore;
  /** Learns all that the vault opens. */
  knownSecrets?: KnownSecrets;
  /** Hears what was changed, and where a secret went. */
  note?: (event: AuditEvent) => void;
  /** The pages that stored values can be typed into; without them there is no blind filling. */
  pages?: {
    find(webContentsId: number): PageHands | undefined;
    /** The tab of the owner's own Chrome that a window of the studio has in front. */
    findInRealChrome(windowId: string): PageHands | undefined;
  };
}

/**
 * The window's id serves only to find the tab in the owner's Chrome. vaultBlindFillField is
 * optional here because it exists only where pages were given.
 */
type VaultFamily = (window?: { id: string }) => Omit<VaultOperations, "vaultBlindFillField"> & Partial<VaultOperations>;

export interface Vault {
  family: VaultFamily;
  /**
   * Rejects when the key can't be had. In a vault that has no key yet, the first call makes one.
   */
  getKey(): Promise<Buffer>;
  /** All of it, for a recovery kit. */
  readContent(): Promise<VaultContent>;
  /** Adds what a kit holds, sealed with this computer's own key. */
  takeContent(content: VaultContent): Promise<void>;
}

/**
 * With sealed secrets in the store, the key is asked for at once. Learning swallows a failure, so
 * a locked key store doesn't stop the vault from opening, and a later operation asks again.
 */
export function openVault(
  data: Pick<DataFolder, "path" | "database">,
  { keyStore = systemKeyStore, knownSecrets = new KnownSecrets(), note = () => {}, pages }: VaultSurroundings = {},
): Vault {
  const store = new VaultStore(data.database);
  const projects = new ProjectRegistry(data.database, data.path);
  // The question about sealed secrets is passed as a function because its answer changes: a
  // missing key file is an error once something is sealed, but before that simply leads to a new
  // key.
  const ownKey = vaultKey({ folder: data.path, keyStore, hasSealedSecrets: () => store.hasSealedSecrets() });
  // True once getKey has gone through the store. takeContent sets it back, so that the store is
  // gone through again.
  let hasLearned = false;
  /** By entry and place. */
  const lastTold = new Map<string, number>();
  // Pages may show what is saved before anybody asks the vault for it.
  if (store.hasSealedSecrets()) knownSecrets.learning = getKey().then(() => {}, () => {});

  const operations: Omit<VaultOperations, "vaultBlindFillField"> = {
    async vaultSave({ password, ...change }) {
      // Without a password no key is needed: the old sealed secret stays as it is, and a name can
      // be changed while the key store is locked.
      const key = password ? await getKey() : null;
      if (password) knownSecrets.add(password);
      // Nothing waits from here on, so two saves never work on the same old state.
      const old = findEntryToChange(store.entries(), change);
      // The old id wins, since the secret is sealed for the record of that id and wouldn't open
      // under another. If entry "a" is found for a change with id "b", it stays "a", and "b" joins
      // its other ids.
      const id = old?.entry.id ?? (change.id || createId("vault"));
      const sealedSecret = key && password ? sealText(key, entryRecord(id), password) : (old?.sealedSecret ?? null);
      const entry = { ...changedEntry(old?.entry, change, key !== null), id, hasPassword: sealedSecret !== null };
      const otherIds = new Set(old?.otherIds);
      if (change.id && change.id !== id) otherIds.add(change.id);
      store.inOneStep(() => {
        store.saveEntry({ entry, otherIds: [...otherIds], sealedSecret });
        tell("vault_change", old ? "change_saved_secret" : "save_secret", entry);
      });
      return store.entries().map(({ entry }) => entry);
    },

    async vaultDelete({ id }) {
      // Looked up before the deletion, because the event needs the entry's names. An unknown id is
      // told to nobody.
      const found = store.entries().find(({ entry }) => entry.id === id);
      store.inOneStep(() => {
        store.deleteEntry(id);
        if (found) tell("vault_change", "delete_saved_secret", found.entry);
      });
      return store.entries().map(({ entry }) => entry);
    },

    vaultList: async () => store.entries().map(({ entry }) => entry),

    vaultCheckKey: () => outcomeOf(async () => {
      // With nothing sealed the check succeeds without asking, as getKey would otherwise make a
      // first key just for the check.
      if (store.hasSealedSecrets()) await getKey();
      return {};
    }),

    async vaultGetCredentials(request) {
      const found = findRequestedEntry(store.entries(), request);
      if (!found) return null;
      const { entry, sealedSecret } = found;
      const { liveWebviewUrl } = request;
      // Decided before the secret is opened: for a page of another site the entry goes back
      // without its password, and the key store isn't even asked.
      const isElsewhere = liveWebviewUrl !== undefined && !mayGetSecret(liveWebviewUrl, entry.url);
      if (isElsewhere) return { ...entry, originBlocked: true };
      if (request.blindOnly || sealedSecret === null) return entry;
      const password = await openSecret(found);
      const place = liveWebviewUrl ? `for ${siteNamed(liveWebviewUrl)}` : "";
      // One event an hour for each entry and place. Read at 10:00, 10:30 and 11:01, a key is told
      // at 10:00 and 11:01, because the silent read at 10:30 doesn't move the time.
      const isNews = Date.now() - (lastTold.get(entry.id + place) ?? 0) > sameNewsMs;
      if (isNews) tell("vault_use", "read_saved_secret", entry, place);
      if (isNews) lastTold.set(entry.id + place, Date.now());
      return { ...entry, password };
    },

    vaultInjectSecretToEnv: ({ projectPath, vaultQuery, envKey }) => outcomeOf(async () => {
      const folder = projects.folderOf(projectPath);
      // May find nothing. Then no company narrows the choice, and the event names the folder
      // instead of the project.
      const project = projects.hub().projects.find(({ path }) => realPathOf(path) === folder);
      const meant = requestedEntries(store.entries(), {
        query: vaultQuery,
        activeCompanyEntityId: project && companyIdentityOf(project as Parameters<typeof companyIdentityOf>[0]).companyEntityId,
        activeProjectName: String(project?.["name"] ?? ""),
        excludeEntryTypes: ["login"],
      });
      const [found] = meant;
      // Several entries of one name count as one key, and the first is taken. Two different names
      // stop here, before anything is opened or written.
      const names = new Set(meant.map(({ entry }) => nameOfEntry(entry)));
      if (names.size > 1) throw new Error(`"${vaultQuery}" can be several keys. Name one: ${[...names].join(", ")}.`);
      const secret = found && (await openSecret(found));
      // Reached both when no entry fits and when the entry has no secret, since openSecret then
      // gives "".
      if (!secret) throw new Error(`The vault holds no key "${vaultQuery}" for this project.`);
      const envFile = await writeEnvVariable(folder, envKey, secret);
      tell("vault_use", "write_saved_secret", found.entry, `as ${envKey} into ${envFile} of ${String(project?.["name"] ?? folder)}`);
      return { envFile };
    }),

    async vaultLoadSettingsSecrets() {
      const sealed = store.settingsSecrets();
      if (sealed.length === 0) return {};
      const key = await getKey();
      // A secret that doesn't open is left out, so that one damaged setting doesn't hold back the
      // others.
      const secrets = sealed.map(({ name, sealedSecret }) => [name, unsealText(key, settingRecord(name), sealedSecret)]);
      return Object.fromEntries(secrets.filter(([, secret]) => secret !== null)) as Record<string, string>;
    },

    async vaultSaveSettingsSecrets(secrets) {
      // If all the values are empty there is nothing to seal, and the key store isn't asked. The
      // wait comes before the step, which runs without a pause.
      const key = Object.values(secrets).some(Boolean) ? await getKey() : null;
      for (const secret of Object.values(secrets)) knownSecrets.add(secret);
      store.inOneStep(() => store.saveSettingsSecrets(Object.entries(secrets).map(([name, secret]) => ({
        name,
        sealedSecret: key && secret ? sealText(key, settingRecord(name), secret) : null,
      }))));
    },
  };
  const family: VaultFamily = (window) => (pages ? { ...operations, vaultBlindFillField: (request) => fillField(pages, request, window?.id) } : operations);
  return {
    family, getKey,
    readContent: async () => readContent(store, await getKey()),
    async takeContent(content) {
      await takeContent(content, store, ownKey);
      // Pages may show the new ones at once.
      hasLearned = false;
      // Called for its side effect: with the flag down, it reads the store again and adds the
      // secrets that the kit brought.
      await getKey();
    },
  };

  async function fillField(pages: NonNullable<VaultSurroundings["pages"]>, request: BlindFill, windowId = ""): ReturnType<VaultOperations["vaultBlindFillField"]> {
    const { vaultRecordId: id, webContentsId = 0, targetChrome, fieldKind } = request;
    const hands = targetChrome ? pages.findInRealChrome(windowId) : pages.find(webContentsId);
    if (!hands) return { ok: false, verified: false, error: "This page is no longer open." };
    // An id from another computer counts too, as entries keep those under otherIds.
    const found = store.entries().find(({ entry, otherIds }) => entry.id === id || otherIds.includes(id));
    // Taken before the key is waited for, so that a stop during the wait is seen below.
    const cancelled = hands.inputSignal();
    const text = found && (fieldKind === "username" ? found.entry.username : await openSecret(found)).trim();
    if (!text) return { ok: false, verified: false, error: `The vault holds no ${fieldKind} under this id.` };
    // The key store may have waited for the owner, and the step may be over since.
    if (cancelled.aborted) return { ok: false, verified: false, error: "The typing was stopped." };
    // Noted before the typing starts, because the page can show the text from the first letter on.
    if (fieldKind !== "username") knownSecrets.noteTyped(text);
    const filled = await fillBlindly(hands, found.entry, text, request, (server) => keepServer(found.entry.id, server));
    // A failed filling is told as well, with the outcome "failed".
    if (fieldKind === "password") tell("vault_use", "type_saved_secret", found.entry, `on ${siteNamed(request.approvedUrl || found.entry.url)}`, filled.ok);
    return filled;
  }

  function tell(category: string, action: string, { siteName, companyName, projectName }: VaultEntry, summary = "", isDone = true): void {
    // A blank company name counts as none, and the project's name takes its place.
    const { companyEntityId } = resolveCompanyWorkspaceIdentity({ companyName: companyName?.trim() || projectName });
    note({ companyEntityId, category, action, target: siteName, outcome: isDone ? "done" : "failed", actor: "studio", ...(summary && { summary }) });
  }

  function keepServer(id: string, server: string): void {
    // Read afresh, since the entry may have been changed or deleted while the page was being
    // filled. A deleted one isn't brought back.
    const stored = store.entries().find(({ entry }) => entry.id === id);
    if (stored) store.saveEntry({ ...stored, entry: { ...stored.entry, sentTo: [...(stored.entry.sentTo ?? []), server] } });
  }

  async function getKey(): Promise<Buffer> {
    const key = await ownKey.get();
    if (hasLearned) return key;
    // Set only after the key has arrived, so a failed attempt leaves the learning to the next
    // call. No wait follows, so two calls at once don't both go through the store.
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
    // No sealed secret gives "", while null means that one is there but doesn't open with this key
    // and id. Only the second is an error.
    const secret = sealedSecret === null ? "" : unsealText(await getKey(), entryRecord(entry.id), sealedSecret);
    if (secret === null) throw new Error(`The saved secret of "${entry.siteName}" can't be read. Save it again.`);
    return secret;
  }
}
