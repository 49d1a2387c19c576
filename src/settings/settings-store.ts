import { z } from "zod";
import type { Outcome } from "#common/operations/operation-types.ts";
import { upToDate } from "#common/stored/stored-steps.ts";
import { observable, type Observable } from "#platform/state/observable.ts";
import { keyValueStore } from "#platform/storage/key-value-store.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import type { AppSettings } from "./app-settings.ts";
import { defaultSettings } from "./default-settings.ts";
import { readSettings } from "./read-settings.ts";
import { changedSecrets, replaceSecrets, secretsIn, withoutSecrets } from "./secret-fields.ts";
import { SettingsSecrets } from "./settings-secrets.ts";
import { areStepsDone, markStepsAsDone, settingsSteps } from "./settings-steps.ts";
import { applyChange, type StoredFields } from "./stored-fields.ts";

/** How the last change of this window fared; nothing before the first. */
interface SettingsSave {
  /** Its time, once it is stored. */
  autoSavedAt?: number;
  error?: string;
}

const settingsKey = "vyra_bot_settings_v1";
/** The host may be starting anew, or its disk be full for a while. */
const askAgainMs = 5_000;
const nothingStored: StoredFields = {};
const schema = upToDate<StoredFields>(settingsSteps, z.record(z.string(), z.unknown()));

const stored = storedRecord({ key: settingsKey, schema, initial: nothingStored });
/** Where an older version kept them. */
const olderStored = storedRecord({ key: "daravor_settings_v1", schema, initial: nothingStored });
const secrets = new SettingsSecrets();
const shown = observable<AppSettings>(defaultSettings);
const saved = observable<SettingsSave>({});
let isLoaded = false;
let firstFetch: Promise<void> = Promise.resolve();
let nextFetch: ReturnType<typeof setTimeout> | undefined;
let nextSave: ReturnType<typeof setTimeout> | undefined;

export const lastSettingsSave: Observable<SettingsSave> = saved;

/** The settings in force, whichever window changed them. */
export const currentSettings: Observable<AppSettings> = {
  getState: loadSettings,
  subscribe(listener) {
    loadSettings();
    return shown.subscribe(listener);
  },
};

export function loadSettings(): AppSettings {
  if (!isLoaded) {
    isLoaded = true;
    bringUpToDate();
    show();
    stored.subscribe(show);
    shown.subscribe((settings) => sendWindowEvent("daravor-settings-updated", settings));
  }
  return shown.getState();
}

/**
 * Changes what the owner chose, from what holds at this moment: two screens that change different
 * fields both win. The change is in force at once; the answer tells whether it outlasts the studio.
 */
export async function updateSettings(change: (current: AppSettings) => AppSettings): Promise<Outcome> {
  const outcome = await storeChange(change);
  saved.update(outcome.ok ? { autoSavedAt: Date.now() } : { error: outcome.error });
  return outcome;
}

async function storeChange(change: (current: AppSettings) => AppSettings): Promise<Outcome> {
  loadSettings();
  markStepsAsDone();
  const isStored = stored.update((fields) => {
    const before = readSettings(fields, secrets.known);
    const { isAwaitingSecrets, ...after } = withConsequences(before, change(before));
    const known = secretsIn(before);
    // An object read before the vault answered lacks keys that nobody meant to remove.
    const wanted = { ...(isAwaitingSecrets && known), ...secretsIn(after) };
    secrets.change(changedSecrets(known, wanted));
    const next = applyChange(fields === nothingStored ? undefined : fields, before, after) as StoredFields;
    // A key that an older version stored here stays until the vault has it.
    const standing = secretsIn(fields);
    return replaceSecrets(next, (place, secret) => (secret === standing[place] ? secret : ""));
  });
  const vaultOutcome = await saveSecrets();
  if (isStored) return vaultOutcome;
  return { ok: false, error: "The browser could not store the change. It holds until the studio closes." };
}

/** A key that the vault has not taken would end with this window. */
async function saveSecrets(): Promise<Outcome> {
  const outcome = await secrets.save();
  clearTimeout(nextSave);
  const saveAgain = async () => void ((await saveSecrets()).ok && saved.update({ autoSavedAt: Date.now() }));
  nextSave = outcome.ok ? undefined : setTimeout(saveAgain, askAgainMs);
  return outcome;
}

// The browser asks him whether to close the window all the same.
globalThis.addEventListener?.("beforeunload", (event) => {
  if (nextSave !== undefined) event.preventDefault();
});

/** Puts a whole object in place of the settings. Use `updateSettings` where it may have been read a while ago. */
export function saveSettings(settings: AppSettings): Promise<Outcome> {
  return updateSettings(() => settings);
}

/** Fetches the secrets from the vault, and goes on following it. */
export function startSettings(): () => void {
  loadSettings();
  firstFetch = fetchSettingsSecrets();
  void firstFetch.then(moveStoredSecrets);
  return secrets.onVaultChange(fetchSettingsSecrets);
}

/** Ends when the vault has answered, with the secrets or without. */
export function secretsAreFetched(): Promise<void> {
  return firstFetch;
}

/** Why the vault has given no secrets; "" while it is still at it. Asks it once more, for the owner may have mended that. */
export function askVaultAgain(): string {
  const { trouble } = secrets;
  if (trouble) void fetchSettingsSecrets();
  return trouble;
}

/** In every window, after a recovery kit has brought back others. */
export async function takeRestoredSecrets(): Promise<void> {
  secrets.tellOfVaultChange();
  await fetchSettingsSecrets();
}

async function fetchSettingsSecrets(): Promise<void> {
  const { ok } = await secrets.load();
  clearTimeout(nextFetch);
  if (!ok) nextFetch = setTimeout(fetchSettingsSecrets, askAgainMs);
  show();
}

/** Older versions stored keys in the clear. Those that the vault has as well are newer there. */
async function moveStoredSecrets(): Promise<void> {
  const found = secretsIn(stored.getState());
  if (!secrets.hasArrived || Object.keys(found).length === 0) return;
  secrets.change(changedSecrets(secrets.known, { ...found, ...secrets.known }));
  const { ok } = await secrets.save();
  if (ok) stored.update(withoutSecrets);
}

function bringUpToDate(): void {
  takeOverOlderSettings();
  const fields = stored.getState();
  if (fields === nothingStored) {
    if (keyValueStore.read(settingsKey) !== null) console.error("Failed to load settings:", "What is stored can't be read.");
    return;
  }
  if (areStepsDone()) return;
  stored.update((changed) => ({ ...changed }));
  markStepsAsDone();
}

function takeOverOlderSettings(): void {
  const older = olderStored.getState();
  if (older === nothingStored) return;
  const isTakenOver = keyValueStore.read(settingsKey) !== null || stored.update(() => older);
  if (isTakenOver) olderStored.update(withoutSecrets);
}

function show(): void {
  const settings = readSettings(stored.getState(), secrets.known);
  if (!secrets.hasArrived) settings.isAwaitingSecrets = true;
  if (JSON.stringify(settings) !== JSON.stringify(shown.getState())) shown.update(settings);
}

/** Where a change leaves out a choice that hangs on another, it follows. */
function withConsequences(before: AppSettings, after: AppSettings): AppSettings {
  const settled = { ...after };
  const leavesBehind = (choice: keyof AppSettings, dependent: keyof AppSettings) =>
    after[choice] !== before[choice] && after[dependent] === before[dependent];
  if (leavesBehind("activeProvider", "activeModel")) {
    settled.activeModel = after.providers[after.activeProvider].defaultModel;
  }
  if (leavesBehind("cloudTeacherProvider", "cloudTeacherModel")) settled.cloudTeacherModel = "auto";
  if (leavesBehind("allowHeadlessBackgroundBrowser", "browserLaunchMode")) {
    settled.browserLaunchMode = after.allowHeadlessBackgroundBrowser ? "smart_auto" : "always_full";
  }
  if (after.autonomyGear !== before.autonomyGear) {
    settled.browserSafeMode = after.autonomyGear === "guarded";
  } else if (after.browserSafeMode !== before.browserSafeMode) {
    settled.autonomyGear = after.browserSafeMode ? "guarded" : "autonomous_standard";
  }
  return settled;
}
