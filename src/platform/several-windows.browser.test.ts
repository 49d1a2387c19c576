/*
 * Tries the stored list, the main window and the broadcasts in real browser pages. Vite bundles
 * the three modules in memory, and a small local server hands them out with an HTML page that
 * makes their exports global. The pages of one test share a browser context, and so its storage
 * and channels, as windows of one browser do. What one window does reaches the others with a
 * delay, so most outcomes are polled for.
 */
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import type { BrowserContext, Page } from "@playwright/test";
import { build, type Rollup } from "vite";
import { afterAll, beforeAll, beforeEach, afterEach, expect, it } from "vitest";
import type { z } from "zod";
import { browser, preparePage } from "../../tests/world/plain-browser.ts";
import type * as StoredList from "./storage/stored-list.ts";
import type { StoredState } from "./storage/stored-record.ts";
import type * as Broadcast from "./windows/broadcast.ts";
import type * as MainWindow from "./windows/main-window.ts";

// In the pages of these tests everything that the entries export is global.
const entries = {
  "stored-list": "src/platform/storage/stored-list.ts",
  "main-window": "src/platform/windows/main-window.ts",
  broadcast: "src/platform/windows/broadcast.ts",
};
/**
 * These are types only. The values exist in the pages, so the names work inside functions given to
 * `evaluate` and throw a ReferenceError outside them.
 */
declare const storedList: typeof StoredList.storedList;
declare const runInMainWindow: typeof MainWindow.runInMainWindow;
declare const sendBroadcast: typeof Broadcast.sendBroadcast;
declare const onBroadcast: typeof Broadcast.onBroadcast;

let server: Server;
let context: BrowserContext;
let address: string;

beforeAll(async () => {
  const files = await bundle();
  const imports = Object.keys(entries).map((name) => `Object.assign(globalThis, await import("/${name}.js"));`);
  server = createServer((request, response) => {
    // "/stored-list.js" finds the chunk "stored-list.js". A path that names no chunk, such as "/"
    // or "/?popout=system", gets the HTML page.
    const file = files.get(request.url?.slice(1) ?? "");
    response.setHeader("content-type", file ? "text/javascript" : "text/html");
    response.end(file ?? `<!doctype html><title>Window</title><script type="module">${imports.join("")}</script>`);
  });
  // Port 0 lets the system choose a free one, which the address below then reads back.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
}, 60_000);
afterAll(() => void server.close());
preparePage();
// A new context starts with empty storage, so no test sees the items of another.
beforeEach(async () => void (context = await browser.newContext()));
afterEach(() => context.close());

async function openWindow(search = ""): Promise<Page> {
  const page = await context.newPage();
  await page.goto(address + search);
  // The page imports the entries one after another, broadcast last, so once this name is there the
  // other modules are too.
  await page.waitForFunction(() => "onBroadcast" in globalThis);
  return page;
}

/**
 * Holds the chunks that entries share as well, because the entries import those by file name.
 */
async function bundle(): Promise<Map<string, string>> {
  const output = await build({
    configFile: false,
    logLevel: "warn",
    build: { write: false, target: "es2023", lib: { entry: entries, formats: ["es"] } },
  });
  const chunks = (output as Rollup.RollupOutput[]).flatMap((result) => result.output);
  return new Map(chunks.map((chunk) => [chunk.fileName, chunk.type === "chunk" ? chunk.code : ""]));
}

interface Item {
  id: string;
}
declare const items: StoredState<readonly Item[]>;

async function openWindowWithItems(): Promise<Page> {
  const page = await openWindow();
  await page.evaluate(() => {
    // Lets every value pass. It has nothing but `parse`, so storedList can use no other part of a
    // schema here.
    const schema = { parse: (value: unknown) => value } as z.ZodType<Item>;
    Object.assign(globalThis, { items: storedList({ key: "items", schema, idOf: (item) => item.id }) });
  });
  return page;
}

it("loses no item and brings none back when three windows change one list as fast as they can", async () => {
  const [one, two, three] = [await openWindowWithItems(), await openWindowWithItems(), await openWindowWithItems()];
  await one.evaluate(() => items.update(() => Array.from({ length: 99 }, (_, index) => ({ id: `old-${index}` }))));
  // Both must have the old items before the race begins, or their removals could find nothing to
  // remove.
  for (const page of [two, three]) await page.waitForFunction(() => items.getState().length === 99);

  // Each window adds 99 items, removes every third of them at once, and a third of the old ones.
  const change = (page: Page, name: string, share: number) =>
    page.evaluate(
      async ([prefix, remainder]) => {
        // In window two the remainder is 1: index 4 adds two-4 and at once removes two-4 and
        // old-4, while index 5 only adds two-5.
        for (let index = 0; index < 99; index++) {
          items.update((all) => [...all, { id: `${prefix}-${index}` }]);
          if (index % 3 === remainder) {
            items.update((all) => all.filter(({ id }) => id !== `${prefix}-${index}` && id !== `old-${index}`));
          }
          // The uneven pauses let the changes of the three windows fall between each other.
          await new Promise((resolve) => setTimeout(resolve, Math.random() * 2));
        }
      },
      [name, share] as const,
    );
  // The third window closes right after its last change, which must outlive it.
  await Promise.all([change(one, "one", 0), change(two, "two", 1), change(three, "three", 2).then(() => three.close())]);

  // The three shares cover every remainder, so no old item is left: 66 new ones of each window
  // remain, 198 in all.
  const left = ["one", "two", "three"].flatMap((name, share) =>
    Array.from({ length: 99 }, (_, index) => index)
      .filter((index) => index % 3 !== share)
      .map((index) => `${name}-${index}`),
  );
  // The window opened only now has seen none of the changes and must find the same list in
  // storage.
  for (const page of [one, two, await openWindowWithItems()]) {
    // Only the expected ids are sorted, so the list itself must keep its items in the order of
    // their ids as text: one-10 before one-2.
    await expect.poll(() => page.evaluate(() => items.getState().map((item) => item.id))).toEqual(left.toSorted());
  }
}, 60_000);

it("has one main window at a time, never a pop-out, and the next takes over", async () => {
  const [popout, main, next] = [await openWindow("?popout=system"), await openWindow(), await openWindow()];
  for (const page of [popout, main, next]) {
    await page.evaluate(() => {
      const start = (title: string) => {
        document.title = title;
        return () => void (document.title = "Ended");
      };
      addEventListener("click", runInMainWindow(() => start("Main")));
      // Called off at once, so "Cancelled" must never show as a title.
      runInMainWindow(() => start("Cancelled"))();
    });
    // Waits until this window has the role before the next one asks for it; otherwise either could
    // win.
    if (page === main) await expect.poll(() => main.title()).toBe("Main");
  }
  const titles = () => Promise.all([popout, main, next].map((page) => (page.isClosed() ? "Closed" : page.title())));
  await expect.poll(titles).toEqual(["Window", "Main", "Window"]);
  await main.close();
  await expect.poll(titles).toEqual(["Window", "Closed", "Main"]);
  // The click calls what runInMainWindow returned, and that must run the clean-up of `start` by
  // the time the titles are read, as nothing polls here.
  await next.click("html");
  expect(await titles()).toEqual(["Window", "Closed", "Ended"]);
});

it("passes messages between windows and leaves out what isn't one", async () => {
  const [one, other] = [await openWindow(), await openWindow()];
  for (const page of [one, other]) {
    await page.evaluate(() => onBroadcast("daravor_workspace_bridge", ({ prompt }) => (document.title += `, ${prompt}`)));
  }
  await one.evaluate(() => {
    const stranger = new BroadcastChannel("daravor_workspace_bridge");
    // A number is no prompt, so this message must be dropped although its channel and type are
    // right.
    stranger.postMessage({ type: "daravor_workspace_prompt", prompt: 7 });
    sendBroadcast("daravor_workspace_bridge", { type: "daravor_workspace_prompt", prompt: "hello" });
  });
  // The sending window is checked too: its own listener must hear the message.
  for (const page of [one, other]) await expect.poll(() => page.title()).toBe("Window, hello");
});
