// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { DockedWebviewElement } from "#platform/docked-webview/docked-webview-element.ts";
import type { ShellBridge } from "#platform/shell/shell-bridge.ts";
import { createDockedBrowserAgent } from "../core/docked-browser-agent.ts";
import { restIdlePages } from "./rest-old-pages.ts";

/**
 * vi.mock is moved above the imports, so the object it uses must be hoisted too. The tests put
 * their own functions on it.
 */
const bridge = vi.hoisted((): Partial<ShellBridge> => ({}));
vi.mock("#platform/shell/shell-bridge.ts", () => ({ getShellBridge: () => bridge }));

/** The test's own document stands in for the page. */
const runHere: ShellBridge["execInWebviewIsolated777"] = async ({ script }) => ({ ok: true, result: await new Function(`return ${script}`)() });

// The clock is faked along with the timers, so minutes of idleness pass at once.
beforeEach(() => void vi.useFakeTimers({ now: 1_000_000 }));
afterEach(() => {
  vi.useRealTimers();
  // lookForWork keeps its frame list on the global object and doesn't replace one that is there.
  // As it runs in the test's own global, the list would last into the next test.
  delete (globalThis as { daravorFrames?: unknown }).daravorFrames;
});

// Each row gives the name, the page's HTML, what happens to the page before the watch starts, and
// whether it ends up asleep. In the first, the field still has its default value and the silent,
// looping film counts as decoration.
it.each<[string, string, (page: { isLoading: () => boolean }) => void, boolean]>([
  ["only shows something", "<p>News</p><input value='as sent'><video muted loop></video>", () => {}, true],
  ["holds typed text", "<input>", () => void Object.assign(document.querySelector("input") ?? {}, { value: "Half a letter" }), false],
  ["plays", "<audio></audio>", () => Object.defineProperty(document.querySelector("audio") ?? {}, "paused", { value: false }), false],
  ["loads", "", (page) => void (page.isLoading = () => true), false],
  ["is being written", "<p></p>", () => void setInterval(() => document.querySelector("p")?.append("word "), 100), false],
  ["doesn't answer", "", () => void (bridge.execInWebviewIsolated777 = async () => ({ ok: false, error: "Busy" })), false],
])("a page that nobody has turned to for ten minutes and that %s", async (_, html, begin, sleeps) => {
  bridge.execInWebviewIsolated777 = runHere;
  document.body.innerHTML = html;
  const agent = createDockedBrowserAgent();
  const old = agent.addTab({ url: "https://news.test/" });
  // Opened second, this tab takes the front, and the first is left from then on.
  const front = agent.addTab({ url: "https://shop.test/" });
  const page = { isLoading: () => false, getURL: () => "https://news.test/", getWebContentsId: () => 1 };
  // Both tabs share one page object, so what differs between them is which is in front.
  for (const { id } of [old, front]) agent.tabWebviews.set(id, page as unknown as DockedWebviewElement);
  begin(page);
  const stop = restIdlePages(agent);
  const asleep = () => agent.tabs.filter(({ isAsleep }) => isAsleep).map(({ id }) => id);
  // Nine minutes are too few; three more make twelve, past the ten with time for a look. The async
  // form lets awaited answers arrive between timers.
  await vi.advanceTimersByTimeAsync(9 * 60_000);
  expect(asleep()).toEqual([]);
  await vi.advanceTimersByTimeAsync(3 * 60_000);
  expect(asleep()).toEqual(sleeps ? [old.id] : []);
  stop();
});

it("leaves a service that people work with loaded for an hour", async () => {
  bridge.execInWebviewIsolated777 = runHere;
  document.body.innerHTML = "<p>Messages</p>";
  const agent = createDockedBrowserAgent();
  const url = "https://app.slack.com/client";
  const page = { isLoading: () => false, getURL: () => url, getWebContentsId: () => 1 };
  agent.tabWebviews.set(agent.addTab({ url }).id, page as unknown as DockedWebviewElement);
  // A second tab takes the front, as the one in front would not show how long a page is left
  // loaded.
  agent.addTab({ url: "https://shop.test/" });
  const stop = restIdlePages(agent);
  const isAsleepAfter = async (minutes: number) => {
    await vi.advanceTimersByTimeAsync(minutes * 60_000);
    return agent.tabs.some(({ isAsleep }) => isAsleep);
  };
  expect(await isAsleepAfter(55)).toBe(false);
  // Over night, the computer sleeps.
  vi.setSystemTime(Date.now() + 8 * 60 * 60_000);
  // The clock jumps eight hours without any timer running, and that must not count as idle time.
  // The hour begins anew after it: 55 minutes are still too few, and 55 + 7 = 62 are enough.
  expect([await isAsleepAfter(55), await isAsleepAfter(7)]).toEqual([false, true]);
  stop();
});
