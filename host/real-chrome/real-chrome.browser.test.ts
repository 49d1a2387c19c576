/*
 * Drives a real Chrome against a small local server and checks what reaches that server and what
 * the list of tabs says. The server notes each request before it answers, so the tests can tell a
 * request that was held from one that went out. One server and one Chrome serve all tests, which
 * is why tabs and profiles of an earlier test can still be there in a later one. The tests about
 * holding go through a fixed order: begin the hold, act, take the next held requests, then answer
 * or check them.
 */
import { once } from "node:events";
import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { WebSocket } from "ws";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import type { ChromeTab } from "./chrome-tab.ts";
import { RealChrome } from "./real-chrome.ts";

const folder = mkdtempSync(join(tmpdir(), "daravor-chrome-"));
let server: Server;
let site: string;
let chrome: RealChrome;

/** Written as "POST /vote". */
const received: string[] = [];

/**
 * The fixed place lets a test press by coordinates: a button with top 50 reaches from y 50 to y
 * 90, so a click at y 70 hits it.
 */
const button = (top: number, onclick: string) => `<button style="position:absolute;top:${top}px;left:0;width:200px;height:40px" onclick="${onclick}">Go</button>`;
/** Gives its page an address that no server has heard of: it could hold what was typed there. */
const madeUp = `<script>history.replaceState(1, "", "/of-ana");</script>`;
/**
 * Keyed by the whole request address with its query. An address without an entry, such as
 * "/terms?by=owner", is answered with an empty page but is still noted.
 */
const pages: Record<string, string> = {
  "/made-up": madeUp,
  "/framed": `<iframe src="/inner"></iframe>`,
  "/inner": `${madeUp}<script>setTimeout(() => (location = "/terms"), 300)</script>`,
  "/opens": button(0, "window.open('http://far.test:' + location.port + '/opened')"),
  "/opened": `<script>setTimeout(() => (opener.location = "http://shop.test:" + location.port + "/ordered"), 1000)</script>`,
  "/slow": "<title>Slow</title>",
  "/answers": `${button(0, "")}<form method=post action=/slow></form><script>addEventListener("beforeunload", () => setTimeout(() => document.forms[0].submit(), 50))</script>`,
  "/poll": `<title>Poll</title><link rel=icon href=data:,>${button(0, "fetch('/vote', { method: 'POST', body: 'eve' })")}
    ${button(50, "new BroadcastChannel('all').postMessage('/told')")}
    ${button(100, "window.open('/signed')")}
    ${button(150, "const call = new RTCPeerConnection(); call.createDataChannel('x'); call.setLocalDescription().then(() => fetch('/called'))")}`,
  "/beside": `<title>Beside</title><script>new BroadcastChannel("all").onmessage = ({ data }) => fetch(data, { method: "POST" })</script>`,
  "/news": `<title>News</title><a href="/terms" target="_blank" style="position:absolute;inset:0">Terms</a>`,
  "/terms": `<title>Terms</title><button style="position:absolute;inset:0" onclick="document.title = confirm('Agreed?')">Agree</button>`,
};

beforeAll(async () => {
  server = createServer(({ method, url = "", headers }, response) => {
    // Noted before the answer is made, so even a request whose page is slow counts as having left
    // the browser.
    received.push(`${method} ${url}`);
    response.setHeader("content-type", "text/html");
    if (url === "/sign-in") response.setHeader("set-cookie", "session=of-the-owner; HttpOnly");
    // Only the GET is slow. A POST to the same address is answered at once, and the 1.5 seconds
    // leave the page before it time to send its form.
    if (method === "GET" && url === "/slow") return void setTimeout(() => response.end(pages[url]), 1500);
    // The title of "/who" is the cookie that came along, so the list of tabs shows whose sign-in a
    // profile holds.
    response.end(url === "/who" ? `<title>${headers.cookie ?? "nobody"}</title>` : pages[url]);
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  // The host is made up; the resolver rule below leads every name under .test to this machine.
  // "far.test" is thus another site to Chrome, though the same server answers.
  site = `http://shop.test:${(server.address() as AddressInfo).port}`;
  vi.stubEnv("DISPLAY", ":0");
  chrome = new RealChrome({
    profilesFolder: join(folder, "chrome-profiles"), downloadsFolder: join(folder, "downloads"),
    // In windows, as the owner has it, but on a screen that nobody sees.
    extraFlags: ["--host-resolver-rules=MAP *.test 127.0.0.1", "--ozone-platform=headless", "--ozone-override-screen-size=1280,800", "--remote-debugging-port=0"],
  });
});

// Chrome goes first, as it still writes in its profile folders, which the last step removes.
afterAll(async () => {
  await chrome.close();
  server.closeAllConnections();
  server.close();
  rmSync(folder, { recursive: true, force: true });
});

/**
 * In the order in which the tabs were added, which the tests rely on when they compare whole
 * lists.
 */
const titles = () => chrome.describe().tabs?.map(({ title }) => title);

test("each account has a profile of its own, also when two are written alike", async () => {
  const accounts = ["ana.b@tea.test", "ana-b@tea.test"];
  await chrome.open({ url: `${site}/sign-in`, accountEmail: accounts[0] });
  for (const accountEmail of accounts) await chrome.open({ url: `${site}/who`, accountEmail });
  // The first tab is the one that signed in and has no title worth comparing. The other two ask
  // the same address from two profiles, and just the first has the cookie.
  await vi.waitFor(() => expect(titles()?.slice(1)).toEqual(["session=of-the-owner", "nobody"]));
  // Both addresses become "ana_b_tea_test". The second account finds the first one's name in the
  // account file there and moves on to the copy with "_2".
  expect(readdirSync(join(folder, "chrome-profiles"))).toEqual(["ana_b_tea_test", "ana_b_tea_test_2"]);

  // This profile has two of the three tabs, the sign-in and its "/who", so one tab of one profile
  // is left.
  const { tabs, instanceCount } = await chrome.close("ana_b_tea_test");
  expect([tabs?.length, instanceCount]).toEqual([1, 1]);
  expect(await chrome.close()).toMatchObject({ ok: true, tabs: [], instanceCount: 0, activeTargetId: "" });
}, 60_000);

test("the agent follows what its click opens, answers its dialog, and hears that the owner has closed the browser", async () => {
  await chrome.open({ url: `${site}/news` });
  await vi.waitFor(() => expect(titles()).toEqual(["News"]));
  expect(await chrome.navigate({ url: "http://169.254.169.254/" })).toMatchObject({ ok: false, error: expect.stringContaining("blocked") });
  // The link covers the whole page, so any point hits it. It opens a popup, and since the agent
  // has just clicked in the front tab, the popup becomes the active one.
  await chrome.activeTab?.perform({ kind: "click", x: 50, y: 50 });
  await vi.waitFor(() => expect(chrome.describe().tabs).toMatchObject([{ title: "News" }, { title: "Terms", isActive: true }]));

  // This press makes the page ask `confirm`. The Enter that follows is taken as the answer to the
  // dialog, so `confirm` returns true and the page writes that in its title.
  await chrome.activeTab?.perform({ kind: "click", x: 50, y: 50 });
  const enter = { key: "Enter", code: "Enter", keyCode: 13, location: 0, isRepeat: false };
  const modifiers = { shift: false, control: false, alt: false, meta: false };
  for (const type of ["keyDown", "keyUp"] as const) chrome.activeTab?.dispatch({ type, ...enter, modifiers });
  await vi.waitFor(() => expect(titles()).toEqual(["News", "true"]));

  await Promise.all((chrome.describe().tabs ?? []).map((tab) => chrome.closeTab(tab)));
  expect(chrome.describe()).toMatchObject({ ok: true, tabs: [], instanceCount: 0 });
  // The profile is remembered though its last tab is gone, and must be able to open a page again.
  expect(await chrome.open({ url: `${site}/news` })).toMatchObject({ ok: true, instanceCount: 1 });
});

test("each window of the studio has its own tab in front", async () => {
  await chrome.open({ url: `${site}/news` }, "tea");
  await chrome.open({ url: `${site}/poll` }, "oak");
  // The click is made in the name of "tea", so the popup comes to the front for "tea" alone, and
  // "oak" stays with its poll.
  await chrome.frontTabIn("tea")?.perform({ kind: "click", x: 50, y: 50 }, "tea");
  const shownIn = (windowId: string) => chrome.describe({ ok: true }, windowId).tabs?.find(({ isActive }) => isActive)?.title;
  await vi.waitFor(() => expect([shownIn("tea"), shownIn("oak")]).toEqual(["Terms", "Poll"]));
  await Promise.all((chrome.describe().tabs ?? []).map((tab) => chrome.closeTab(tab)));
});

/** Works in a tab past the host, as its owner does. */
async function asOwner(targetId: string, ...commands: [method: string, params: object][]): Promise<void> {
  // Chrome was told to choose a free port itself and writes it in the first line of this file. The
  // folder is "default" because the tabs here are opened without an account.
  const [debuggingPort] = readFileSync(join(folder, "chrome-profiles", "default", "DevToolsActivePort"), "utf8").split("\n");
  const socket = new WebSocket(`ws://127.0.0.1:${debuggingPort}/devtools/page/${targetId}`);
  await once(socket, "open");
  for (const [id, [method, params]] of commands.entries()) {
    socket.send(JSON.stringify({ id, method, params }));
    // Waits for a message before the next command goes out, so that a mouse press comes before its
    // release.
    await once(socket, "message");
  }
  socket.close();
}

test("what a page sends because of the agent's press waits, and the owner's own hand there is free", async () => {
  const mouse = (type: string, y: number): [string, object] => ["Input.dispatchMouseEvent", { type, x: 20, y, button: "left", clickCount: 1 }];
  await chrome.open({ url: `${site}/beside` });
  await chrome.open({ url: `${site}/poll` });
  const tab = chrome.activeTab;
  if (!tab) throw new Error("There is no tab.");
  const { sending } = tab.hands;
  const isNative = `String(RTCPeerConnection.prototype.setLocalDescription).includes("setLocalDescription")`;
  // Seen from the page, the function must still print its own name, as a built-in one does.
  await vi.waitFor(async () => expect(await tab.hands.runScript({ world: "page", script: isNative })).toEqual({ ok: true, result: true }));

  // Each height hits one button of the page. "/told" is sent by the other tab, which hears of the
  // press over the broadcast channel, so the hold must reach beyond the tab that was pressed.
  for (const [y, held] of [
    [20, { method: "POST", url: `${site}/vote`, body: "eve" }],
    [70, { method: "POST", url: `${site}/told` }],
    [170, { method: "CALL" }],
    [120, { method: "GET", url: `${site}/signed` }],
  ] as const) {
    // The hold has to begin before the press, or the request could be gone by the time anybody
    // asks for it.
    await sending.begin();
    await tab.perform({ kind: "click", x: 20, y });
    const requests = await sending.next();
    expect(requests).toMatchObject([held]);
    sending.answer(false, requests?.map(({ id }) => id));
    sending.release();
  }
  // What the agent does there next makes no no undone.
  const escape = { key: "Escape", code: "Escape", keyCode: 27, location: 0, isRepeat: false, modifiers: { shift: false, control: false, alt: false, meta: false } };
  for (const type of ["keyDown", "keyUp"] as const) tab.dispatch({ type, ...escape });
  // The same request as the one refused first. The page swallows the failure, so the script itself
  // doesn't fail.
  await tab.hands.runScript({ world: "page", script: "fetch('/vote', { method: 'POST', body: 'eve' }).catch(() => {})" });
  // The list also has the requests of earlier tests, but "/sign-in" doesn't match "signed", and
  // none of those tests sends a POST.
  expect(received.filter((request) => /POST|called|signed/.test(request))).toEqual([]);

  // The input of the agent has just ended.
  await new Promise((resolve) => setTimeout(resolve, 500));
  await asOwner(tab.targetId, mouse("mousePressed", 20), mouse("mouseReleased", 20));
  await vi.waitFor(() => expect(received).toContain("POST /vote"));
  // A hold that has begun and been released must not catch where the owner himself goes next.
  await sending.begin();
  sending.release();
  await asOwner(tab.targetId, ["Page.navigate", { url: `${site}/terms?by=owner` }]);
  await vi.waitFor(() => expect(received).toContain("GET /terms?by=owner"));
}, 60_000);

const goBack = (tab: ChromeTab) => tab.travel("back");
const press = (tab: ChromeTab) => tab.perform({ kind: "click", x: 20, y: 20 });
/**
 * Compares by path, without host and port, as the port differs from run to run. `null` becomes an
 * empty list, so a test fails on its expectation.
 */
const namesOf = (requests: readonly HeldRequest[] | null) => requests?.map(({ method, url }) => `${method} ${URL.parse(url)?.pathname}`) ?? [];

test.each<[string, paths: string[], act: (tab: ChromeTab) => Promise<unknown>, held: string, more?: { opens?: string; isDeniedBefore?: boolean }]>([
  ["the way back to an address that its page has made up", ["/made-up", "/news"], goBack, "GET /of-ana"],
  ["the same once the owner has said no, and worked there", ["/made-up", "/news"], goBack, "GET /of-ana", { isDeniedBefore: true }],
  ["the same in a frame", ["/framed"], goBack, "GET /of-ana"],
  ["the same by a script of the page", ["/made-up", "/news"], (tab) => tab.hands.runScript({ world: "page", script: "history.back()" }), "GET /of-ana"],
  ["where a window sends the page that has opened it", ["/opens"], press, "GET /ordered"],
  ["a form that the page sends to the very address that opens", ["/answers"], (tab) => press(tab).then(() => tab.load(`${site}/slow`)), "POST /slow", { opens: "/slow" }],
])("%s waits", async (_, [first = "", ...next], act, held, { opens, isDeniedBefore = false } = {}) => {
  await chrome.open({ url: site + first });
  const tab = chrome.activeTab;
  if (!tab) throw new Error("There is no tab.");
  // Before a page is there as a whole, the next one takes its place in the history. A frame goes on by itself.
  const settle = () => new Promise((resolve) => setTimeout(resolve, 1000));
  await settle();
  for (const path of next) await tab.load(site + path).then(settle);
  // Emptied in place after the pages are set up, so the final check sees just what the act has
  // sent.
  received.length = 0;
  const { sending } = tab.hands;
  for (const isDenied of isDeniedBefore ? [true, false] : [false]) {
    await sending.begin({ opens: opens && site + opens, hasWriting: true });
    // Not awaited: the act may not end while its request is held, and `next` has to be asked
    // meanwhile.
    void act(tab);
    let requests = await sending.next();
    // Lets through whatever else comes, such as the page that is being left, until the awaited
    // request shows up or there is nothing more.
    for (; requests && !namesOf(requests).includes(held); requests = await sending.next()) sending.answer(true, requests.map(({ id }) => id));
    expect(namesOf(requests)).toContain(held);
    // The last round leaves the request unanswered, so the check below sees whether waiting alone
    // keeps it from the server.
    if (!isDenied) break;
    sending.answer(false, requests?.map(({ id }) => id));
    sending.release();
    sending.giveToOwner();
  }
  expect(received).not.toContain(held);
  // Closing a tab waits for answers while its hold is at work, so the hold is ended before.
  sending.end();
  await tab.close();
}, 30_000);
