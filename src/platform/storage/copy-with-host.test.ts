// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import { openDatabase } from "../../../host/data/database.ts";
import { pageStoreFamily } from "../../../host/data/page-store.ts";
import type { OperationFamily } from "../../../host/operations/operation-family.ts";
import { OwnersWindows } from "../../../host/windows/owners-windows.ts";
import type { ShellBridge } from "../shell/shell-bridge.ts";

let host: Partial<ShellBridge>;
let openHost: OperationFamily;
/**
 * Each new window replaces this when its operations register through onClosed, so a test that
 * needs an earlier window's must keep it first.
 */
let closeWindow: () => void;

/** Every window of a browser has operations of its own. */
function openWindow(): void {
  const onClosed = (listener: () => void) => ((closeWindow = listener), () => {});
  host = openHost({ id: "", sendEvent: () => {}, sendPicture: () => true, onClosed });
}

beforeEach(() => {
  localStorage.clear();
  const windows = new OwnersWindows();
  // The windows and reloads of one test share this database, so the host's copy outlives a cleared
  // localStorage.
  const pageStore = pageStoreFamily(openDatabase(":memory:").database, windows);
  openHost = (window) => ({ ...windows.family(window), ...pageStore() });
  openWindow();
  vi.spyOn(console, "error").mockImplementation(() => {});
});

/** Every load of the page has modules of its own. */
async function loadPage() {
  // The modules hold the browser id, the waiting keys and the bridge. Without the reset a second
  // load would go on with those of the first.
  vi.resetModules();
  // The bridge has to be there first: copyStoreWithHost returns at once when it finds no
  // pageStoreFindLost.
  (await import("../shell/shell-bridge.ts")).setShellBridge(host as ShellBridge);
  const { copyStoreWithHost, copyTrouble } = await import("./copy-with-host.ts");
  await copyStoreWithHost();
  (await import("../windows/other-browsers.ts")).startOtherBrowsers();
  return { store: (await import("./key-value-store.ts")).keyValueStore, copyTrouble };
}

/**
 * A change is copied in a microtask that then awaits the host, so a test has to give it a moment
 * before it looks at the result.
 */
const passOn = () => new Promise((resolve) => setTimeout(resolve, 5));

it("brings back what a crash has taken from the browser, and nothing that is older", async () => {
  const { store } = await loadPage();
  store.write("gear", "free");
  store.write("task", "half done");
  await passOn();
  const onDisk = { ...localStorage };
  store.write("gear", "asks first");
  store.remove("task");
  await passOn();
  // First the disk is older than the copy, with its own stamp; then it is empty, so the page comes
  // with a new browser id and no time of a last change.
  for (const disk of [onDisk, {}]) {
    localStorage.clear();
    Object.assign(localStorage, disk);
    const after = (await loadPage()).store;
    expect([after.read("gear"), after.read("task")]).toEqual(["asks first", null]);
  }
  host = { ...host, pageStoreSave: undefined };
  // Written past keyValueStore, so no copy of it is made. The stamp from the last load is still
  // there and tells the host that this store is not behind.
  localStorage["gear"] = "newer than the copy";
  expect((await loadPage()).store.read("gear")).toBe("newer than the copy");
});

it("gives a new browser the task of the last one, unless that is open and works on it", async () => {
  const { store } = await loadPage();
  store.write("gear", "free");
  store.write("daravor_inflight_task_v1", "half done");
  await passOn();
  const closeFirst = closeWindow;
  const inNewBrowser = async () => {
    localStorage.clear();
    openWindow();
    const found = (await loadPage()).store;
    return [found.read("gear"), found.read("daravor_inflight_task_v1")];
  };
  expect(await inNewBrowser()).toEqual(["free", null]);
  closeFirst();
  // Both windows have to go: the first one, and the one that inNewBrowser has opened since.
  closeWindow();
  expect(await inNewBrowser()).toEqual(["free", "half done"]);
});

it("says that the host can't keep a change, and copies it as soon as that works", async () => {
  const { pageStoreSave } = host;
  host.pageStoreSave = () => Promise.reject(new Error("The disk is full."));
  const { store, copyTrouble } = await loadPage();
  // Faked only after the load, so that the imports run in real time, but before the write, so that
  // the retry is set on the fake clock.
  vi.useFakeTimers();
  store.write("gear", "asks first");
  await vi.advanceTimersByTimeAsync(10);
  expect(copyTrouble.getState()).toBe("The disk is full.");
  // Changes the object that the loaded page was given; a new one in `host` would reach only the
  // next load.
  Object.assign(host, { pageStoreSave });
  await vi.advanceTimersByTimeAsync(6_000);
  vi.useRealTimers();
  expect(copyTrouble.getState()).toBeNull();
  localStorage.clear();
  expect((await loadPage()).store.read("gear")).toBe("asks first");
});
