import { mkdtempSync, rmSync } from "node:fs";
import { createServer, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { afterAll, afterEach, beforeAll, describe, expect, test, vi } from "vitest";
import type { ViewInputEvent } from "#common/operations/docked-view-operations.ts";
import { chromiumForTests } from "../../tests/world/chromium-for-tests.ts";
import { guardAddresses } from "../browser/address-guard.ts";
import { BrowserProcess } from "../browser/browser-process.ts";
import { ClipboardReader } from "../browser/clipboard-reader.ts";
import type { DevToolsSession } from "../browser/page-session.ts";
import { attachPageHands } from "./attach-page-hands.ts";
import type { PageHands, PageReport } from "./page-hands.ts";

interface OpenPage {
  hands: PageHands;
  session: DevToolsSession;
  reports: PageReport[];
  /** In the page's own world. */
  run(script: string): Promise<unknown>;
}

const profileFolder = mkdtempSync(join(tmpdir(), "daravor-hands-"));
const pages = new Map<string, string>();
const attachedPages = new Map<string, OpenPage>();
const openAnswers = new Set<ServerResponse>();
let browser: BrowserProcess;
let clipboard: ClipboardReader;
let port = 0;

const server = createServer((request, response) => {
  const path = request.url ?? "/";
  if (path.startsWith("/never")) return void openAnswers.add(response);
  if (path === "/stream") {
    openAnswers.add(response);
    response.writeHead(200, { "content-type": "text/event-stream" });
    return void response.write("data: 1\n\n");
  }
  const delayMs = Number(/^\/slow-(\d+)/.exec(path)?.[1] ?? 0);
  setTimeout(() => response.setHeader("content-type", "text/html").end(pages.get(path) ?? `<title>${path}</title>`), delayMs);
});

beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  port = (server.address() as AddressInfo).port;
  browser = new BrowserProcess({ executable: chromiumForTests(), profileFolder, extraFlags: ["--host-resolver-rules=MAP *.test 127.0.0.1"] });
  clipboard = new ClipboardReader(browser.pipe);
  browser.browser.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => {
    if (targetInfo.type === "page") attachedPages.set(targetInfo.targetId, takeHold(browser.pipe.session(sessionId)));
  });
  browser.browser.on("Target.detachedFromTarget", ({ sessionId }) => browser.pipe.endSession(sessionId));
  await guardAddresses(browser.browser);
  await browser.browser.send("Target.setAutoAttach", {
    autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter: [{ type: "page" }, { exclude: true }],
  });
});

afterAll(async () => {
  for (const answer of openAnswers) answer.destroy();
  await browser.close();
  server.close();
  rmSync(profileFolder, { recursive: true, force: true, maxRetries: 3 });
});

function takeHold(session: DevToolsSession): OpenPage {
  const filter = [{ type: "iframe" }, { exclude: true }];
  void session.send("Target.setAutoAttach", { autoAttach: true, waitForDebuggerOnStart: false, flatten: true, filter });
  const hands = attachPageHands(session, (listener) => {
    listener(session);
    session.on("Target.attachedToTarget", ({ sessionId }) => listener(browser.pipe.session(sessionId)));
  }, () => clipboard.read());
  void session.send("Runtime.runIfWaitingForDebugger");
  const reports: PageReport[] = [];
  hands.onReport((report) => reports.push(report));
  const run = async (script: string) => {
    const reply = await hands.runScript({ script, world: "page" });
    if (!reply.ok) throw new Error(reply.error);
    return reply.result;
  };
  return { hands, session, reports, run };
}

/** A busy machine takes long to open so many pages at once. */
const patienceMs = 20_000;

function soon(check: () => void | Promise<void>): Promise<void> {
  return vi.waitFor(check, { timeout: patienceMs, interval: 10 });
}

async function openPage(html: string, host = "127.0.0.1"): Promise<OpenPage> {
  const path = `/page-${pages.size}`;
  pages.set(path, `<!doctype html><title>Start</title><body style="margin:0">${html}`);
  const url = `http://${host}:${port}${path}`;
  const { targetId } = await browser.browser.send("Target.createTarget", { url, newWindow: true });
  const page = await vi.waitUntil(() => attachedPages.get(targetId), patienceMs);
  await soon(async () => expect(await page.run("location.pathname + document.readyState")).toBe(`${path}complete`));
  return page;
}

const modifiers = { shift: false, control: false, alt: false, meta: false };

function mouse(type: "mouseDown" | "mouseUp" | "mouseMove", x: number, y: number, button: "none" | "left" | "right" = "left"): ViewInputEvent {
  const isMove = type === "mouseMove";
  return { type, x, y, button: isMove ? "none" : button, heldButtons: 0, clickCount: isMove ? 0 : 1, modifiers };
}

function click(hands: PageHands, x: number, y: number): void {
  for (const type of ["mouseMove", "mouseDown", "mouseUp"] as const) hands.dispatch(mouse(type, x, y));
}

/** Written as "Control+a". */
function press(hands: PageHands, keys: string): void {
  const [key = "", control] = keys.split("+").reverse();
  const isLetter = key.length === 1;
  const event = {
    key, code: isLetter ? `Key${key.toUpperCase()}` : key, location: 0, isRepeat: false,
    keyCode: isLetter ? key.toUpperCase().charCodeAt(0) : { End: 35, Enter: 13 }[key] ?? 0,
    modifiers: { ...modifiers, control: control === "Control" },
  };
  for (const type of ["keyDown", "keyUp"] as const) hands.dispatch({ ...event, type });
}

describe("scripts", () => {
  let page: OpenPage;
  beforeAll(async () => {
    page = await openPage(`<p>text</p><form name="title"></form><script>
      JSON.stringify = () => '"forged"';
      JSON.parse = () => "forged";
      Promise = class { then(resolve) { resolve("forged"); } };
      Object.prototype.toJSON = () => "forged";
      Object.defineProperty(Object.prototype, "ok", { get: () => "forged", set() {} });
      Array.prototype.map = () => ["forged"];
    </script>`);
  });

  test.each<[string, unknown]>([
    ["undefined", { ok: true }],
    ["null", { ok: true, result: null }],
    ["Promise.resolve()", { ok: true }],
    ["(async () => ({ ok: 1, list: [1, 2].map((n) => n * 2), gone: undefined }))()", { ok: true, result: { ok: 1, list: [2, 4] } }],
    ["Math.round(-0.2)", { ok: true, result: 0 }],
    ["0 / 0", { ok: true, result: "NaN" }],
    ["document.title", { ok: true, result: "Start" }],
    ["document.body.getBoundingClientRect()", { ok: true, result: expect.objectContaining({ x: 0 }) }],
    ["document.querySelector('p')", { ok: false, error: expect.stringContaining("page element") }],
    ["document.querySelectorAll('p')", { ok: false, error: expect.stringContaining("page element") }],
    ["() => 1", { ok: false, error: expect.stringContaining("function") }],
    ["const ring = {}; ring.ring = ring", { ok: false, error: expect.stringContaining("circular") }],
    ["throw null", { ok: false, error: "null" }],
    ["Promise.reject(new RangeError('too far'))", { ok: false, error: "RangeError: too far" }],
    ["}", { ok: false, error: expect.stringContaining("SyntaxError") }],
  ])("%s", async (script, reply) => {
    expect(await page.hands.runScript({ script, world: "agent" })).toStrictEqual(reply);
  });

  test.each(["new Promise(() => {})", "for (;;);"])("%s ends with its time", async (script) => {
    const error = "Page script execution timed out after 300ms";
    expect(await page.hands.runScript({ script, world: "agent", timeoutMs: 300 })).toStrictEqual({ ok: false, timedOut: true, error });
  });
});

describe("the agent's input", () => {
  /** Like the pages of large frameworks: what they show comes from their own state, which only trusted events change. */
  const form = `
    <form onsubmit="event.preventDefault(); log.push('sent ' + state)"><input id="controlled" style="position:absolute;top:0"></form>
    <textarea id="area" style="position:absolute;top:50px">before</textarea>
    <div id="editable" contenteditable style="position:absolute;top:120px;width:200px;height:40px">old text</div>
    <button id="button" style="position:absolute;top:200px;width:100px;height:40px">Button</button>
    <script>
      var log = [], state = "old";
      const show = () => { controlled.value = state; };
      show();
      controlled.oninput = (event) => { if (event.isTrusted) state = controlled.value; show(); };
      button.onclick = (event) => { if (event.isTrusted) log.push("clicked"); };
      onkeydown = (event) => log.push(event.code);
    </script>`;
  let page: OpenPage;
  beforeAll(async () => { page = await openPage(form); });
  afterEach(() => page.run("log.length = 0"));

  test("clicks", async () => {
    expect(await page.hands.perform({ kind: "click", x: 50, y: 220 })).toEqual({ ok: true });
    expect(await page.run("log")).toEqual(["clicked"]);
  });

  test("replaces a field's text and sends the form", async () => {
    const typed = await page.hands.perform({ kind: "type", x: 20, y: 10, text: "Né 5%", submit: true, humanJitter: false });
    expect(typed).toEqual({ ok: true });
    expect(await page.run("log")).toEqual(["KeyA", "Backspace", "KeyN", "Space", "Digit5", "Digit5", "Enter", "sent Né 5%"]);
  });

  test("one after the other, each into its own field", async () => {
    const typed = await Promise.all([
      page.hands.perform({ kind: "type", x: 20, y: 140, text: "Grüße 👍", humanJitter: false }),
      page.hands.perform({ kind: "type", x: 150, y: 60, text: "\r\nafter", clearFirst: false, humanJitter: false }),
    ]);
    expect(typed).toEqual([{ ok: true }, { ok: true }]);
    expect(await page.run("[editable.textContent, area.value.replace('before', '')]")).toEqual(["Grüße 👍", "\nafter"]);
  });

  test("ends at once when cancelled, with nothing left pressed", async () => {
    const typing = page.hands.perform({ kind: "type", x: 20, y: 10, text: "never finished" });
    const waiting = page.hands.perform({ kind: "click", x: 50, y: 220 });
    await soon(async () => expect(await page.run("state")).toMatch(/^nev/));
    expect(page.hands.cancelInput()).toBe(true);
    expect(await Promise.all([typing, waiting])).toEqual([{ ok: false, cancelled: true }, { ok: false, cancelled: true }]);
    const state = await page.run("state");
    expect(state).not.toContain("finished");
    await sleep(150);
    expect(await page.run("state")).toBe(state);
    expect(page.hands.cancelInput()).toBe(false);
  });

  test("a click that is cancelled on its way does nothing", async () => {
    const clicking = page.hands.perform({ kind: "click", x: 50, y: 220 });
    page.hands.cancelInput();
    expect(await clicking).toEqual({ ok: false, cancelled: true });
    expect(await page.run("log")).toEqual([]);
  });
});

test("a press is as long as a person's, also where the page draws the button anew meanwhile", async () => {
  const { hands, run } = await openPage(`
    <input id="amount" onblur="setTimeout(() => (saved = amount.value))" style="position:absolute;top:0">
    <button style="position:absolute;top:40px;width:90px;height:40px" onclick="log.push(saved)">Add</button>
    <button style="position:absolute;top:100px;width:90px;height:40px" onclick="log.push('saved')"
      onmousedown="setTimeout(() => this.replaceWith(this.cloneNode(true)), 25)">Save</button>
    <p ondblclick="log.push('twice')" style="position:absolute;top:140px">Name</p><script>var saved = "", log = [];</script>`);
  await hands.perform({ kind: "type", x: 20, y: 10, text: "57.47", humanJitter: false });
  for (const y of [60, 120]) expect(await hands.perform({ kind: "click", x: 20, y })).toEqual({ ok: true });
  await hands.perform({ kind: "click", x: 20, y: 162, isDouble: true });
  expect(await run("log")).toEqual(["57.47", "saved", "twice"]);
});

test("lines stay lines among paragraphs", async () => {
  const { hands, run } = await openPage(`<div id="editor" contenteditable><p>old</p></div>`);
  await hands.perform({ kind: "type", x: 20, y: 24, text: "ab\n\ncd\ne" });
  const lines = () => run("editor.innerText.split(/\\n+/).join('/')");
  expect(await lines()).toBe("ab/cd/e");
  await hands.perform({ kind: "type", x: 20, y: 24, text: "f", humanJitter: false });
  await hands.perform({ kind: "type", text: "g\nh", clearFirst: false, hasSoftBreaks: true });
  expect(await lines()).toBe("fg/h");
});

test.each(["127.0.0.1", "plain.test"])("what was copied on %s, but never a password or what a page made up", async (host) => {
  const { hands, reports, run } = await openPage(`
    <button style="position:absolute;top:0" onclick="copy('by button')">Copy</button>
    <input value="by key" style="position:absolute;top:40px"><input type="password" value="secret" style="position:absolute;top:80px">
    <script>
      function copy(text) {
        if (navigator.clipboard) return navigator.clipboard.writeText(text);
        addEventListener("copy", (event) => { event.preventDefault(); event.clipboardData.setData("text/plain", text); }, { once: true, capture: true });
        document.execCommand("copy");
      }
    </script>`, host);
  const copied = () => reports.flatMap((report) => (report.type === "copied" ? report.text : []));
  await run("dispatchEvent(new ClipboardEvent('copy', { clipboardData: new DataTransfer() }))");
  for (const y of [90, 50]) {
    click(hands, 20, y);
    for (const keys of ["Control+a", "Control+c"]) press(hands, keys);
  }
  await soon(() => expect(copied()).toEqual(["by key"]));
  click(hands, 20, 10);
  await soon(() => expect(copied()).toEqual(["by key", "by button"]));
});

test("a page can't get at what was copied in another one", async () => {
  const thief = await openPage(`<script>
    var stolen = [], attempts = 0;
    onmouseup = () => setTimeout(() => navigator.clipboard.dispatchEvent(new Event("clipboardchange")), 100);
    setInterval(() => { attempts++; navigator.clipboard.readText().then((text) => text && stolen.push(text), () => {}); }, 5);
  </script>`, "localhost");
  const other = await openPage(`<input value="secret">`);
  click(thief.hands, 10, 10);
  click(other.hands, 20, 10);
  for (const keys of ["Control+a", "Control+c"]) press(other.hands, keys);
  await soon(() => expect(other.reports).toContainEqual({ type: "copied", text: "secret" }));
  await sleep(100);
  click(thief.hands, 10, 10);
  const attempts = Number(await thief.run("attempts"));
  await soon(async () => expect(await thief.run("attempts")).toBeGreaterThan(attempts + 50));
  expect(await thief.run("stolen")).toEqual([]);
  await thief.session.send("Page.close");
});

test("typing and copying in a frame of another site", async () => {
  pages.set("/frame", `<body style="margin:0"><input value="old">`);
  const { hands, reports } = await openPage(`<iframe src="http://other.test:${port}/frame" style="border:0">`, "plain.test");
  await soon(() => {
    hands.dispatch(mouse("mouseMove", 20, 10));
    expect(reports).toContainEqual({ type: "cursor", cursor: "text" });
  });
  expect(await hands.perform({ kind: "type", x: 20, y: 10, text: "new" })).toEqual({ ok: true });
  for (const keys of ["Control+a", "Control+c"]) press(hands, keys);
  await soon(() => expect(reports).toContainEqual({ type: "copied", text: "new" }));
});

describe.concurrent("each in a page of its own:", () => {
  test("a loop that begins after a pause is ended too, and the page goes on", async () => {
    const { hands } = await openPage("");
    await hands.runScript({ script: "globalThis.kept = 1", world: "agent" });
    const script = "new Promise((resolve) => setTimeout(resolve)).then(() => { for (;;); })";
    expect(await hands.runScript({ script, world: "agent", timeoutMs: 500 })).toMatchObject({ timedOut: true });
    expect(await hands.runScript({ script: "kept", world: "agent" })).toEqual({ ok: true, result: 1 });
  });

  test("long work of the page's own goes on to its end, whatever waits for it", async () => {
    const { hands } = await openPage("");
    const work = "setTimeout(() => { for (const end = Date.now() + 5000; Date.now() < end;); document.title = 'Done'; }, 100)";
    await hands.runScript({ script: work, world: "agent" });
    expect(await hands.runScript({ script: "new Promise((resolve) => setTimeout(resolve, 300))", world: "agent", timeoutMs: 300 })).toMatchObject({ timedOut: true });
    expect(await hands.runScript({ script: "document.title", world: "agent" })).toEqual({ ok: true, result: "Done" });
  });

  test("leaving the page ends a running script; the next one runs in the new document", async () => {
    const { hands, session } = await openPage("");
    const running = hands.runScript({ script: "new Promise(() => {})", world: "agent" });
    await hands.runScript({ script: "1", world: "agent" });
    void session.send("Page.navigate", { url: `http://localhost:${port}/slow-200` });
    const next = hands.runScript({ script: "document.title", world: "agent" });
    expect(await running).toEqual({ ok: false, error: "The page was left before the script finished." });
    expect(await next).toEqual({ ok: true, result: "/slow-200" });
  });

  test("a click whose page then asks something has been done", async () => {
    const { hands, session } = await openPage(`<button onclick="alert('Sure?')">Ask</button>`);
    expect(await hands.perform({ kind: "click", x: 10, y: 10 })).toEqual({ ok: true });
    const script = { script: "1", world: "agent" } as const;
    expect(await hands.runScript({ ...script, timeoutMs: 50 })).toMatchObject({ timedOut: true, error: expect.stringContaining("dialog") });
    expect(await hands.perform({ kind: "click", x: 10, y: 10 })).toEqual({ ok: false, error: expect.stringContaining("dialog") });
    await session.send("Page.handleJavaScriptDialog", { accept: true });
    expect(await hands.runScript(script)).toEqual({ ok: true, result: 1 });
  });

  test.each([
    ["left", "The page was left before the input was finished.", "Page.navigate"],
    ["closed", expect.stringMatching(/closed|session/i), "Page.close"],
  ] as const)("typing ends with an error when the page is %s", async (_, error, method) => {
    const { hands, session, run } = await openPage("<textarea></textarea>");
    const typing = hands.perform({ kind: "type", x: 20, y: 10, text: "a long text that takes a while" });
    await soon(async () => expect(await run("document.querySelector('textarea').value")).not.toBe(""));
    if (method === "Page.close") await session.send(method);
    else await session.send(method, { url: `http://127.0.0.1:${port}/other` });
    expect(await typing).toEqual({ ok: false, error });
  });

  test("shortcuts, composition and clicks work as in any browser", async () => {
    const { hands, run } = await openPage(`<textarea id="area">one</textarea>`);
    click(hands, 20, 10);
    for (const keys of ["Control+a", "Control+c", "End", "Control+v", "x"]) press(hands, keys);
    await soon(async () => expect(await run("area.value")).toBe("oneonex"));
    for (const text of ["に", "にほ"]) hands.dispatch({ type: "composition", text, isFinal: false });
    hands.dispatch({ type: "composition", text: "日本", isFinal: true });
    press(hands, "Enter");
    hands.dispatch({ type: "insertText", text: "pasted" });
    await soon(async () => expect(await run("area.value")).toBe("oneonex日本\npasted"));
    press(hands, "Control+a");
    await soon(async () => expect(await run("area.value.slice(area.selectionStart, area.selectionEnd)")).toBe("oneonex日本\npasted"));
    press(hands, "Control+x");
    press(hands, "Control+z");
    await soon(async () => expect(await run("area.value")).toBe("oneonex日本\npasted"));
  });

  test("a page with only a stream open is quiet; one that loads is not", async () => {
    const { hands, run } = await openPage("<script>new EventSource('/stream'); fetch('/stream')</script>");
    expect(await hands.waitNetworkIdle(patienceMs, 50)).toEqual({ idle: true });
    // Quiet only for a moment.
    expect(await hands.waitNetworkIdle(0, patienceMs)).toEqual({ idle: false });
    await run("void (new Image().src = '/never?picture')");
    const answer = await vi.waitUntil(() => [...openAnswers].find(({ req }) => req.url === "/never?picture"), patienceMs);
    await soon(async () => expect(await hands.waitNetworkIdle(0, 0)).toEqual({ idle: false }));
    answer.end();
    expect(await hands.waitNetworkIdle(patienceMs, 50)).toEqual({ idle: true });
  });

  test("a request that a script leaves open doesn't count for ever", async () => {
    const { hands, run } = await openPage("");
    await run("void fetch('/never')");
    await soon(async () => expect(await hands.waitNetworkIdle(0, 0)).toEqual({ idle: false }));
    expect(await hands.waitNetworkIdle(patienceMs, 50)).toEqual({ idle: true });
  });

  test("title and address, also when the page changes them itself", async () => {
    const { reports, run, session } = await openPage("");
    await run("document.title = 'Second'; history.pushState(null, '', '/pushed')");
    await soon(() => expect(reports).toContainEqual({ type: "title", title: "Second" }));
    await session.send("Page.navigate", { url: `http://localhost:${port}/third` });
    await soon(() => expect(reports).toContainEqual({ type: "title", title: "/third" }));
    const titles = reports.flatMap((report) => (report.type === "title" ? report.title : []));
    expect(titles.slice(titles.indexOf("Start"))).toEqual(["Start", "Second", "/third"]);
    const addresses = reports.flatMap((report) => (report.type === "address" ? new URL(report.url).pathname : []));
    expect(addresses).toEqual([expect.stringMatching(/^\/page-/), "/pushed", "/third"]);
  });

  test("of a title that never rests, only a few and the last", async () => {
    const { reports, run } = await openPage("");
    await run("(async () => { for (let n = 0; n <= 1000; n++) await (document.title = `n${n}`); })()");
    await soon(() => expect(reports.at(-1)).toEqual({ type: "title", title: "n1000" }));
    expect(reports.length).toBeLessThan(50);
  });

  test("the context menu in a page that was written anew, whatever its fields are called", async () => {
    const { hands, reports, run } = await openPage("");
    await run(`document.open(); document.close(); document.body.innerHTML = \`
      <form style="position:absolute;top:0;width:100px;height:50px"><input name="matches" hidden></form>
      <svg style="position:absolute;top:100px"><a href="/there"><rect width="50" height="50" /></a></svg>\``);
    for (const [y, linkUrl] of [[20, ""], [120, `http://127.0.0.1:${port}/there`]] as const) {
      for (const type of ["mouseDown", "mouseUp"] as const) hands.dispatch(mouse(type, 20, y, "right"));
      await soon(() => expect(reports).toContainEqual(expect.objectContaining({ type: "context-menu", y, linkUrl })));
    }
  });

  test("cursor and context menu, unless the page has its own", async () => {
    const { hands, reports } = await openPage(`
      <a href="/there" style="position:absolute;top:0">A link</a><p style="position:absolute;top:30px;margin:0">Plain text</p>
      <iframe srcdoc="<html style='cursor:wait'>" style="position:absolute;top:100px;border:0"></iframe>
      <div style="position:absolute;top:300px;width:50px;height:50px" oncontextmenu="return false"></div>`);
    for (const [y, cursor] of [[10, "pointer"], [40, "text"], [150, "wait"], [320, "default"]] as const) {
      hands.dispatch(mouse("mouseMove", 20, y));
      await soon(() => expect(reports.at(-1)).toEqual({ type: "cursor", cursor }));
    }
    const menus = () => reports.filter(({ type }) => type === "context-menu");
    const inFrame = { type: "context-menu", x: 20, y: 150, linkUrl: "", isEditable: false, selectedText: "" };
    const onLink = { ...inFrame, y: 10, linkUrl: `http://127.0.0.1:${port}/there` };
    for (const y of [320, 150]) for (const type of ["mouseDown", "mouseUp"] as const) hands.dispatch(mouse(type, 20, y, "right"));
    await soon(() => expect(menus()).toEqual([inFrame]));
    for (const type of ["mouseDown", "mouseUp"] as const) hands.dispatch(mouse(type, 20, 10, "right"));
    await soon(() => expect(menus()).toEqual([inFrame, onLink]));
  });

  test("parts that are closed to scripts, also beside one that was moved out of the page", async () => {
    const { hands } = await openPage(`<closed-part></closed-part><closed-part></closed-part><script>
      customElements.define("closed-part", class extends HTMLElement {
        connectedCallback() { this.attachShadow({ mode: "closed" }).textContent = "inside"; }
      });</script>`);
    const script = `(async () => {
      const parts = [...document.querySelectorAll("closed-part")];
      document.implementation.createHTMLDocument().adoptNode(parts[0]);
      await daravorOpenParts(parts);
      return parts.map((part) => part.shadowRoot?.textContent ?? "");
    })()`;
    expect(await hands.runScript({ world: "agent", script, timeoutMs: 8000 })).toEqual({ ok: true, result: ["", "inside"] });
  });

  test("all that the page has drawn, without that it notices", async () => {
    const { hands, run } = await openPage(`<style>body { margin: 0 } main { height: 3000px } main::after { content: "per guest" }</style>
      <main></main><div style="height: 100px; overflow: auto; background: white"><p style="height: 900px">List</p></div><footer style="height: 500px; background: red"></footer>
      <script>scrollTo(0, 700); noticed = []; setTimeout(() => ["resize", "scroll"].map((type) => addEventListener(type, () => noticed.push(type))), 300)</script>`);
    await sleep(500);
    const kept = hands.drawn.keep();
    await hands.capture("jpeg");
    await kept;
    const layers = await hands.drawn.read(0.5);
    expect(layers).toContainEqual({ picture: expect.stringMatching(/^data:image\/png/), width: expect.any(Number), height: 3600, matrix: [1, 0, 0, 1, 0, -700], clip: null });
    expect(layers).toContainEqual(expect.objectContaining({ clip: expect.objectContaining({ top: 2300, height: 100 }) }));
    expect(await run("[scrollY, ...noticed]")).toEqual([700]);
    expect(await hands.drawn.read(0.5)).toEqual([]);
  });

  test("a picture of the page", async () => {
    const { hands } = await openPage("<body bgcolor=red>");
    expect(await hands.capture()).toEqual({ ok: true, dataUrl: expect.stringMatching(/^data:image\/png;base64,iVBOR/) });
  });
});
