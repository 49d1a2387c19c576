// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { chatStore } from "#conversation/session/chat-store.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { createSelfUpdate } from "./self-update.ts";

const selfUpdate = createSelfUpdate({ update: () => {} });

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(BrandConfig, "downloadSiteUrl", "get").mockReturnValue("https://maker.test");
});
afterEach(() => {
  delete window.VyraAndroidBridge;
  vi.useRealTimers();
  vi.restoreAllMocks();
});

// Only an address with "/android" in it or ".apk" at its end is considered, and parseWebAddress
// then has to accept it. The script passes the first test, because "//android" contains
// "/android", and the second refuses it. The Windows address already fails the first. Each refusal
// leads to the maker's own package.
it.each([
  ["https://maker.test/new.apk", "https://maker.test/new.apk"],
  ["javascript:alert(1)//android", "https://maker.test/download/android"],
  ["file:///data/evil.apk", "https://maker.test/download/android"],
  ["https://maker.test/download/windows", "https://maker.test/download/android"],
])("gives the phone for %s the package %s", async (given, opened) => {
  const openExternalDownload = vi.fn();
  window.VyraAndroidBridge = { openExternalDownload };
  // isPhoneApp asks for this origin as well as the bridge; elsewhere the call would end in a
  // reload and the bridge would stay unused.
  expect(location.origin).toContain("localhost");
  expect((await selfUpdate.selfUpdateThisDevice(given, "Tower")).message).toBe("Downloading latest Vyra Bot Android APK update from Tower...");
  expect(openExternalDownload).toHaveBeenCalledExactlyOnceWith(opened);
});

it("loads the package itself where the phone fails", async () => {
  const load = vi.spyOn(location, "assign").mockImplementation(() => {});
  window.VyraAndroidBridge = { openExternalDownload: () => { throw new Error("No browser"); } };
  expect(await selfUpdate.selfUpdateThisDevice()).toMatchObject({ ok: true });
  expect(load).toHaveBeenCalledExactlyOnceWith("https://maker.test/download/android");
});

it("loads the page anew only once no turn runs", async () => {
  const load = vi.spyOn(location, "assign").mockImplementation(() => {});
  chatStore.setBusy("s1");
  await selfUpdate.selfUpdateThisDevice("javascript:alert(1)");
  // Well past the two seconds before whenIdle is asked, so from here on only the busy chat holds
  // the reload back.
  vi.advanceTimersByTime(60_000);
  expect(load).not.toHaveBeenCalled();
  chatStore.setBusy(null);
  // The next turn starts at once, so the reload has to come within setBusy(null) itself, and must
  // not come again later.
  chatStore.setBusy("s2");
  expect(load).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(/^\/\?updated=\d+$/));
});
