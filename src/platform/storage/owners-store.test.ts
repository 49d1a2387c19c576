// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { openDatabase } from "../../../host/data/database.ts";
import { pageStoreFamily } from "../../../host/data/page-store.ts";
import type { OperationFamily } from "../../../host/operations/operation-family.ts";
import { ownersStoreFamily } from "../../../host/windows/owners-store.ts";
import { OwnersWindows } from "../../../host/windows/owners-windows.ts";
import type { ShellBridge } from "../shell/shell-bridge.ts";

const key = "daravor_mission_v1";
let family: OperationFamily;
const ends: (() => void)[] = [];

beforeEach(() => {
  const { database } = openDatabase(":memory:");
  const windows = new OwnersWindows();
  // All browsers of a test meet in this one database and this one set of windows.
  family = (window) => ({ ...windows.family(window), ...pageStoreFamily(database, windows)(), ...ownersStoreFamily(database, windows)(window) });
});
// splice empties the list as it hands out the ends, so the next test doesn't run them again.
afterEach(() => ends.splice(0).forEach((end) => end()));

/** Each has a store and modules of its own, and hears the others through the host alone. */
async function openBrowser(stored: Record<string, string> = {}) {
  const store = new Map(Object.entries(stored));
  // keysBelow lists a store with Object.keys, which asks ownKeys for the names and then leaves out
  // those whose descriptor isn't enumerable. So the proxy answers both from the map.
  const storage = new Proxy({
    getItem: (name: string) => store.get(name) ?? null, setItem: (name: string, text: string) => void store.set(name, text), removeItem: (name: string) => void store.delete(name),
  }, { ownKeys: () => [...store.keys()], getOwnPropertyDescriptor: () => ({ enumerable: true, configurable: true }) });
  vi.stubGlobal("localStorage", storage);
  // Passes nothing on, since the browsers of a test run in one process and could otherwise hear
  // each other without the host.
  vi.stubGlobal("BroadcastChannel", class { close() {} postMessage() {} });
  vi.resetModules();
  const listeners = new Map<string, ((detail: unknown) => void)[]>();
  const sendEvent = (name: string, detail: unknown) => (listeners.get(name) ?? []).forEach((listener) => inBrowser(() => listener(detail)));
  const listen = (name: string) => (listener: (detail: unknown) => void) => (listeners.set(name, [...(listeners.get(name) ?? []), listener]), () => {});
  const events = Object.fromEntries(["onBroadcastElsewhere", "onWindowUnknown", "onChatsAtWorkElsewhere", "onMainWindowChosen"].map((name) => [name, listen(name)]));
  // pageStorage looks up the global localStorage with every call, so the stub in place decides
  // whose store is meant. An event from the host can arrive while another browser's is in place;
  // this swaps it for the listener's synchronous work and puts it back.
  const inBrowser = (act: () => void) => {
    const before = localStorage;
    vi.stubGlobal("localStorage", storage);
    act();
    vi.stubGlobal("localStorage", before);
  };
  const host = family({ id: "", sendEvent: sendEvent as never, sendPicture: () => true, onClosed: () => () => {} });
  (await import("../shell/shell-bridge.ts")).setShellBridge({ ...host, ...events } as Partial<ShellBridge> as ShellBridge);
  await (await import("./copy-with-host.ts")).copyStoreWithHost();
  ends.push((await import("../windows/other-browsers.ts")).startOtherBrowsers());
  const { storedRecord } = await import("./stored-record.ts");
  const { z } = await import("zod");
  const record = storedRecord<Record<string, string>>({ key, schema: z.record(z.string(), z.string()), initial: {} });
  await settle();
  return {
    read: () => record.getState(),
    change: async (change: Record<string, string>) => {
      // Stays in place until the change has settled, for copyChanges reads the texts only in a
      // later microtask.
      vi.stubGlobal("localStorage", storage);
      record.update((current) => ({ ...current, ...change }));
      await settle();
    },
    // A snapshot: later changes of this browser don't show in it.
    kept: () => Object.fromEntries(store),
  };
}
const settle = () => new Promise((resolve) => setTimeout(resolve, 20));

it("two browsers have the same, whoever changes it, also what one has missed", async () => {
  const one = await openBrowser({ [key]: JSON.stringify({ tea: "old", cups: "old" }) });
  const other = await openBrowser({ [key]: JSON.stringify({ tea: "older" }) });
  // Neither text says when its parts were changed. The first browser was there before, and its tea
  // stands.
  expect(other.read()).toEqual({ tea: "old", cups: "old" });
  await one.change({ tea: "green" });
  // Each browser changes another part, so the merge has to keep both: a whole record written over
  // the other would lose tea or cups.
  await other.change({ cups: "blue" });
  for (const browser of [one, other]) expect(browser.read()).toEqual({ tea: "green", cups: "blue" });

  // Stands for a browser closed at green and blue. It opens again after tea has become black and
  // pots were added, and catches up on both while its cups stay.
  const closed = other.kept();
  await one.change({ tea: "black", pots: "red" });
  expect((await openBrowser(closed)).read()).toEqual({ tea: "black", cups: "blue", pots: "red" });
  // With an empty store there is no number either, so this browser asks since 0 and gets the whole
  // record.
  expect((await openBrowser()).read()).toEqual({ tea: "black", cups: "blue", pots: "red" });
});
