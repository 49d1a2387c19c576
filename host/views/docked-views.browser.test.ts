import { mkdtempSync, readFileSync, readlinkSync, rmSync, symlinkSync } from "node:fs";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { pictureHeaderBytes, type DockedViewEvent, type DockedViewOperations } from "#common/operations/docked-view-operations.ts";
import type { PageWindow } from "../operations/operation-family.ts";
import { directorFamily } from "./director-family.ts";
import { dockedViewFamily } from "./docked-view-family.ts";
import { DockedViews } from "./docked-views.ts";

const folder = mkdtempSync(join(tmpdir(), "daravor-views-"));
const requests: string[] = [];
let server: Server;
let site: string;
let views: DockedViews;

const pages: Record<string, string> = {
  "/opener": `<title>Opener</title><a href="/popup" target="_blank" rel="opener" style="position:absolute;inset:0">open</a>
    <script>onmessage = ({ data }) => { document.title = "heard " + data; }</script>`,
  "/popup": `<title>Pop-up</title><script>opener.postMessage("hello", "*")</script>`,
  "/dialogs": `<title>Dialogs</title><script>setTimeout(() => { document.title = [prompt("Name?", "Ada"), prompt("Town?", "Rome"), confirm("Sure?")].join(); })</script>`,
  "/stubborn": `<script>setInterval(() => { for (let times = 0; times < 900; times += 1) alert("Stay!"); }, 1)</script>`,
  "/clinging": `<script>const ask = alert; onbeforeunload = () => { setInterval(() => ask("Stay!"), 1); }</script>`,
  "/form": `<body style="margin:0"><select style="height:120px;width:200px"><option>first<option>second</select>
    <iframe src="http://other.test:PORT/upload" style="position:absolute;left:300px;top:0;border:0"></iframe>
    <script>onmessage = ({ data }) => { document.title = data; }</script>`,
  "/upload": `<input type="file" style="width:200px;height:120px" onchange="
    files[0].text().then((text) => top.postMessage(files[0].name + ': ' + text, '*'))">`,
  "/bin": `<title>Bin</title><body style="margin:0;height:400px"><div style="height:100px"></div><script>
    document.querySelector("div").ondragover = (event) => event.preventDefault();
    document.querySelector("div").ondrop = (event) => {
      event.preventDefault();
      event.dataTransfer.files[0].text().then(async (text) => {
        await fetch("/taken", { method: "POST", body: text });
        document.title = text;
      });
    };
  </script>`,
  "/faulty": `<title>Faulty</title><link rel="stylesheet" href="/gone.css"><script>
    console.warn("%s %o", "Nearly", 3); fetch("/gone?try=1"); setTimeout(() => { throw new Error("Broken"); });
    document.title = [fetch, console.warn, XMLHttpRequest.prototype.send].every((own) => /native code/.test(own)) && !("toJSON" in fetch) ? "Own" : "Changed";
  </script>`,
  "/key": `<body style="font:20px monospace"><p id="key">Key: <b>hush-</b><i>4711</i></p><input id="field" value="hush-4711"><p id="open">open-4711</p>`,
  "/framed": `<iframe src="http://169.254.169.254/in-frame"></iframe>`,
  "/colours": `<body style="margin:0;height:100vh"><script>
    let step = 0;
    const next = () => {
      document.body.style.background = step === 40 ? "rgb(255,0,0)" : "rgb(0,0," + step * 5 + ")";
      if (step++ < 40) requestAnimationFrame(next);
    };
    onclick = next;
  </script>`,
};

function startViews(): DockedViews {
  return new DockedViews({
    profilesFolder: join(folder, "profiles"), downloadsFolder: join(folder, "downloads"),
    hideSecrets: (text) => text.replace(/hush-\d{4}/g, "•••"),
    // What got through to the blocked address would arrive at the test's own server.
    extraFlags: [`--host-resolver-rules=MAP *.test 127.0.0.1,MAP 169.254.169.254 127.0.0.1:${new URL(site).port}`],
  });
}

function openWindow(): { window: TestWindow; operations: DockedViewOperations } {
  const window = new TestWindow();
  return { window, operations: dockedViewFamily(views)(window) as DockedViewOperations };
}

async function open(path: string, partition = "") {
  const { window, operations } = openWindow();
  const opened = await operations.dockedViewOpen({
    url: path.startsWith("/") ? site + path : path, partition, allowPopups: true, width: 600, height: 400,
  });
  if (!opened.ok) throw new Error(opened.error);
  const { webContentsId } = opened;
  const run = async (script: string) => operations.dockedViewRunScript({ webContentsId, script, world: "page" });
  return { window, operations, webContentsId, run };
}

function click(operations: DockedViewOperations, webContentsId: number, x = 100, y = 100): void {
  const modifiers = { shift: false, control: false, alt: false, meta: false };
  for (const type of ["mouseDown", "mouseUp"] as const) {
    const event = { type, x, y, button: "left", heldButtons: 1, clickCount: 1, modifiers } as const;
    void operations.dockedViewInput({ webContentsId, event });
  }
}

beforeAll(async () => {
  server = createServer((request, response) => {
    const { url = "" } = request;
    const page = (pages[url] ?? "").replace("PORT", new URL(site).port);
    requests.push(url);
    response.setHeader("content-type", "text/html");
    if (url.startsWith("/gone")) response.statusCode = 404;
    if (url === "/sign-in") response.setHeader("set-cookie", "session=of-the-owner; HttpOnly");
    if (url === "/to-metadata") response.writeHead(302, { location: "http://169.254.169.254/redirected" });
    if (url === "/file") response.setHeader("content-disposition", "attachment; filename=\"..%2Fre:port.txt\"");
    response.end(url === "/who" ? request.headers.cookie ?? "nobody" : url === "/file" ? "figures" : page);
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  site = `http://shop.test:${(server.address() as AddressInfo).port}`;
  views = startViews();
});

afterAll(async () => {
  await views.close();
  server.closeAllConnections();
  server.close();
  rmSync(folder, { recursive: true, force: true });
});

test("a sign-in outlasts the last page and a restart, in its own partition alone", async () => {
  const first = await open("/sign-in", "persist:acct_ada");
  await first.window.event("did-stop-loading");
  await first.operations.nativeReleaseDetachedWebview(first.webContentsId);
  await first.window.event("destroyed");
  // The browser forgets a moment later.
  await sleep(500);
  const { window } = await open("/who", "persist:acct_ada");
  await window.event("did-navigate");
  await views.close();
  requests.length = 0;
  // What a crash leaves behind on a machine that has got another name since.
  symlinkSync("old-name-99999999", join(folder, "profiles/acct_ada/SingletonLock"));
  views = startViews();
  const whoIn = async (partition: string) => {
    const { window: shown, run } = await open("/who", partition);
    await shown.event("did-stop-loading");
    return run("document.body.textContent");
  };
  const partitions = ["persist:acct_ada", "persist:acct_bob", "guest"];
  const known = ["session=of-the-owner", "nobody", "nobody"].map((result) => ({ ok: true, result }));
  expect(await Promise.all(partitions.map(whoIn))).toEqual(known);
  expect(requests.filter((url) => url === "/who")).toHaveLength(3);
}, 60_000);

test("a new view can be sent elsewhere at once, and tells when its browser has crashed", async () => {
  const { window, operations, webContentsId } = await open("about:blank", "persist:acct_cleo");
  expect(await operations.dockedViewLoad({ webContentsId, url: `${site}/who` })).toEqual({ ok: true });
  const lock = readlinkSync(join(folder, "profiles/acct_cleo/SingletonLock"));
  process.kill(Number(/\d+$/.exec(lock)?.[0]), "SIGKILL");
  expect(await window.event("destroyed")).toEqual({ type: "destroyed", webContentsId, hasCrashed: true });
  await open("/who", "persist:acct_cleo");
});

test("a pop-up talks to its opener and outlives it in another window", async () => {
  const { window, operations, webContentsId } = await open("/opener");
  await window.event("did-stop-loading");
  click(operations, webContentsId);
  const popup = await window.event("popup");
  expect(popup).toMatchObject({ webContentsId, url: `${site}/popup`, partition: "" });
  await window.event("state", ({ state }) => state.title === "heard hello");
  await window.event("state", (event) => event.webContentsId === popup.popupId && event.state.title === "Pop-up");

  const other = openWindow();
  const adopted = await other.operations.dockedViewAdopt({ webContentsId: popup.popupId });
  expect(adopted).toMatchObject({ ok: true, state: { url: `${site}/popup`, title: "Pop-up" } });
  window.close();
  await window.event("destroyed", (event) => event.webContentsId === webContentsId);
  await other.operations.dockedViewRunScript({ webContentsId: popup.popupId, script: "close()", world: "page" });
  await other.window.event("destroyed");
});

test("of two pages in one window, both give pictures, whichever the owner watches", async () => {
  const { window, operations, webContentsId } = await open("/opener");
  await window.event("did-stop-loading");
  click(operations, webContentsId);
  const { popupId } = await window.event("popup");
  await operations.dockedViewAdopt({ webContentsId: popupId });
  const show = (id: number, visible: boolean) => operations.dockedViewShow({ webContentsId: id, visible, width: 600, height: 400, density: 1 });
  for (const [watched, hidden] of [[popupId, webContentsId], [webContentsId, popupId]] as const) {
    await show(hidden, false);
    await show(watched, true);
    await operations.dockedViewRunScript({ webContentsId: hidden, script: "document.body.append('hush-1234')", world: "page" });
    for (const id of [hidden, watched]) expect(await operations.dockedViewCapture({ webContentsId: id })).toMatchObject({ ok: true });
  }
});

test("dialogs wait for an answer", async () => {
  const { window, operations, webContentsId } = await open("/dialogs");
  expect(await window.event("dialog")).toMatchObject({ kind: "prompt", message: "Name?", defaultText: "Ada" });
  await operations.dockedViewAnswerDialog({ webContentsId, accept: true, promptText: "Grace" });
  await window.event("dialog", ({ message }) => message === "Town?");
  // The agent asks its owner first.
  await operations.dockedViewKeepDialog({ webContentsId });
  await sleep(3200);
  await operations.dockedViewAnswerDialog({ webContentsId, accept: true });
  await window.event("dialog", ({ kind }) => kind === "confirm");
  // Nobody answers, and the page goes on all the same.
  await window.event("state", ({ state }) => state.title === "Grace,Rome,false");
});

test.each(["/stubborn", "/clinging"])("%s keeps opening dialogs and can be left, and the next page may open its own", async (path) => {
  const { window, operations, webContentsId } = await open(path);
  await window.event(path === "/stubborn" ? "dialog" : "did-stop-loading");
  expect(await operations.dockedViewLoad({ webContentsId, url: `${site}/dialogs` })).toEqual({ ok: true });
  await window.event("dialog", ({ message }) => message === "Name?");
});

test("forms take a choice from a list by mouse, and files into a frame of another site", async () => {
  const { window, operations, webContentsId, run } = await open("/form");
  await window.event("did-stop-loading");
  click(operations, webContentsId);
  await until(async () => ((await run("Boolean(document.querySelector('select:open'))")) as { result: boolean }).result, "the list");
  click(operations, webContentsId, 50, 160);
  await until(async () => ((await run("document.querySelector('select').value")) as { result: string }).result === "second", "the choice");

  click(operations, webContentsId, 350, 60);
  expect(await window.event("file-chooser")).toMatchObject({ allowsMultiple: false });
  const files = [{ name: "../no/te.txt", base64: Buffer.from("für dich").toString("base64") }];
  expect(await operations.dockedViewChooseFiles({ webContentsId, files })).toEqual({ ok: true });
  await window.event("state", ({ state }) => state.title === "_no_te.txt: für dich");
});

test("a watched page leaves full screen by Escape, and hears at once that it may not notify", async () => {
  const { window, operations, webContentsId, run } = await open(`${site.replace("shop.test", "localhost")}/opener`);
  await window.event("did-stop-loading");
  await operations.dockedViewShow({ webContentsId, visible: true, width: 600, height: 400, density: 1 });
  expect(await run("Promise.race([Notification.requestPermission(), new Promise((done) => setTimeout(done, 3000, 'silence'))])")).toEqual({ ok: true, result: "denied" });
  const isFull = () => run("document.fullscreenElement !== null");
  await operations.dockedViewRunScript({ webContentsId, script: "document.body.requestFullscreen()", world: "page", hasUserGesture: true });
  await vi.waitFor(async () => expect(await isFull()).toMatchObject({ result: true }));
  const modifiers = { shift: false, control: false, alt: false, meta: false };
  const key = { key: "Escape", code: "Escape", keyCode: 27, location: 0, isRepeat: false, modifiers };
  for (const type of ["keyDown", "keyUp"] as const) await operations.dockedViewInput({ webContentsId, event: { type, ...key } });
  await vi.waitFor(async () => expect(await isFull()).toMatchObject({ result: false }));
  window.close();
  await window.event("destroyed");
});

test("files that are dropped on a page get to what takes them, and never take its place", async () => {
  const { window, operations, webContentsId, run } = await open("/bin");
  await window.event("did-stop-loading");
  const drop = (y: number, text: string) =>
    operations.dockedViewDropFiles({ webContentsId, x: 50, y, files: [{ name: "bill.txt", base64: Buffer.from(text).toString("base64") }] });
  expect(await drop(300, "nowhere")).toEqual({ ok: true });
  // What comes of a step of the agent still waits, but this is the owner's own deed.
  const sending = views.find(webContentsId)?.hands.sending;
  await sending?.begin();
  sending?.release(true);
  expect(await drop(50, "€ 8")).toEqual({ ok: true });
  await window.event("state", ({ state }) => state.title === "€ 8");
  expect(await run("location.pathname")).toEqual({ ok: true, result: "/bin" });
});

test("downloads get a safe name and overwrite nothing", async () => {
  const paths = [];
  for (const copy of ["_re_port.txt", "_re_port (1).txt"]) {
    const { window, operations, webContentsId } = await open("/opener");
    expect(await operations.dockedViewLoad({ webContentsId, url: `${site}/file` })).toMatchObject({ ok: false });
    const { path } = await window.event("download", ({ state }) => state === "completed");
    expect(path).toBe(join(folder, "downloads", copy));
    paths.push(path);
  }
  expect(paths.map((path) => readFileSync(path, "utf8"))).toEqual(["figures", "figures"]);
});

test("no page, frame or redirect gets to a blocked address", async () => {
  const { window, operations, webContentsId } = await open("/framed");
  await window.event("did-stop-loading");
  const redirected = await operations.dockedViewLoad({ webContentsId, url: `${site}/to-metadata` });
  expect(redirected).toEqual({ ok: false, error: expect.stringContaining("Cloud metadata") });
  await window.event("did-fail-load", ({ url }) => url === "http://169.254.169.254/redirected");
  for (const url of ["file:///etc/passwd", "javascript:alert(1)", "data:text/html,x", "chrome://version"]) {
    expect(await operations.dockedViewLoad({ webContentsId, url })).toMatchObject({ ok: false });
  }
  expect(requests).not.toContain("/in-frame");
  expect(requests).not.toContain("/redirected");
});

test("a site that speaks no https leaves no failed attempt in the history, which begins with the first page", async () => {
  const { window, operations, webContentsId, run } = await open("/opener");
  await window.event("did-stop-loading");
  const secureUrl = `${site.replace("http:", "https:")}/colours`;
  expect(await operations.dockedViewLoad({ webContentsId, url: secureUrl })).toEqual({ ok: false, error: expect.stringContaining("ERR_SSL_PROTOCOL_ERROR") });
  await operations.dockedViewLoad({ webContentsId, url: `${site}/colours` });
  for (const [step, path] of [["back", "/opener"], ["forward", "/colours"], ["back", "/opener"]] as const) {
    // Just after a page has arrived, the browser knows of no history.
    await until(async () => (await operations.dockedViewHistory({ webContentsId, step })).ok, step);
    await until(async () => (await run("location.href") as { result?: unknown }).result === site + path, path);
  }
  expect(await operations.dockedViewHistory({ webContentsId, step: "back" })).toEqual({ ok: false, error: "There is no page to go back to." });
});

test("pictures have the view's size, and the last one shows the last state", async () => {
  const { window, operations, webContentsId } = await open("/colours");
  const reader = await open("/opener");
  window.onPicture = (picture) => {
    const drawn = { webContentsId, picture: Buffer.from(picture).readUInt32BE(4) };
    setTimeout(() => void operations.dockedViewPictureDrawn(drawn), 60);
  };
  await operations.dockedViewShow({ webContentsId, visible: true, width: 431, height: 287, density: 1 });
  await until(() => window.pictures.length > 0, "the first picture");
  click(operations, webContentsId);

  const look = async () => {
    const message = Buffer.from(window.pictures.at(-1) ?? []);
    const header = [message.readUInt32BE(0), message.readUInt32BE(4), message.readFloatBE(8), message.readFloatBE(12)];
    return { header, result: await readPicture(reader, `data:image/jpeg;base64,${message.toString("base64", pictureHeaderBytes)}`) };
  };
  const { header } = await until(async () => {
    const seen = await look();
    return seen.result[2] === 254 && seen;
  }, "the red page");
  expect(header).toEqual([webContentsId, window.pictures.length, 431, 287]);
});

test("on a dense screen a page shows all its points once it rests, and the agent's screenshots stay as large as the page", async () => {
  const { window, operations, webContentsId, run } = await open("/opener");
  const reader = await open("/opener");
  await window.event("did-stop-loading");
  for (const density of [2, 1, 1.5]) {
    window.pictures.length = 0;
    await operations.dockedViewShow({ webContentsId, visible: true, width: 400, height: 300, density });
    await until(async () => {
      const [width = 0, height = 0] = await readPicture(reader, `data:image/jpeg;base64,${Buffer.from(window.pictures.at(-1) ?? []).toString("base64", pictureHeaderBytes)}`);
      return width === 400 * density && Math.abs(height - 300 * density) <= 2 * density;
    }, `a picture of density ${density}`);
    // The picture may be older than what the page knows of its new screen.
    await vi.waitFor(async () => expect(await run("devicePixelRatio")).toEqual({ ok: true, result: density }));
    const screenshot = await operations.dockedViewCapture({ webContentsId });
    if (!screenshot.ok) throw new Error(screenshot.error);
    expect((await readPicture(reader, screenshot.dataUrl))[0]).toBe(400);
  }
});

/** Its width and height, and the colour of one point. */
async function readPicture({ run }: Pick<Awaited<ReturnType<typeof open>>, "run">, dataUrl: string): Promise<number[]> {
  const reply = await run(`(async () => {
    const bitmap = await createImageBitmap(await (await fetch("${dataUrl}")).blob());
    const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext("2d");
    context.drawImage(bitmap, 0, 0);
    return [bitmap.width, bitmap.height, ...context.getImageData(200, 100, 1, 1).data];
  })()`);
  return reply.ok ? (reply.result as number[]) : [];
}

test.each(["persist:../other", "persist:", "persist:A", "persist:a/b", "a/../b", "persist:a\0"])("refuses the partition %j", async (partition) => {
  await expect(open("/opener", partition)).rejects.toThrow("can't be the name of a partition");
});

test("a window that opens after the browser was installed has docked views", async () => {
  vi.stubEnv("DARAVOR_CHROMIUM", "/nowhere/chromium");
  const { operations } = openWindow();
  expect(Object.keys(operations)).toEqual(["dockedViewStatus"]);
  expect(await operations.dockedViewStatus()).toMatchObject({ available: false });
  vi.unstubAllEnvs();
  expect(openWindow().operations.dockedViewOpen).toBeDefined();
});

/** A window of the studio that remembers what the host told and sent it. */
class TestWindow implements PageWindow {
  readonly id = "test";
  readonly events: DockedViewEvent[] = [];
  readonly pictures: Uint8Array[] = [];
  readonly #closedListeners = new Set<() => void>();
  onPicture: (picture: Uint8Array) => void = () => {};

  sendEvent: PageWindow["sendEvent"] = (name, detail) => {
    if (name === "onDockedViewEvent") this.events.push(detail as DockedViewEvent);
  };

  sendPicture(picture: Uint8Array): boolean {
    this.pictures.push(picture);
    this.onPicture(picture);
    return true;
  }

  onClosed(listener: () => void): () => void {
    this.#closedListeners.add(listener);
    return () => void this.#closedListeners.delete(listener);
  }

  close(): void {
    for (const listener of [...this.#closedListeners]) listener();
  }

  /** The first event of this type that fits, whether it comes later or was there before. */
  event<Type extends DockedViewEvent["type"]>(
    type: Type, fits: (event: DockedViewEvent & { type: Type }) => boolean = () => true,
  ): Promise<DockedViewEvent & { type: Type }> {
    const isMeant = (event: DockedViewEvent): event is DockedViewEvent & { type: Type } =>
      event.type === type && fits(event as DockedViewEvent & { type: Type });
    return until(() => this.events.find(isMeant), `the event ${type}`);
  }
}

async function until<Value>(look: () => Value | Promise<Value>, what: string): Promise<NonNullable<Exclude<Value, false>>> {
  // A browser's first page alone may take ten seconds on a busy machine.
  for (const deadline = Date.now() + 20_000; Date.now() < deadline; await sleep(20)) {
    const value = await look();
    if (value) return value as NonNullable<Exclude<Value, false>>;
  }
  throw new Error(`Waited in vain for ${what}.`);
}

test("a page's faults are recorded once each, with their files, and its own functions stay as they are", async () => {
  const { operations, webContentsId, run } = await open("/faulty");
  const read = () => operations.dockedViewRunScript({ webContentsId, script: "__vyraDevTools", world: "agent" });
  await vi.waitFor(async () => expect(await read()).toMatchObject({ ok: true, result: {
    consoleLogs: [`[warn] ${site}/faulty:2 Nearly 3`],
    exceptions: [`${site}/faulty:2 Uncaught Error: Broken`],
    networkCalls: expect.arrayContaining([
      expect.objectContaining({ method: "GET", url: `${site}/gone.css`, status: 404, ok: false }),
      expect.objectContaining({ method: "GET", url: `${site}/gone?try=1`, status: 404, ok: false }),
    ]),
  } }));
  expect(await run("document.title")).toEqual({ ok: true, result: "Own" });
});

test("a page of this computer loads again once what it is made of has changed, but not in the midst of a step, and for a note not over the owner's words", async () => {
  const address = `http://localhost:${new URL(site).port}/faulty`;
  const loads = () => requests.filter((url) => url === "/faulty").length;
  const before = loads();
  const { window, operations, webContentsId, run } = await open(address);
  await window.event("did-stop-loading");
  const [view] = views.at(address.replace("localhost", "127.0.0.1"));
  const change = async (name: string, isNote?: boolean) => {
    await vi.waitFor(async () => expect(await run("document.readyState")).toMatchObject({ result: "complete" }));
    const now = Date.now();
    await view?.renew((path) => (path === name ? now : undefined), isNote);
  };
  const haveLoaded = (count: number) => vi.waitFor(() => expect(loads() - before).toBe(count), 5000);
  await change("/popup");
  await haveLoaded(1);
  await change("/gone.css");
  await haveLoaded(2);

  await view?.hands.sending.begin();
  const waiting = change("/faulty");
  await sleep(400);
  expect(loads() - before).toBe(2);
  view?.hands.sending.release();
  await waiting;
  await haveLoaded(3);

  await change("/popup");
  void operations.dockedViewInput({ webContentsId, event: { type: "insertText", text: "Tea" } });
  await change("/faulty", true);
  await run(`document.body.innerHTML = '<form method="post" action="/faulty">'; document.forms[0].submit()`);
  await change("/faulty");
  await sleep(400);
  expect(loads() - before).toBe(4);
});

test("no secret can be read in a picture, however the page writes it", async () => {
  const { window, operations, webContentsId, run } = await open("/key");
  await window.event("did-stop-loading");
  const capture = async (change: string) => {
    await run(change);
    return operations.dockedViewCapture({ webContentsId });
  };
  const shown = await capture("0");
  expect(shown.ok).toBe(true);
  expect(await capture("document.querySelector('i').textContent = document.querySelector('i').textContent.replace('4711', '1234'); field.value = 'hush-1234'")).toEqual(shown);
  expect(await capture("document.getElementById('open').textContent = 'open-1234'")).not.toEqual(shown);
  expect(await run("document.querySelectorAll('[style*=security]').length")).toEqual({ ok: true, result: 0 });
});

test("keeps every request away from a live server while an app is tested, and only then", async () => {
  const { port } = new URL(site);
  const live = `http://www.live.test:${port}/order`;
  const { window, webContentsId, operations, run } = await open("/opener", "persist:tested");
  const guard = directorFamily(views)(window).browserSetDirectorNetworkGuard;
  const arrived = () => requests.filter((url) => url.startsWith("/order")).length;
  const send = async () => {
    const before = arrived();
    await run(`fetch("${live}", { method: "POST", mode: "no-cors" }).catch(() => {}).then(() => 0)`);
    await run(`new Promise((done) => { const image = new Image(); image.onload = image.onerror = () => done(0); image.src = "${live}?image"; })`);
    return arrived() - before;
  };
  const isThere = (page: typeof run) => vi.waitFor(async () => expect(await page("location.pathname")).toMatchObject({ result: "/opener" }));
  await isThere(run);
  expect(await send()).toBe(2);
  await guard?.({ localTestQaActive: true, blockedProductionHosts: ["live.test"], allowedLocalOrigin: site });
  expect(await send()).toBe(0);
  expect(await operations.dockedViewLoad({ webContentsId, url: live })).toMatchObject({ ok: false, error: expect.stringContaining("stays closed here") });
  expect(await operations.dockedViewLoad({ webContentsId, url: `${site}/opener` })).toMatchObject({ ok: true });
  const count = arrived();
  window.close();
  const later = await open("/opener", "persist:tested");
  await isThere(later.run);
  await later.run(`fetch("${live}", { method: "POST", mode: "no-cors" }).then(() => 0)`);
  expect(arrived()).toBe(count + 1);
});
