// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from "vitest";
import type { ShellBridge } from "#platform/shell/shell-bridge.ts";
import { onWindowEvent } from "#platform/windows/window-events.ts";
import type { AppSettings } from "./app-settings.ts";

const key = "vyra_bot_settings_v1";
/**
 * The marks that the migration steps look for. Once all hold "true", the steps hand back stored
 * fields as they are.
 */
const flags = [
  "vyra_v2_essential_voice_and_full_browser_migrated",
  "vyra_v3_gemini_38_and_local_voice_migrated",
  "vyra_v5_lock_aoede_af_heart_voice",
];

/** The vault of a host; it can answer late, and refuse to save. */
class Vault {
  secrets: Record<string, string> = {};
  isBroken = false;
  /**
   * Loading waits for this promise and looks it up at each call, so a test can hold the answer
   * back, let it fail, or put a new promise here for the next attempt.
   */
  opening = Promise.resolve();

  readonly bridge = {
    vaultLoadSettingsSecrets: async () => {
      await this.opening;
      return { ...this.secrets };
    },
    vaultSaveSettingsSecrets: async (changes: Record<string, string>) => {
      // Thrown before anything is changed, so a refused save leaves the vault as it was.
      if (this.isBroken) throw new Error("The key store is locked.");
      const all = Object.entries({ ...this.secrets, ...changes });
      // An empty text is the order to remove a secret: saving { homeAssistantToken: "" } drops
      // that entry and leaves the others.
      this.secrets = Object.fromEntries(all.filter(([, secret]) => secret));
    },
  } as unknown as ShellBridge;
}

/** Each window loads the program for itself; all share the page's store and the vault. */
async function openWindow(vault: Vault | null = null) {
  // The settings store keeps its state in module variables. Without the reset a second import
  // would give the same window again, with its loaded settings and known secrets.
  vi.resetModules();
  const { setShellBridge } = await import("#platform/shell/shell-bridge.ts");
  // This has to be the bridge module loaded after the reset, for the store imported next shares
  // that one.
  setShellBridge(vault?.bridge ?? null);
  return import("./settings-store.ts");
}

const store = (settings: object) => localStorage.setItem(key, JSON.stringify(settings));
const readStore = () => JSON.parse(localStorage.getItem(key) ?? "null") as AppSettings;
const migrated = () => flags.forEach((flag) => localStorage.setItem(flag, "true"));
/**
 * A browser sends storage events only to the other windows of a page. Here all windows live in
 * one, so the tests have to send the event themselves.
 */
const passOn = (changed: string) => dispatchEvent(new StorageEvent("storage", { key: changed }));
/**
 * Makes a change for `updateSettings` that sets one provider's key and copies the levels above it,
 * leaving the given settings untouched.
 */
const withKey = (provider: "claude" | "groq", apiKey: string) => (settings: AppSettings) => ({
  ...settings,
  providers: { ...settings.providers, [provider]: { ...settings.providers[provider], apiKey } },
});

beforeEach(() => {
  localStorage.clear();
  vi.restoreAllMocks();
  // Several tests provoke failures that are logged. The spies keep the output quiet and let a test
  // check what was reported.
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.spyOn(console, "error").mockImplementation(() => {});
});

describe("stored settings", () => {
  // Each row has a name, what is stored, and the part of the loaded settings that must come out;
  // other fields aren't compared.
  it.each<[string, object, Partial<AppSettings>]>([
    ["an outdated model", { activeModel: "gemini-2.5-pro" }, { activeModel: "gemini-3.8-flash" }],
    ["the old name of a model", { activeModel: " argon-4 " }, { activeModel: "gemini-4-argon" }],
    ["another provider's model", { activeProvider: "openai", activeModel: "gpt-4o" }, { activeModel: "gpt-4o" }],
    ["another provider without a model", { activeProvider: "openai" }, { activeModel: "gpt-5.4" }],
    ["a withdrawn model elsewhere", { activeProvider: "openrouter", activeModel: "google/gemini-2.5-pro" }, { activeModel: "google/gemini-3.8-flash" }],
    ["safe mode in a free gear", { browserSafeMode: true, autonomyGear: "autonomous_standard" }, { autonomyGear: "guarded" }],
    ["a guarded gear", { autonomyGear: "guarded" }, { browserSafeMode: true }],
    ["no hidden browser", { browserLaunchMode: "smart_auto" }, { browserLaunchMode: "always_full" }],
    ["a hidden browser", { allowHeadlessBackgroundBrowser: true }, { browserLaunchMode: "smart_auto" }],
    ["one unreadable field of a record", { fieldServiceConfig: { crmProvider: "servicetitan", defaultHourlyRateUsd: "a lot" } }, { fieldServiceConfig: { crmProvider: "servicetitan" } }],
    ["what is no choice", { directorQaMode: "all", voiceRate: null, activeProvider: "new" }, { directorQaMode: "smoke", voiceRate: 1, activeProvider: "gemini" }],
  ])("load with %s", async (_name, stored, expected) => {
    // Without the marks the steps would change the rows first: step 1 sets
    // `allowHeadlessBackgroundBrowser` to false, and the row with a hidden browser could never
    // give "smart_auto".
    migrated();
    store(stored);
    expect((await openWindow()).loadSettings()).toMatchObject(expected);
  });

  it("never hold a key or an address for the managed models", async () => {
    store({ providers: { gemini: { apiKey: "AIza", baseUrl: "https://elsewhere.test", defaultModel: "gemini-3.8-flash" } } });
    expect((await openWindow()).loadSettings().providers.gemini).toMatchObject({ apiKey: "", baseUrl: "" });
    vi.stubEnv("VITE_CLOUD_GATEWAY_URL", "https://gateway.test/");
    // A window opened after the stub gets the address from the environment, and the slash at the
    // end of the variable is not doubled. What is stored still has no say.
    expect((await openWindow()).loadSettings().providers.gemini.baseUrl).toBe("https://gateway.test/v1/ai/chat");
    vi.unstubAllEnvs();
  });

  it("of an old version are migrated once, and never what the owner chose in this one", async () => {
    // The model's name contains "2.5", but the provider is local, so step 2 must leave it. Step 1
    // turns verbosity 5 into 2, and step 3 replaces the voice.
    const old = { activeProvider: "local", activeModel: "qwen2.5-coder:7b", kokoroVoice: "am_onyx", speechVerbosity: 5 };
    store(old);
    const first = await openWindow();
    expect(first.loadSettings()).toMatchObject({ activeModel: old.activeModel, kokoroVoice: "af_heart", speechVerbosity: 2 });
    await first.updateSettings((settings) => ({ ...settings, kokoroVoice: "am_onyx" }));
    // The first window has set the marks, so step 3 doesn't put "af_heart" back over the owner's
    // choice.
    expect((await openWindow()).loadSettings().kokoroVoice).toBe("am_onyx");

    // This clears the marks too. Saving into an empty store must set them again, or the next
    // window would take the new settings for old ones and change voice and verbosity.
    localStorage.clear();
    const fresh = await openWindow();
    await fresh.saveSettings({ ...fresh.loadSettings(), kokoroVoice: "am_onyx", speechVerbosity: 5 });
    expect((await openWindow()).loadSettings()).toMatchObject({ kokoroVoice: "am_onyx", speechVerbosity: 5 });
  });

  it("keep what another version wrote there", async () => {
    migrated();
    // Values this version can't use and names it doesn't know, at the top and among the providers.
    // Reading passes over the unusable ones; a write must not lose them.
    const foreign = { voiceRate: { slow: 1 }, activeProvider: "new", activeModel: "new-1", later: [1], providers: { new: { region: "eu" } } };
    store(foreign);
    await (await openWindow()).updateSettings((settings) => ({ ...withKey("groq", "gsk")(settings), ownerName: "Ada" }));
    // Compared with the raw store, since `loadSettings` would show defaults in place of the
    // unusable values. `speechVerbosity` was not stored before, so the defaults are written along.
    expect(readStore()).toMatchObject({ ...foreign, ownerName: "Ada", speechVerbosity: 2 });
  });

  it("that are no JSON give the defaults and stay as a copy", async () => {
    localStorage.setItem(key, "{broken");
    const { loadSettings, updateSettings } = await openWindow();
    expect(loadSettings().speechVerbosity).toBe(2);
    expect(console.error).toHaveBeenCalledWith("Failed to load settings:", expect.anything());
    await updateSettings((settings) => ({ ...settings, ownerName: "Ada" }));
    // The update overwrites the broken text, so this copy is all that is left of it.
    expect(localStorage.getItem(`unreadable:${key}`)).toBe("{broken");
    expect((await openWindow()).loadSettings().ownerName).toBe("Ada");
  });

  it("are taken over from the older key", async () => {
    localStorage.setItem("daravor_settings_v1", JSON.stringify({ ownerName: "Ada", elevenlabsApiKey: "el-1" }));
    const vault = new Vault();
    const { loadSettings, startSettings } = await openWindow(vault);
    // The key is in force before the vault is asked: a stored secret stands as long as none is
    // known for its place.
    expect(loadSettings()).toMatchObject({ ownerName: "Ada", elevenlabsApiKey: "el-1" });
    startSettings();
    // `startSettings` doesn't wait for the move, hence the polling. The whole store is searched
    // because the record under the older key must lose its secret as well.
    await vi.waitFor(() => expect(JSON.stringify({ ...localStorage })).not.toContain("el-1"));
    expect(vault.secrets).toEqual({ elevenlabsApiKey: "el-1" });
  });
});

describe("a change", () => {
  it("keeps what another window changed, and tells this one and the others", async () => {
    const [one, other] = [await openWindow(), await openWindow()];
    // Both windows load before either changes anything, so each one's view is out of date when the
    // other writes. Changes must start from the store, not from that view.
    one.loadSettings();
    const [heard, event] = [vi.fn(), vi.fn()];
    other.currentSettings.subscribe(heard);
    const end = onWindowEvent("daravor-settings-updated", event);
    await one.updateSettings((settings) => ({ ...settings, ownerName: "Ada" }));
    await other.updateSettings((settings) => ({ ...settings, voiceRate: 1.2 }));
    passOn(key);
    for (const { loadSettings } of [one, other]) expect(loadSettings()).toMatchObject({ ownerName: "Ada", voiceRate: 1.2 });
    expect(heard).toHaveBeenLastCalledWith(other.loadSettings());
    expect(event).toHaveBeenLastCalledWith(expect.objectContaining({ ownerName: "Ada", voiceRate: 1.2 }));
    end();
  });

  it("takes along the choices that hang on it", async () => {
    const { loadSettings, updateSettings } = await openWindow();
    // The provider changes and the model doesn't, so the model follows to Claude's default. The
    // teacher's model is itself the change, so it stays.
    await updateSettings((settings) => ({ ...settings, activeProvider: "claude", autonomyGear: "guarded", cloudTeacherModel: "gpt-5.4" }));
    expect(loadSettings()).toMatchObject({ activeModel: "claude-sonnet-4-6", browserSafeMode: true, cloudTeacherModel: "gpt-5.4" });
    // Safe mode has to go off together with the gear, since reading treats either one as guarded
    // and would undo the change.
    await updateSettings((settings) => ({ ...settings, autonomyGear: "autonomous_standard", cloudTeacherProvider: "groq" }));
    expect(loadSettings()).toMatchObject({ autonomyGear: "autonomous_standard", browserSafeMode: false, cloudTeacherModel: "auto" });
    await updateSettings((settings) => ({ ...settings, allowHeadlessBackgroundBrowser: true }));
    expect(loadSettings().browserLaunchMode).toBe("smart_auto");
  });
});

describe("secrets", () => {
  it("go to the vault and never to the page's store, and other windows follow", async () => {
    const vault = new Vault();
    const [one, other] = [await openWindow(vault), await openWindow(vault)];
    one.startSettings();
    other.startSettings();
    // One secret lies inside a provider and one at the top, which gives a place with dots and one
    // without.
    const change = (settings: AppSettings) => ({ ...withKey("claude", "sk-1")(settings), homeAssistantToken: "ha-1" });
    expect(await one.updateSettings(change)).toEqual({ ok: true });
    expect(vault.secrets).toEqual({ "providers.claude.apiKey": "sk-1", homeAssistantToken: "ha-1" });
    expect(JSON.stringify({ ...localStorage })).not.toMatch(/sk-1|ha-1/);
    // Stands for the notice that a window writes after a successful save. The other window then
    // loads from the vault anew, which takes a moment.
    passOn("daravor_settings_secrets_changed_v1");
    await vi.waitFor(() => expect(other.loadSettings().providers.claude.apiKey).toBe("sk-1"));
    await other.updateSettings(withKey("claude", ""));
    expect(vault.secrets).toEqual({ homeAssistantToken: "ha-1" });
  });

  it("outlast an empty key that was saved before they arrived", async () => {
    const vault = new Vault();
    vault.secrets = { "providers.claude.apiKey": "sk-1", "providers.groq.apiKey": "gsk-1" };
    let open = () => {};
    vault.opening = new Promise((resolve) => (open = resolve));
    const { loadSettings, saveSettings, startSettings } = await openWindow(vault);
    startSettings();
    // These settings have empty keys and are marked as awaiting secrets, which tells a later save
    // that the gaps are not removals.
    const early = loadSettings();
    // The save queues behind the load that is still open. When "gsk-1" arrives, the unsaved
    // "gsk-2" is laid over it, and then only that change goes to the vault.
    const saved = saveSettings(withKey("groq", "gsk-2")(early));
    open();
    await saved;
    await vi.waitFor(() => expect(loadSettings().providers.claude.apiKey).toBe("sk-1"));
    // The early object is used again after the keys have come. Its mark keeps both known keys,
    // where its empty fields would otherwise remove them.
    await saveSettings({ ...early, hasCompletedOnboarding: true });
    expect(loadSettings().providers.groq.apiKey).toBe("gsk-2");
    expect(vault.secrets).toEqual({ "providers.claude.apiKey": "sk-1", "providers.groq.apiKey": "gsk-2" });
  });

  it("in an old version's settings stay there until the vault has them", async () => {
    store({ providers: { claude: { apiKey: "sk-1" } }, elevenlabsApiKey: "el-1" });
    const vault = new Vault();
    // Saved from another browser, and newer.
    vault.secrets = { elevenlabsApiKey: "el-2" };
    // Only saving fails; loading still works, so the newer "el-2" can reach the window.
    vault.isBroken = true;
    const locked = await openWindow(vault);
    locked.startSettings();
    await locked.updateSettings((settings) => ({ ...settings, ownerName: "Ada" }));
    expect(await locked.updateSettings(withKey("groq", "gsk-1"))).toMatchObject({ ok: false });
    expect(locked.loadSettings().providers.claude.apiKey).toBe("sk-1");
    // The old key stays in the store because it equals what already stood there. The new Groq key
    // is written as "", for a new secret never goes into the store.
    expect(readStore()).toMatchObject({ providers: { claude: { apiKey: "sk-1" }, groq: { apiKey: "" } }, ownerName: "Ada" });

    vault.isBroken = false;
    // "gsk-1" lived only in the memory of the window before, so it is not among the secrets
    // expected below.
    const next = await openWindow(vault);
    next.startSettings();
    // The store is cleared only after the vault has accepted the keys, so once this holds the
    // vault can be checked without waiting.
    await vi.waitFor(() => expect(localStorage.getItem(key)).not.toMatch(/sk-1|el-1/));
    // Known secrets take precedence over stored ones, so "el-1" is dropped and just the Claude key
    // is moved.
    expect(vault.secrets).toEqual({ "providers.claude.apiKey": "sk-1", elevenlabsApiKey: "el-2" });
    expect(next.loadSettings()).toMatchObject({ providers: { claude: { apiKey: "sk-1" } }, elevenlabsApiKey: "el-2" });
  });

  it("reach the vault by themselves once it takes and gives keys again", async () => {
    const vault = new Vault();
    vault.secrets = { elevenlabsApiKey: "el-1" };
    vault.isBroken = true;
    vault.opening = Promise.reject(new Error("The host is gone."));
    // Asked for only once the window is there.
    vault.opening.catch(() => {});
    const { lastSettingsSave, loadSettings, startSettings, updateSettings } = await openWindow(vault);
    // Must come before `startSettings`, so that the timers for the new attempts run on the fake
    // clock. That clock also moves with real time, which keeps anything that waits from hanging.
    vi.useFakeTimers({ shouldAdvanceTime: true });
    startSettings();
    await updateSettings(withKey("claude", "sk-1"));
    expect(lastSettingsSave.getState().error).toContain("goes on trying");
    vault.isBroken = false;
    vault.opening = Promise.resolve();
    // The store tries again after 5,000 ms, separately for loading and saving; 6,000 covers one
    // round of both.
    await vi.advanceTimersByTimeAsync(6_000);
    vi.useRealTimers();
    expect(vault.secrets).toEqual({ "providers.claude.apiKey": "sk-1", elevenlabsApiKey: "el-1" });
    expect(loadSettings().elevenlabsApiKey).toBe("el-1");
    // The successful attempt must clear the earlier error, not just add a time beside it.
    expect(lastSettingsSave.getState()).toEqual({ autoSavedAt: expect.any(Number) });
  });

  it("live in memory where there is no host", async () => {
    const { loadSettings, startSettings, updateSettings } = await openWindow();
    startSettings();
    // Without a host there is nothing to save to, and that counts as success, so no new attempt is
    // scheduled.
    expect(await updateSettings(withKey("claude", "sk-1"))).toEqual({ ok: true });
    expect(loadSettings().providers.claude.apiKey).toBe("sk-1");
    expect(JSON.stringify({ ...localStorage })).not.toContain("sk-1");
  });
});
