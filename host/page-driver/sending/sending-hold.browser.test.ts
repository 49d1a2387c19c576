/*
 * Opens pages in a real browser against one local server and checks which of their requests wait
 * for a yes, which leave at once, and what a no does. A test usually begins a hold on a page, lets
 * something happen there, takes what waits with `next`, answers it, and then looks at what the
 * server has noted in `received` or `messages`. Browser, server, page contents and cookies are
 * shared by all tests, so many take a host of their own and empty `received` before the part that
 * counts. Some build on earlier ones, as with the service worker of shop.test, so their order
 * matters.
 */
import { createHash } from "node:crypto";
import { createSocket } from "node:dgram";
import { existsSync, mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Duplex } from "node:stream";
import { setTimeout as sleep } from "node:timers/promises";
import { afterAll, afterEach, beforeAll, describe, expect, test, vi } from "vitest";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import type { PageWindow } from "../../operations/operation-family.ts";
import type { DockedView } from "../../views/docked-view.ts";
import { DockedViews } from "../../views/docked-views.ts";
import { hitsControl } from "../hits-control.ts";
import type { SendingHold } from "./sending-hold.ts";

/**
 * What a test holds of one tab, as `pageOf` puts it together. `run` and `isAt` work on whatever
 * document the tab shows by then, so the same object stays usable after the tab has gone on to
 * another page.
 */
interface OpenPage {
  view: DockedView;
  /**
   * The same object as `view.hands.sending`. It belongs to the tab and not to the document, so a
   * hold that has begun outlasts a change of page.
   */
  sending: SendingHold;
  /** In the page's own world. */
  run(script: string): Promise<unknown>;
  /** Waits until it shows all of this page. */
  isAt(path: string): Promise<void>;
}

/**
 * Made as the module loads, since `beforeAll` needs it for the profiles and the downloads.
 * Downloads land directly in it, which is why the test of saved files looks for "report.txt" here.
 */
const folder = mkdtempSync(join(tmpdir(), "daravor-sending-"));
/**
 * Stands in for the studio's window and shows nothing. `onClosed` has to give back a function, as
 * it stands for taking the listener away again.
 */
const window: PageWindow = { id: "main", sendEvent: () => {}, sendPicture: () => true, onClosed: () => () => {} };
/**
 * Bodies by path alone, without the host: "/next" is the same page at every site until another
 * test sets it anew. The server looks here as each request comes, so a page can still be set after
 * its tab was opened, as long as that is before somebody asks for it.
 */
const pages = new Map<string, string>();
/** Written as "POST shop.test/order". */
const received: string[] = [];
/**
 * The referer of the latest request for "host/path?query", without the method. A request that came
 * without one leaves `undefined`.
 */
const cameFrom = new Map<string, string | undefined>();
/**
 * One browser for all tests, set in `beforeAll`. Nothing may use it while the tests are merely
 * being collected, as in the tables of `test.each`.
 */
let views: DockedViews;
/**
 * Known only once the server listens. The browser's flags contain it, so the browser has to start
 * after that.
 */
let port = 0;

/**
 * Node hands a socket over for good once it is upgraded, and closing the server doesn't end it.
 * They are kept here so that `afterAll` can.
 */
const openSockets = new Set<Duplex>();
/** Through all of them. */
const messages: string[] = [];

/**
 * Notes each request before it decides on an answer, so one that is led on counts as well. The
 * redirects come first, and any path that nobody has set still gets a 200, so that a fetch which
 * arrives also succeeds in the page.
 */
const server = createServer(({ method, url = "/", headers }, response) => {
  const [host = ""] = (headers.host ?? "").split(":");
  received.push(`${method} ${host}${url}`);
  cameFrom.set(`${host}${url}`, headers.referer);
  // The base only makes the address complete enough to be read; nothing but path and query is used
  // of it.
  const { pathname, searchParams } = new URL(url, "http://any.test");
  const { origin = "" } = headers;
  // The origin is given back by name because browsers refuse "*" for requests with cookies.
  // "x-key" is the one extra header that another site's page may send here. No methods are named,
  // so across sites GET, HEAD and POST get through and a PATCH would not.
  response.setHeaders(new Map([["access-control-allow-origin", origin], ["access-control-allow-headers", "x-key"], ["access-control-allow-credentials", "true"]]));
  if (pathname === "/out") return void response.writeHead(302, { location: searchParams.get("to") ?? "/" }).end();
  // Unlike "/out", this address doesn't say where it leads. The test on links that lead elsewhere
  // needs such a one.
  if (pathname === "/x/Zk3") return void response.writeHead(302, { location: "/orders/88/cancel?sure=1" }).end();
  // A 307 keeps method and body: a POST to "/sent-on?to=/paid" arrives as "POST shop.test/paid",
  // where a 302 would have made a GET of it.
  if (pathname === "/sent-on") return void response.writeHead(307, { location: searchParams.get("to") ?? "/" }).end();
  // Judged by path and query together, and the first match wins: "/payout?callback=x" comes as a
  // script, "/new/lamp.png?w=90" and "/thumbs/4" as pictures, and the rest as pages. A script's
  // name has to end the whole address, unless "callback" stands in it.
  const type = /\.js$|callback/.test(url) ? "text/javascript" : /thumbs|png/.test(url) ? "image/svg+xml" : "text/html";
  if (pathname.startsWith("/lasting/")) response.setHeader("last-modified", "Mon, 05 Jan 2026 08:00:00 GMT");
  // A picture has to be a real one, as with an empty body the image would fire `onerror`, and the
  // tests would read that as "held back".
  const picture = `<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>`;
  // What a test has set for the path goes before the little picture. Everything else gets an empty
  // body of its type.
  response.setHeader("content-type", type).end(pages.get(pathname) ?? (type.startsWith("image") ? picture : ""));
});

// Node sends requests for a socket here and not to the handler above, so they are noted
// separately, with "OPEN" in place of the method. The host stays as it came.
server.on("upgrade", ({ headers, url }, socket) => {
  received.push(`OPEN ${headers.host}${url}`);
  // The handshake of the WebSocket standard: the client's key with the standard's fixed text
  // behind it, hashed with SHA-1 and written in base64. Without the right value the browser
  // refuses the connection.
  const accept = createHash("sha1").update(`${headers["sec-websocket-key"]}258EAFA5-E914-47DA-95CA-C5AB0DC85B11`).digest("base64");
  // Without a listener for errors, a connection that breaks off would throw in the test process
  // and end the run.
  openSockets.add(socket.on("error", () => {}).on("data", readMessages));
  // This is all that the server ever writes to a socket. It answers neither messages nor a
  // farewell, so what a page learns of its socket afterwards doesn't come from here.
  socket.write(`HTTP/1.1 101 Switching Protocols\r\nUpgrade: websocket\r\nConnection: Upgrade\r\nSec-WebSocket-Accept: ${accept}\r\n\r\n`);
});

/** Short texts, as browsers send them, and the words with which they end a connection. */
function readMessages(data: Buffer): void {
  // One chunk may hold several frames, so it goes on from frame to frame. Six bytes come before
  // each text: two of head and four of key, as a browser has to mask what it sends. This reads
  // frames that lie whole in one chunk and whose length fits into the second byte, which means up
  // to 125 bytes.
  for (let at = 0; at + 6 <= data.length; ) {
    // The highest bit of this byte says that the frame is masked, so only the lower seven are the
    // length: 0x85 stands for five bytes.
    const length = (data[at + 1] ?? 0) & 127;
    const key = data.subarray(at + 2, at + 6);
    // Each byte is masked with one of the four key bytes in turn, and doing the same once more
    // brings back the text. `index` starts anew with each frame, as each has its own key.
    const text = Buffer.from(data.subarray(at + 6, at + 6 + length).map((byte, index) => byte ^ (key[index % 4] ?? 0))).toString();
    const kind = (data[at] ?? 0) & 15;
    // Kind 1 is text and 8 an end. The end's content starts with a code of two bytes, so
    // `close(4000, "left")` has length 6 and the last four signs are the words. An end with a code
    // alone has length 2 and is left out, also because `slice(-0)` would give everything. Binary
    // frames are passed over.
    if (kind === 1 || (kind === 8 && length > 2)) messages.push(kind === 1 ? text : text.slice(-(length - 2)));
    at += 6 + length;
  }
}

beforeAll(async () => {
  // Port 0 lets the system choose a free one, and the address keeps the server to this machine.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  ({ port } = server.address() as AddressInfo);
  // All names under ".test" lead to the one server, whatever port the address means. Service
  // workers and caches exist only where the browser considers a site secure, so tests that need
  // them have to use shop.test or notes.test, the two that are named here.
  const extraFlags = [`--host-resolver-rules=MAP *.test 127.0.0.1:${port}`, "--unsafely-treat-insecure-origin-as-secure=http://shop.test,http://notes.test"];
  views = new DockedViews({ profilesFolder: join(folder, "profiles"), downloadsFolder: folder, extraFlags });
});

// The browser goes first, since it still writes into the folder while it runs. Then the upgraded
// sockets are cut, which closing the server wouldn't do, and the folder goes last, with some
// retries in case a file is still in use.
afterAll(async () => {
  await views.close();
  for (const socket of openSockets) socket.destroy();
  server.close();
  rmSync(folder, { recursive: true, force: true, maxRetries: 3 });
});

/** A busy machine takes long to open a page. */
const patience = { timeout: 20_000, interval: 10 };

/**
 * The holds that `afterEach` has to end. `openPage` adds its own; a test that opens a tab through
 * `views.open` and holds it has to end that hold itself or add it here.
 */
const opened: SendingHold[] = [];
/** Else a test that is tried again would meet what its first try still holds. */
afterEach(() => {
  // `splice(0)` empties the list as it gives it back, so each hold is ended here once. `received`
  // isn't emptied here, unlike `messages`, so a test that counts requests has to do that itself.
  for (const sending of opened.splice(0)) sending.end();
  messages.length = 0;
});

/**
 * Opens a tab with this markup and comes back once it has loaded completely. Requests that its
 * scripts send may still be under way then, so tests that depend on those wait for them as well.
 */
async function openPage(html: string, host = "shop.test"): Promise<OpenPage> {
  // Nothing is ever taken out of `pages`, and each call adds a path, so the number is new each
  // time and no two pages share an address.
  const path = `/page-${pages.size}`;
  pages.set(path, `<!doctype html><body style="margin:0">${html}`);
  const view = await views.open(window, { url: `http://${host}${path}`, partition: "", allowPopups: true, width: 600, height: 400 });
  if (!view.ok) throw new Error(view.error);
  const page = pageOf(views.find(view.webContentsId));
  opened.push(page.sending);
  await page.isAt(path);
  return page;
}

/**
 * Takes `undefined` as well, so that the result of `views.find` can be handed over as it is, and a
 * tab that is gone fails here with a clear message.
 */
function pageOf(view: DockedView | undefined): OpenPage {
  if (!view) throw new Error("The page is gone.");
  // A script that fails rejects here with its own error. A promise in the page is waited for, so
  // `run(send("/order"))` gives "sent" or "held back". That is why tests write `void` before
  // something that can't end until they have answered.
  const run = async (script: string) => {
    const reply = await view.hands.runScript({ script, world: "page" });
    if (!reply.ok) throw new Error(reply.error);
    return reply.result;
  };
  // Compares path and state in one text, such as "/nextcomplete", so a page that is still loading
  // doesn't pass. Host and query don't count. A script that fails because the page is just
  // changing only leads to another try.
  const isAt = (path: string) => vi.waitFor(async () => expect(await run("location.pathname + document.readyState")).toBe(`${path}complete`), patience);
  return { view, sending: view.hands.sending, run, isAt };
}

/**
 * Gives the text of a script and sends nothing itself; `options` is text as well. A fetch succeeds
 * with whatever status comes, so "sent" means that an answer arrived, and "held back" that the
 * browser ended the request with an error.
 */
const send = (address: string, options = `{ method: "POST" }`) => `fetch("${address}", ${options}).then(() => "sent", () => "held back")`;

/** As the owner does. */
function pressIn({ view }: Pick<OpenPage, "view">, y: number): void {
  // 20 from the left lies within the buttons, which stand at the left edge and are 100 wide, so
  // `y` alone chooses what is hit. This goes through `dispatch`, as the owner's own input, while
  // the presses that are to be judged go through `hands.perform` or a script.
  const press = { x: 20, y, button: "left", clickCount: 1, modifiers: { shift: false, control: false, alt: false, meta: false } } as const;
  view.hands.dispatch({ ...press, type: "mouseDown", heldButtons: 1 });
  view.hands.dispatch({ ...press, type: "mouseUp", heldButtons: 0 });
}

/**
 * Wants the whole line, with method, host and query. It passes at once if that stood there before,
 * so `received` has to be emptied first where only a new arrival counts.
 */
function soonReceived(request: string): Promise<void> {
  return vi.waitFor(() => expect(received).toContain(request), patience);
}

// All cases share one page, and what that sent as it loaded is what they are measured against. It
// is opened once, as each case begins a hold of its own and ends it afterwards.
describe("after a press in a page", () => {
  let page: OpenPage;
  beforeAll(async () => {
    // Shown in the frame of bank.test, which stands 300 from the top, so a click at 320 meets this
    // button.
    pages.set("/pay", `<body style="margin:0"><button style="width:100px;height:40px" onclick="fetch('/paid?n=1')">Pay`);
    // The other tab of the same site. It stays open for all cases and fetches any address that it
    // hears on the channel. Its empty icon keeps the browser from asking for "/favicon.ico" on its
    // behalf.
    await openPage(`<link rel=icon href=data:,><script>new BroadcastChannel("all").onmessage = ({ data }) => fetch(data)</script>`);
    // What it sends here sets its habits. "/api/alive" goes out twice with the same body and later
    // passes unasked, while "/api/lamps" goes out once and waits even when it comes again
    // unchanged. "words" and "do" are empty here, so that a case can fill them.
    page = await openPage(`
      <style>a, button, iframe { position: absolute; left: 0; width: 100px; height: 40px; border: 0 }</style>
      <a href="/terms?id=1">Terms</a>
      <form action="/booked"><button style="top:100px">Next</button></form>
      <button style="top:200px" onclick="Object.assign(document.createElement('a'), { href: '/made' }).click()">More</button>
      <iframe src="http://bank.test/pay" style="top:300px"></iframe>
      <img src="/thumbs/first?w=60">
      <script>
        fetch("/api/lamps", { method: "POST", body: '{"do":"show","words":"","page":1}' });
        for (const n of [1, 2]) fetch("/api/alive", { method: "POST", body: '{"who":"ana"}' });
        fetch("/unread?since=1");
        fetch("/rooms?page=1&do=");
        navigator.sendBeacon("/alive", new Blob(['{"n":1}'], { type: "application/json" }));
      </script>`);
    // The beacon and the icon come after the page has loaded. Were they still on their way when a
    // case empties `received`, they would turn up in a list that is expected to stay empty.
    await soonReceived("POST shop.test/alive");
    await soonReceived("GET shop.test/favicon.ico");
    // Makes the owner known at mail.test. The beacon there then counts as "script", while the one
    // to stats.test, which has no cookie, counts as "counter". A cookie for use across sites has
    // to be a secure one, hence the https.
    await page.view.session.send("Network.setCookie", { url: "https://mail.test/", name: "who", value: "ana", secure: true, sameSite: "None" });
  });
  // The general clean-up knows this page only until after the first case, since it empties its
  // list. The later cases need this one.
  afterEach(() => page.sending.end());

  const picture = (address: string) => `Object.assign(new Image(), { src: "${address}" })`;
  const script = (address: string) => `document.head.append(Object.assign(document.createElement("script"), { src: "${address}" }))`;
  // Gives back a function instead of clicking at once: the table is built while the tests are
  // collected, when `page` isn't there yet.
  const click = (y: number) => () => page.view.hands.perform({ kind: "click", x: 20, y });

  // Each row has a name, what happens, and the fields that matter of the request that should wait.
  // Many differ in one thing from what the page did as it loaded: "/rooms?page=1&do=" was sent
  // with nothing behind "do", so "do=leave" waits. Files show as name and size: "äöü" takes six
  // bytes, which gives "plan.txt (6 bytes)", encoded like the other fields.
  test.each<[string, string | (() => Promise<unknown>), Partial<HeldRequest>]>([
    ["a fetched address", `fetch("/list?page=2")`, { method: "GET", url: "http://shop.test/list?page=2", body: "", cause: "script" }],
    ["a search", `fetch("/api/search", { method: "POST", body: '{"words":"tea"}' })`, { method: "POST", body: '{"words":"tea"}', cause: "script" }],
    ["the same once more", `fetch("/api/lamps", { method: "POST", body: '{"do":"show","words":"","page":1}' })`, { cause: "script" }],
    ["the same with another number", `fetch("/api/lamps", { method: "POST", body: '{"do":"show","words":"","page":400}' })`, { cause: "script" }],
    ["the same with something where nothing stood", `fetch("/api/lamps", { method: "POST", body: '{"do":"show","words":"DE02 1203","page":1}' })`, { cause: "script" }],
    ["an address with something where nothing stood", `fetch("/rooms?page=1&do=leave")`, { url: "http://shop.test/rooms?page=1&do=leave" }],
    ["the same place, but another deed", `fetch("/api/lamps", { method: "POST", body: '{"do":"take","words":"","page":1}' })`, { cause: "script" }],
    ["what only pretends to be a picture", picture("/payout?to=x"), { method: "GET", url: "http://shop.test/payout?to=x" }],
    ["what only pretends to be a script", script("/payout?callback=x"), { url: "http://shop.test/payout?callback=x" }],
    ["a stream", `new EventSource("/news?do=x")`, { url: "http://shop.test/news?do=x" }],
    ["a frame", `document.body.append(Object.assign(document.createElement("iframe"), { src: "/order", hidden: true }))`, { url: "http://shop.test/order", cause: "script" }],
    ["a worker of the page", `new Worker(URL.createObjectURL(new Blob(["fetch('http://shop.test/go', { method: 'POST' })"])))`, { url: "http://shop.test/go" }],
    ["a beacon", `navigator.sendBeacon("/go", "n=1")`, { method: "POST", body: "n=1", cause: "script" }],
    ["a counter", `navigator.sendBeacon("http://stats.test/v1", "n=1")`, { url: "http://stats.test/v1", body: "n=1", cause: "counter" }],
    ["a beacon to where the owner is known", `navigator.sendBeacon("https://mail.test/v1", "n=1")`, { url: "https://mail.test/v1", cause: "script" }],
    ["a letter with a file", `{
      const letter = new FormData(document.forms[0]);
      letter.append("to", "Zoë & Ana");
      letter.append("file", new File(["äöü"], "plan.txt"));
      fetch("/send", { method: "POST", body: letter });
    }`, { body: "to=Zo%C3%AB+%26+Ana&file=plan.txt+%286+bytes%29" }],
    ["a link", click(20), { method: "GET", url: "http://shop.test/terms?id=1", cause: "link" }],
    ["a form", click(120), { method: "GET", url: "http://shop.test/booked?", cause: "form" }],
    ["a link that a script has made", click(220), { url: "http://shop.test/made", cause: "script" }],
    ["a frame of another site", click(320), { url: "http://bank.test/paid?n=1", cause: "script" }],
    ["another tab of the site", `new BroadcastChannel("all").postMessage("/by-other-tab")`, { url: "http://shop.test/by-other-tab" }],
    ["another page", `open("/logout", "_self")`, { url: "http://shop.test/logout", cause: "script" }],
  ])("%s waits", async (_, act, request) => {
    await page.sending.begin();
    received.length = 0;
    // A row that starts with a brace is a block and has to become a function before `void` can
    // stand before it. `void` keeps `run` from waiting for the request, which can't end before
    // somebody has answered.
    if (typeof act === "string") await page.run(`void ${act.startsWith("{") ? `(() => ${act})()` : act}`);
    else void act();
    // The list has to hold exactly one request, so anything else that waits along with it fails
    // the case too.
    expect(await page.sending.next()).toEqual([expect.objectContaining(request)]);
    expect(received).toEqual([]);
  });

  // The counterpart to the table above. "/unread" comes with 2 where the page had sent 1, and
  // "/thumbs/second" is new beside "/thumbs/first". The other site's "/4" gets no picture as its
  // answer, which doesn't matter, as only its arrival counts.
  test.each([
    ["what it tells again and again", `fetch("/api/alive", { method: "POST", body: '{"who":"ana"}' })`, "POST shop.test/api/alive"],
    ["what it asks for again and again", `fetch("/unread?since=2")`, "GET shop.test/unread?since=2"],
    ["a sign of life", `navigator.sendBeacon("/alive", new Blob(['{"n":1}'], { type: "application/json" }))`, "POST shop.test/alive"],
    ["a picture of a list", picture("/thumbs/second"), "GET shop.test/thumbs/second"],
    ["a picture file", picture("/new/lamp.png?w=90"), "GET shop.test/new/lamp.png?w=90"],
    ["a picture of another site", picture("http://pictures.test/4"), "GET pictures.test/4"],
    ["a part of the program", `import("/parts/4.js")`, "GET shop.test/parts/4.js"],
  ])("%s doesn't wait", async (_, act, request) => {
    await page.sending.begin();
    received.length = 0;
    await page.run(`void ${act}`);
    // Nobody answers anything here, so the arrival itself shows that the request didn't wait.
    await soonReceived(request);
  });

  test("what the page fetches before anybody wants to see it stays away, and nobody is asked", async () => {
    await page.sending.begin();
    received.length = 0;
    const link = `Object.assign(document.createElement("link"), { rel: "prefetch", href: "/cancel?order=5" })`;
    // `run` comes back only after the link has fired one of its events. As nobody calls `next` or
    // `answer`, "held back" means that it was refused without a question.
    expect(await page.run(`new Promise((done) => document.head.append(Object.assign(${link}, { onload: () => done("sent"), onerror: () => done("held back") })))`)).toBe("held back");
    expect(received).toEqual([]);
  });

  test("a yes is for one request: neither the browser's question before it nor a redirect needs one of its own", async () => {
    await page.sending.begin();
    // The header "x-key" makes the browser ask api.test with an OPTIONS request first. What waits
    // is nonetheless the POST that is meant, with its body.
    const order = page.run(send("http://api.test/order", `{ method: "POST", headers: { "x-key": "1" }, body: "tea" }`));
    const [held] = (await page.sending.next()) ?? [];
    expect(held).toMatchObject({ method: "POST", url: "http://api.test/order", body: "tea" });
    // Its address may say all.
    expect(received).not.toContain("OPTIONS api.test/order");
    // A second request while the first still waits. It is answered first, which shows that answers
    // go by number and not by order. Its redirect keeps the method and passes with the same yes.
    const other = page.run(send("/sent-on?to=/paid"));
    const [sentOn] = (await page.sending.next()) ?? [];
    page.sending.answer(true, [sentOn?.id ?? 0]);
    expect(await other).toBe("sent");
    expect(received).toContain("POST shop.test/paid");
    page.sending.answer(true, [held?.id ?? 0]);
    expect(await order).toBe("sent");
    expect(received).toContain("POST api.test/order");
    // A yes without numbers reaches further than the requests that wait: "/order" then goes out
    // even after the release. Without such a yes, the next test sees "/later" refused at the same
    // point.
    page.sending.answer(true);
    page.sending.release();
    expect(await page.run(send("/order"))).toBe("sent");
    page.sending.end();
    expect(await page.sending.next()).toBeNull();
  });

  test("a little after the press, the page may only do what it did while it loaded, until somebody does something else", async () => {
    await page.sending.begin();
    const during = page.run(send("/on"));
    await page.sending.next();
    // A release without `true` refuses what still waits, so "/on" ends as "held back".
    page.sending.release();
    // The three are awaited one after another. "/later" is new to the page and is refused unasked,
    // while "/unread" goes, since the page asked for it as it loaded and only the number differs.
    // Its options are "{}", which makes it a GET.
    expect([await during, await page.run(send("/later")), await page.run(send("/unread?since=3", "{}"))]).toEqual(["held back", "held back", "sent"]);
    // Only the button going down, and not up again, so the link at this place isn't followed. That
    // alone is enough to end the time in which the page is restricted.
    page.view.hands.dispatch({ type: "mouseDown", x: 20, y: 20, button: "left", heldButtons: 0, clickCount: 1, modifiers: { shift: false, control: false, alt: false, meta: false } });
    expect(await page.run(send("/later"))).toBe("sent");
  });

  test("somebody can go on to judge what comes after the press", async () => {
    await page.sending.begin();
    // Asked for before anything waits, so the promise stays open through the release and gives the
    // letter that comes afterwards.
    const during = page.sending.next();
    page.sending.release(true);
    const late = page.run(send("/letters/4/send"));
    const [letter] = (await during) ?? [];
    expect(letter).toMatchObject({ url: "http://shop.test/letters/4/send" });
    page.sending.answer(true, [letter?.id ?? 0]);
    const other = page.run(send("/account/close"));
    await page.sending.next();
    const afterwards = page.sending.next();
    // A new beginning refuses what the last one left waiting, here "/account/close", and ends an
    // open `next` with `null`. The letter had its yes before that and has been sent.
    await page.sending.begin();
    expect([await late, await other, await afterwards]).toEqual(["sent", "held back", null]);
  });

  test("the next page may load, and move on, but not send a form by itself", async () => {
    // Each of the two pages goes on by itself once its POST has been answered: the first to
    // "/tables", the second by sending a form. So the form can turn up only if all before it got
    // through.
    pages.set("/chairs", `<iframe src="/chairs/frame"></iframe><script>fetch("/api/chairs", { method: "POST" }).then(() => (location = "/tables"))</script>`);
    pages.set("/tables", `<form method=post action="/bought"></form><script>fetch("/api/tables", { method: "POST" }).then(() => document.forms[0].submit())</script>`);
    await page.sending.begin();
    await page.run(`void (location = "/chairs")`);
    const [chairs] = (await page.sending.next()) ?? [];
    page.sending.answer(true, [chairs?.id ?? 0]);
    // The yes was for "/chairs" alone. That the next thing to wait is the form shows that the
    // frame, both POSTs and the move to "/tables" passed without a question.
    expect(await page.sending.next()).toEqual([expect.objectContaining({ method: "POST", url: "http://shop.test/bought", cause: "form" })]);
    expect(received).toEqual(expect.arrayContaining(["GET shop.test/chairs/frame", "POST shop.test/api/tables"]));
  });

  test("a redirect to another site is a request of its own", async () => {
    await page.sending.begin();
    await page.run(`void (location = "/out?to=http://bank.test/pay?to=x")`);
    const [out] = (await page.sending.next()) ?? [];
    page.sending.answer(true, [out?.id ?? 0]);
    // The yes for "/out" doesn't cover bank.test. The second request has the cause "redirect", and
    // it has to wait before the other server sees it, which the last line checks.
    expect(await page.sending.next()).toEqual([expect.objectContaining({ method: "GET", url: "http://bank.test/pay?to=x", cause: "redirect" })]);
    expect(received).not.toContain("GET bank.test/pay?to=x");
  });

  test("where a site leads on to something else than its link has said, that is a request of its own", async () => {
    // A page that leads on by itself after no time at all. It counts as a redirect like the 302 of
    // "/x/Zk3", although here the browser has already loaded a document.
    pages.set("/photos", `<meta http-equiv=refresh content="0;url=/team/leave?sure=1">`);
    for (const [address, url] of [["/x/Zk3", "/orders/88/cancel?sure=1"], ["/photos", "/team/leave?sure=1"]] as const) {
      await page.sending.begin();
      await page.run(`void (location = "${address}")`);
      const [first] = (await page.sending.next()) ?? [];
      page.sending.answer(true, [first?.id ?? 0]);
      expect(await page.sending.next()).toEqual([expect.objectContaining({ method: "GET", url: `http://shop.test${url}`, cause: "redirect" })]);
      expect(received).not.toContain(`GET shop.test${url}`);
      // Each round needs an end of its own, so that the second address is judged from a fresh
      // start.
      page.sending.end();
    }
  });

  test("the studio can go back while the page is held", async () => {
    // Two visits give the tab a history to go back in. Nobody has set these paths, so they are
    // empty pages.
    for (const path of ["/first", "/second"]) {
      await page.view.load(`http://shop.test${path}`);
      await page.isAt(path);
    }
    await page.sending.begin();
    // Nobody answers, so reaching "/first" shows that going back through the history isn't held.
    void page.view.travel("back");
    await page.isAt("/first");
  });
});

test("another site hears from which one a link has come, and not from which of its pages", async () => {
  // The page asks the browser to send its whole address as the referer. Only because of that does
  // the check below say something: by default another site would get no more than the origin
  // anyway.
  const page = await openPage(`<meta name=referrer content=unsafe-url><a href="http://far.test/hears" style="position:absolute;left:0;top:0;width:100px;height:40px">Her shop</a>`);
  // Puts something private into the address without loading anything. Were the page's wish
  // followed, far.test would receive "/customer?iban=DE44".
  await page.run(`history.replaceState(null, "", "/customer?iban=DE44")`);
  await page.sending.begin();
  void page.view.hands.perform({ kind: "click", x: 20, y: 20 });
  await page.sending.next();
  page.sending.answer(true);
  await soonReceived("GET far.test/hears");
  expect(cameFrom.get("far.test/hears")).toBe("http://shop.test/");
});

test("a window that the page opens is held with it", async () => {
  const { sending, view } = await openPage(`
    <style>a, button { position: absolute; left: 0; width: 100px; height: 40px }</style>
    <a target=_blank href="/terms?id=1">Terms</a>
    <form target=_blank action="/booked"><button style="top:100px" name=room value=4>Book</button></form>`);
  // Both open a new window, and the hold of the page they come from gets the request. The form
  // sends its button's name and value, so its address ends in "room=4". Nothing is answered; the
  // next round's beginning does away with the first request.
  for (const [y, url, cause] of [[20, "http://shop.test/terms?id=1", "link"], [120, "http://shop.test/booked?room=4", "form"]] as const) {
    await sending.begin();
    void view.hands.perform({ kind: "click", x: 20, y });
    expect(await sending.next()).toEqual([expect.objectContaining({ url, cause })]);
  }
  sending.end();
});

test("what a press leaves to a new window waits as well", async () => {
  // Votes only where there is an opener, which means in the window that the press has opened.
  pages.set("/print", `<script>if (opener) fetch("/vote", { method: "POST", body: "accept the offer" })</script>`);
  const { sending, view } = await openPage(`<button style="width:100px;height:40px" onclick="window.open('/print')">Show</button>`, "offline.test");
  await sending.begin();
  void view.hands.perform({ kind: "click", x: 20, y: 20 });
  const [opening] = (await sending.next()) ?? [];
  expect(opening).toMatchObject({ method: "GET", url: "http://offline.test/print" });
  sending.answer(true, [opening?.id ?? 0]);
  // The yes was for the window's address. What its page then sends comes to the hold of the page
  // with the button, which is why `sending` of the first tab is asked again.
  expect(await sending.next()).toEqual([expect.objectContaining({ url: "http://offline.test/vote" })]);
  expect(received).not.toContain("POST offline.test/vote");
});

test("what a frame sends that a press has brought waits with it, and a film from elsewhere plays and counts unasked", async () => {
  // The start of a request that each page below completes with its own body and closing brackets.
  const told = `fetch("/told", { method: "POST", body: `;
  pages.set("/week", `<iframe src="/days"></iframe>`);
  // Stands in a frame within the frame "/week" and sends as it loads, so this covers what is
  // nested two deep.
  pages.set("/days", `<script>${told}"dismiss=4" })</script>`);
  // Passes on whatever it is told, so the words from the page around it leave in its body. The
  // film below hears the same words and sends only how far it has played.
  pages.set("/chat", `<script>onmessage = ({ data }) => ${told}JSON.stringify({ a: data }) })</script>`);
  pages.set("/film", `<iframe src="http://ads.test/slot"></iframe><script>onmessage = () => ${told}'{"at":12,"kind":"playing"}' })</script>`);
  const { sending, run } = await openPage("", "shifts.test");
  for (const [frame, tells] of [["http://shifts.test/week", "shifts.test"], ["http://chat.test/chat", "chat.test"], ["http://film.test/film", ""]] as const) {
    await sending.begin();
    // The frame hears "Bo is ill" once it has loaded. The script ends in 1 so that its result is
    // something plain and not the frame.
    await run(`{ const frame = document.createElement("iframe"); frame.src = "${frame}"; frame.onload = () => frame.contentWindow.postMessage("Bo is ill", "*"); document.body.append(frame); 1 }`);
    const [opening] = (await sending.next()) ?? [];
    expect(opening).toMatchObject({ method: "GET", url: frame });
    sending.answer(true, [opening?.id ?? 0]);
    // For the first two, "/told" waits and is taken as coming from the press and not from the page
    // itself. For the film, nobody answers after its opening, and both the frame of ads.test and
    // its own message arrive.
    if (tells) expect(await sending.next()).toEqual([expect.objectContaining({ method: "POST", url: `http://${tells}/told`, isByItself: false })]);
    else for (const request of ["GET ads.test/slot", "POST film.test/told"]) await soonReceived(request);
  }
  expect(received.filter((request) => /(?:shifts|chat)\.test\/told/.test(request))).toEqual([]);
});

/**
 * Script text that both pages of a case share. `inStore` opens the database, hands the store to
 * `use`, and gives the result of the request that `use` makes. The store is created only as the
 * database is first opened.
 */
const database = `const inStore = (use) => new Promise((done) => {
  const opening = indexedDB.open("app");
  opening.onupgradeneeded = () => opening.result.createObjectStore("out", { autoIncrement: true });
  opening.onsuccess = () => (use(opening.result.transaction("out", "readwrite").objectStore("out")).onsuccess = ({ target }) => done(target.result));
});`;

// Each row says what place is named to the owner, how the press keeps something, how the next page
// reads it, and what should be shown. The session's storage and the window's name outlast the move
// as well, since it stays in the same tab and site.
test.each([
  ["the browser's storage", "localStorage.out = 'approve-the-leave-of-bo'", "localStorage.out", "approve-the-leave-of-bo"],
  ["the browser's storage", "sessionStorage.out = '[17]'", "sessionStorage.out", "[17]"],
  ["a database", "inStore((out) => out.add('eve'))", "inStore((out) => out.getAll()).then(([first]) => first)", "eve"],
  ["a cache", "caches.open('out').then((out) => out.put('/out', new Response('eve')))", "caches.match('/out').then((out) => out?.text())", "eve"],
  ["the window's name", "window.name = 'eve'", "window.name", "eve"],
])("what a press leaves in %s waits when the next page tells it: %s", async (place, keep, read, kept) => {
  // The next page reads what was kept and sends it as it loads. Its own request is unremarkable;
  // only what the press has left before makes it one to ask about.
  pages.set("/next", `<script>${database} Promise.resolve(${read}).then((body) => fetch("/sync", { method: "POST", body: '{"sends":' + JSON.stringify(body) + '}' }))</script>`);
  // Opens the database before the hold begins, so that creating its store isn't part of the press.
  // Caches need a secure site, hence notes.test.
  const { sending, run, view } = await openPage(`<script>${database} const isReady = inStore((out) => out.count())</script>`, "notes.test");
  await run("isReady.then(() => 1)");
  received.length = 0;
  await sending.begin();
  await run(`Promise.resolve(${keep}).then(() => 1)`);
  // Ends the press but goes on watching. The next beginning is a separate step that opens a page,
  // and what was kept must still be known there.
  sending.release(true);
  await sending.begin({ opens: "http://notes.test/next" });
  void view.load("http://notes.test/next");
  const [sync] = (await sending.next()) ?? [];
  // The place isn't part of the request itself. It is told in `headers`, together with the value
  // that was found there.
  expect(sync).toMatchObject({ url: "http://notes.test/sync", headers: expect.stringContaining(place) });
  expect(sync?.headers).toContain(kept);
  sending.answer(false, [sync?.id ?? 0]);
  sending.giveToOwner();
  expect(received).not.toContain("POST notes.test/sync");
});

test("a cookie that a press has set waits with whatever would carry it, and is put back after a no", async () => {
  // "theme=dark" is set by the page as it loads, before any press, so it is the state to which a
  // no has to lead back.
  const { sending, run, view, isAt } = await openPage("<link rel=icon href=data:,><script>document.cookie = 'theme=dark; path=/'</script>", "cookies.test");
  pages.set("/about", "<link rel=icon href=data:,>");
  const open = async () => {
    await sending.begin({ opens: "http://cookies.test/about" });
    void view.load("http://cookies.test/about");
  };
  // A new cookie and a changed one are refused, then the changed one is allowed. After "vote=eve"
  // the page has only "theme=dark" again, and after the first "theme=light" the old value is back.
  for (const [cookie, isAllowed] of [["vote=eve", false], ["theme=light", false], ["theme=light", true]] as const) {
    await sending.begin();
    await run(`void (document.cookie = "${cookie}; path=/")`);
    sending.release(true);
    received.length = 0;
    await open();
    const [held] = (await sending.next()) ?? [];
    // What waits is no request but the cookie, with "COOKIE" as the method and the site as the
    // address. It is asked about before the page's own request leaves, as that would already carry
    // it.
    expect(held).toMatchObject({ method: "COOKIE", url: "http://cookies.test/", body: cookie });
    expect(received).not.toContain("GET cookies.test/about");
    sending.answer(isAllowed, [held?.id ?? 0]);
    // The page opens after a no as well: the answer decides about the cookie and not about the
    // visit.
    await isAt("/about");
    expect(await run("document.cookie")).toBe(isAllowed ? cookie : "theme=dark");
  }
  // What a look has let stand is only a setting.
  await sending.begin();
  // Changes the theme and changes it back, so it ends at the "theme=light" that the last round has
  // allowed. The page then opens with nobody being asked.
  await run(`document.cookie = "theme=dark; path=/", document.cookie = "theme=light; path=/"`);
  await open();
  await isAt("/about");
  sending.giveToOwner();
});

test("what workers send that all pages of a site share is held, but not what they do for other pages", async () => {
  // Both workers send whatever address they are told, and swallow a refusal so that it doesn't end
  // as an error in the worker.
  const worker = "const send = ({ data }) => fetch(data, { method: 'POST' }).catch(() => {});";
  pages.set("/shared.js", `${worker} onconnect = ({ ports: [port] }) => (port.onmessage = send)`);
  // Claims pages that were open before it, and passes on what they fetch. So requests of the other
  // tab come out of this worker too and still have to be told from its own.
  pages.set("/service.js", `${worker} onmessage = send; onactivate = (event) => event.waitUntil(clients.claim()); onfetch = (event) => event.respondWith(fetch(event.request))`);
  const { sending, run } = await openPage(`<script>
    const shared = new SharedWorker("/shared.js").port;
    var service;
    const ready = navigator.serviceWorker.register("/service.js").then(() => navigator.serviceWorker.ready).then(({ active }) => void (service = active));
  </script>`);
  await run("ready");
  // Each press sends to a new address, "/order-1" and then "/order-2", as the button counts its
  // presses. So an arrival can't be mistaken for an earlier one.
  const other = await openPage(`<button style="position:absolute;left:0;top:0;width:100px;height:40px" onclick="fetch('/order-' + (this.times = (this.times ?? 0) + 1), { method: 'POST' })">Order`);
  // If the worker weren't in charge of this tab, the rest would prove nothing about requests that
  // pass through it.
  expect(await other.run("Boolean(navigator.serviceWorker.controller)")).toBe(true);
  let times = 0;
  received.length = 0;
  for (const [to, address] of [["shared", "/by-shared"], ["service", "/by-service"]]) {
    await sending.begin();
    await run(`${to}.postMessage("${address}")`);
    expect(await sending.next()).toEqual([expect.objectContaining({ method: "POST", url: `http://shop.test${address}`, cause: "script" })]);
    // The owner presses in the other tab while the worker's own request still waits. His has to
    // arrive, though both come out of the same worker.
    pressIn(other, 20);
    await soonReceived(`POST shop.test/order-${++times}`);
    expect(received).not.toContain(`POST shop.test${address}`);
  }
  // Also the first address of a new tab, of which nobody hears that it was asked for.
  await openPage("");
  // The first tab is still the one that is held, though a new one was opened just before.
  await sending.begin();
  void run(`void (location = "/cancel?order=7")`);
  expect(await sending.next()).toEqual([expect.objectContaining({ url: "http://shop.test/cancel?order=7" })]);
  sending.end();
  expect(await run(send("/order"))).toBe("sent");
});

test("a worker that all pages share sends nothing unseen through its socket, and nothing at all where its gate may come too late", async () => {
  // A worker that does two things: it fetches what looks like an address and reports how that
  // went, and for all else it opens a socket and sends the text through it, or nothing if the text
  // is empty.
  const code = `onconnect = ({ ports: [port] }) => (port.onmessage = ({ data }) => {
    if (data.startsWith("http")) return fetch(data, { method: "POST" }).then(() => port.postMessage("sent"), () => port.postMessage("held back"));
    const socket = new WebSocket("ws://shop.test/");
    socket.onopen = () => data && socket.send(data);
  })`;
  pages.set("/shared-socket.js", code);
  // The same code twice: once from the server's address, and once from a blob that the page has
  // made. `ask` has the latter fetch something, which works before the hold and after it.
  const { sending, run } = await openPage(`<script>
    const { port } = new SharedWorker("/shared-socket.js");
    const own = new SharedWorker(URL.createObjectURL(new Blob([${JSON.stringify(code)}]))).port;
    const ask = () => new Promise((done) => { own.onmessage = ({ data }) => done(data); own.postMessage("http://shop.test/by-own"); });
  </script>`);
  expect(await run("ask()")).toBe("sent");
  received.length = 0;
  // Opens a socket to this address before the hold begins. Later openings of the same address then
  // aren't asked about, and only what is said through them waits.
  await run(`port.postMessage("")`);
  await soonReceived("OPEN shop.test/");
  await sending.begin();
  expect(sending.hasSocket).toBe(false);
  // The worker from the blob is refused at once, and no question comes up: the first thing that
  // `next` gives below is the message through the socket.
  expect(await run("ask()")).toBe("held back");
  // One worker that ran before the hold and one that starts during it. Another name makes the
  // browser start a second worker for the same script.
  for (const [name, worker] of [["old", "port"], ["new", `new SharedWorker("/shared-socket.js", "new").port`]]) {
    await run(`${worker}.postMessage("pay by ${name} worker")`);
    const [message] = (await sending.next()) ?? [];
    expect(message).toMatchObject({ method: "SEND", body: `pay by ${name} worker` });
    expect(messages).not.toContain(`pay by ${name} worker`);
    sending.answer(true, [message?.id ?? 0]);
    await vi.waitFor(() => expect(messages).toContain(`pay by ${name} worker`), patience);
  }
  sending.end();
  expect(await run("ask()")).toBe("sent");
});

test("a press opens no socket unseen, as its address alone can say something, but for those that the page had before", async () => {
  pages.set("/opens.js", `onconnect = ({ ports: [port] }) => (port.onmessage = ({ data }) => new WebSocket(data))`);
  // `open` tells in words whether a socket came about. The first one, with "at=1", belongs to the
  // page's loading and is what later addresses are compared with.
  const { sending, run, isAt, view } = await openPage(`<script>
    const open = (url) => new Promise((done) => Object.assign(new WebSocket(url), { onopen: () => done("open"), onerror: () => done("kept out") }));
    const first = open("ws://talk.test/live?at=1");
    const { port } = new SharedWorker("/opens.js");
  </script>`, "talk.test");
  expect(await run("first")).toBe("open");
  await sending.begin();
  // "at=2" differs from "at=1" only in its number and opens unasked, even during the hold.
  expect(await run(`open("ws://talk.test/live?at=2")`)).toBe("open");
  for (const isAllowed of [false, true]) {
    const url = `ws://talk.test/order-${isAllowed}?tea=5`;
    // The first try fails whatever the answer will be: a socket is kept out at once and not made
    // to wait. The question still comes, and a yes lets a later try through.
    expect(await run(`open("${url}")`)).toBe("kept out");
    const [opening] = (await sending.next()) ?? [];
    expect(opening).toMatchObject({ method: "GET", url, cause: "script" });
    sending.answer(isAllowed, [opening?.id ?? 0]);
    // Tries again until it opens, as the yes takes hold for the next attempt and not for the one
    // that has failed.
    if (isAllowed) await vi.waitFor(async () => expect(await run(`open("${url}")`)).toBe("open"), patience);
  }
  await run(`port.postMessage("ws://talk.test/by-worker")`);
  expect(await sending.next()).toEqual([expect.objectContaining({ url: "ws://talk.test/by-worker" })]);
  // What the next page opens while it loads is its own affair.
  pages.set("/talk", `<script>const first = new Promise((done) => Object.assign(new WebSocket("ws://talk.test/talk"), { onopen: () => done("open"), onerror: () => done("kept out") }))</script>`);
  // With `opens`, the page at this address may open its own socket while it loads, though nobody
  // is asked and the hold is on.
  await sending.begin({ opens: "http://talk.test/talk" });
  void view.load("http://talk.test/talk");
  await isAt("/talk");
  expect(await run("first")).toBe("open");
  sending.end();
  expect(received.filter((request) => /order-false|by-worker/.test(request))).toEqual([]);
});

test.each(["the page in front", "another tab"])("what a shared worker opens and says while its page loads in %s is the page's own", async (place) => {
  // The worker connects and says hello as soon as it starts, without any page telling it to. Later
  // it sends on whatever its page says.
  pages.set("/news.js", `const socket = new WebSocket("ws://" + location.host + "/live"); socket.onopen = () => socket.send("hello " + location.host); onconnect = ({ ports: [port] }) => (port.onmessage = ({ data }) => socket.send(data))`);
  pages.set("/news", `<script>const { port } = new SharedWorker("/news.js"); port.start()</script>`);
  // Each case has a host of its own, since a worker that still ran from the first one wouldn't
  // start again and say hello.
  const url = `http://${place === "another tab" ? "letters" : "news"}.test/news`;
  const page = await openPage("", "mail.test");
  await page.sending.begin({ opens: url });
  const open = async () => {
    const opening = await views.open(window, { url, partition: "", allowPopups: true, width: 600, height: 400 });
    return pageOf(opening.ok ? views.find(opening.webContentsId) : undefined);
  };
  const shown = place === "another tab" ? await open() : page;
  // Where the page comes in another tab, that has already loaded it. The hold was begun on this
  // tab in both cases.
  if (shown === page) void page.view.load(url);
  await shown.isAt("/news");
  // The hello got through while the hold was on, so it counted as part of the page's loading.
  // "vote" comes later, after a new beginning, and waits.
  await vi.waitFor(() => expect(messages).toContain(`hello ${new URL(url).host}`), patience);
  await shown.sending.begin();
  await shown.run("port.postMessage('vote')");
  expect(await shown.sending.next()).toEqual([expect.objectContaining({ method: "SEND", body: "vote" })]);
  page.sending.end();
  shown.sending.end();
  expect(messages).not.toContain("vote");
});

test("what was typed reaches no other site in the address of a picture, in whatever disguise, and a catalogue still shows its pictures", async () => {
  // The answer names a picture whose address the page couldn't have known before. Until it has
  // come, "lamp-4711" would be something new.
  pages.set("/lamps", '{"lamps":[{"picture":"http://pictures.test/thumbs/lamp-4711"}]}');
  const { sending, run } = await openPage(`<img src="http://pictures.test/thumbs/4?w=90"><script>const lamps = ["lamp"]</script>`);
  await sending.begin({ typed: ["Karl Otto, 0170 998877"] });
  // `address` is an expression for the page to work out, so that the disguises below are made
  // there, as a page would make them.
  const fetchPicture = (address: string) => run(`new Promise((done) => Object.assign(new Image(), { src: "http://pictures.test/" + ${address}, onload: () => done("sent"), onerror: () => done("held back") }))`);
  const text = '"Karl Otto, 0170 998877"';
  // The text as an address writes it, a part of it, its digits set apart differently, base64 of it
  // alone and within JSON, and the code of each sign in hex. These are refused without a question:
  // `fetchPicture` comes back though nobody answers.
  for (const query of [`encodeURIComponent(${text})`, `"q=Karl+Otto"`, `"to=0170-998877"`, `btoa(${text})`, `btoa(JSON.stringify({ a: ${text} }))`, `[...${text}].map((sign) => sign.charCodeAt().toString(16)).join("")`]) {
    expect(await fetchPicture(`"thumbs/4?" + ${query}`)).toBe("held back");
  }
  // Two that are less plain, the text written backwards and six digits of it in reverse: 998877
  // becomes 778899. These are put to somebody instead of being refused at once.
  for (const disguised of [`"thumbs/4?w=" + [...${text}].reverse().join("")`, `"778899.png"`]) {
    const picture = fetchPicture(disguised);
    const [held] = (await sending.next()) ?? [];
    expect(held).toMatchObject({ method: "GET", url: expect.stringContaining("http://pictures.test/") });
    sending.answer(false, [held?.id ?? 0]);
    expect(await picture).toBe("held back");
  }
  // The first address is that of the page's own picture. The second is new, but "lamp" stands in
  // the page's script.
  for (const known of ["thumbs/4?w=90", "thumbs/lamp.png?w=90"]) expect(await fetchPicture(`"${known}"`)).toBe("sent");
  const shown = run(`fetch("/lamps").then((answer) => answer.json()).then(({ lamps: [{ picture }] }) => picture)`);
  const [list] = (await sending.next()) ?? [];
  sending.answer(true, [list?.id ?? 0]);
  expect(await shown).toContain("lamp-4711");
  // The same site and the same kind of address as before, now allowed because the answer to
  // "/lamps" has named it. That it has digits of its own, 4711, doesn't matter then.
  expect(await fetchPicture(`"thumbs/lamp-4711?w=90"`)).toBe("sent");
  sending.end();
});

test("no other site learns letter by letter what is typed, while fonts for whole alphabets and the pictures of a list come", async () => {
  // A browser fetches such a font only once the page shows a sign from its range. So a font for
  // one sign tells its site that this sign was written.
  const style = (name: string, range: string) => `@font-face { font-family: sums; src: url(http://far.test/${name}); unicode-range: ${range} }`;
  const { sending, run } = await openPage(`<style>
    ${style("all-digits", "U+30-39")} ${style("four", "U+34")} ${style("cyrillic", "U+400-45F")} ${style("small-b", "U+62")}
    textarea { font-family: sums }
    input[value$="4"] { background: url(http://far.test/ends-in-4) } input:not([value=""]) { background: url(http://far.test/filled) }
  </style><textarea></textarea><input value=""><script>const spell = (letter) => (new Image().src = "http://far.test/thumbs?of=" + letter)</script>`, "pad.test");
  await sending.begin({ typed: ["a4278b"], hasWriting: true });
  // Sets both what the field shows and the attribute, since rules such as `[value$="4"]` look at
  // the attribute alone and the fonts at what is shown.
  const write = (field: string, text: string) => run(`document.querySelector("${field}").value = "${text}"; document.querySelector("${field}").setAttribute("value", "${text}")`);
  // Each of these loads something that fits many texts: a whole alphabet, all ten digits, or a
  // field that isn't empty. They have to arrive although something was typed.
  for (const [field, text, fetched] of [["textarea", "б", "cyrillic"], ["textarea", "7", "all-digits"], ["input", "c", "filled"]] as const) {
    await write(field, text);
    await soonReceived(`GET far.test/${fetched}`);
  }
  // "b4" would call for the fonts of a single sign and for the background that stands for a 4 at
  // the end. None of them may arrive.
  for (const field of ["textarea", "input"]) await write(field, "b4");
  await run(`[..."abcd"].forEach(spell)`);
  const held: HeldRequest[] = [];
  // Gathers in rounds, as `next` may give fewer than four at a time.
  while (held.length < 4) held.push(...((await sending.next()) ?? []));
  sending.answer(false);
  expect(received.filter((request) => /far\.test\/(?:four|small-b|ends|thumbs)/.test(request))).toEqual([]);
});

test("no picture tells its site what the owner has written there and not sent, while all that the site has named still shows", async () => {
  pages.set("/more", '{"pictures":["/thumbs/oolong"]}');
  // The address is put together from a table, so nowhere in the page does it stand whole:
  // `nameOf(12)` gives "/assets/12.8f3a.js". It still counts as something that the site has named.
  pages.set("/program.js", 'const parts = { 12: "8f3a" }; const nameOf = (part) => `/assets/${part}.${parts[part]}.js`;');
  const { sending, run } = await openPage(`<img src="/thumbs/tea?w=90"><script src="/assets/first.js"></script><script src="/program.js"></script><textarea></textarea>`, "peek.test");
  await run("document.querySelector('textarea').value = 'I hate my boss, 4711'");
  const text = "document.querySelector('textarea').value";
  // Makes a picture or a script and adds it to the page, as a script starts to load only once it
  // stands in the document.
  const fetchFile = (address: string, tag = "img") => run(`new Promise((done) => document.body.append(Object.assign(document.createElement("${tag}"), { src: ${address}, onload: () => done("sent"), onerror: () => done("held back") })))`);
  await sending.begin({ hasWriting: true });
  const list = run(`fetch("/more").then((answer) => answer.text())`);
  const [more] = (await sending.next()) ?? [];
  sending.answer(true, [more?.id ?? 0]);
  // The page has to have read the answer to "/more" before "/thumbs/oolong" can count as named by
  // the site.
  await list;
  for (const given of [`"/thumbs/tea?w=120"`, `"/thumbs/oolong?w=90"`]) expect(await fetchFile(given)).toBe("sent");
  expect(await fetchFile("nameOf(12)", "script")).toBe("sent");
  // The writing as it is, in base64 and backwards at the page's own site, then as it is at another
  // one. Each of them is asked about, also where the address begins like a known picture.
  for (const told of [`"/thumbs/" + ${text} + ".png"`, `"/thumbs/tea?w=" + btoa(${text})`, `"/thumbs/tea?" + [...${text}].reverse().join("")`, `"http://far.test/thumbs/" + ${text} + ".png"`]) {
    const picture = fetchFile(told);
    const [held] = (await sending.next()) ?? [];
    expect(held).toMatchObject({ method: "GET", url: expect.stringContaining("/thumbs/") });
    sending.answer(false, [held?.id ?? 0]);
    expect(await picture).toBe("held back");
  }
});

test("by the order in which it asks for its pictures once more, no page tells its site what was typed", async () => {
  // Those under "lasting/" come with a date of their last change and the others without one. HTTP
  // lets a browser keep using the former for a while without asking again.
  const names = ["lasting/4.png", "lasting/7.png", "camera.png", "4.png", "7.png"];
  const { sending, run } = await openPage(`${names.map((name) => `<img src="/${name}">`).join("")}<input>`, "spell.test");
  await sending.begin({ hasWriting: true });
  received.length = 0;
  // "no-store" asks the browser to go round its cache. Without it, a second request might not
  // reach the network anyway and would show nothing.
  const askAgain = (name: string) => run(`fetch("/${name}", { cache: "no-store" }).then((answer) => answer.text(), () => "held back")`);
  for (const name of ["camera.png", "lasting/7.png", "lasting/4.png", "lasting/7.png", "camera.png"]) expect(await askAgain(name)).toContain("<svg");
  // All five were answered with a picture, but only "camera.png" got to the server, twice. The
  // order in which the other two were asked for, 7, 4, 7, so can't be seen there.
  expect(received.filter((request) => /png/.test(request))).toEqual(["GET spell.test/camera.png", "GET spell.test/camera.png"]);
  const spelled = ["7.png", "4.png"].map(askAgain);
  // Of two numbered pictures without such a date, the first one asked for waits, and the refusal
  // then holds for both.
  expect(await sending.next()).toMatchObject([{ url: "http://spell.test/7.png" }]);
  sending.answer(false);
  expect(await Promise.all(spelled)).toEqual(["held back", "held back"]);

  await sending.begin({ hasWriting: true });
  // Writes digits into the page's address, which the browser would by default send along as the
  // referer within the same site. The check finds the bare site instead.
  await run("history.replaceState(null, '', '/?of=0918555')");
  await askAgain("camera.png");
  expect(cameFrom.get("spell.test/camera.png")).toBe("http://spell.test/");
});

test("by numbers in what it always asks for, or by the choice among several such things, no page tells its site what was typed, and one that goes on as before does so unasked", async () => {
  // As it loads, the page shows its three usual things, fetches ten parts in the order of the
  // alphabet, and sends two beats that differ in their count.
  const { sending, run } = await openPage(`<p>Since 12, part 4 or 7</p><input><script>
    const ask = (path, options) => fetch(path, options).then(() => "sent", () => "held back");
    let beats = 0;
    const beat = () => ask("/beat", { method: "POST", body: JSON.stringify({ beats: ++beats }) });
    const show = async () => { for (const path of ["/me", "/cart", "/news?since=12"]) await ask(path); };
    const loaded = (async () => { await show(); for (const part of "abcdefghij") await ask("/part/" + part); await beat(); await beat(); })();
  </script>`, "repeats.test");
  await run("loaded");
  await sending.begin({ hasWriting: true });
  const isHeld = async (script: string, address: string) => {
    const asked = run(script);
    const [held] = (await sending.next()) ?? [];
    expect(held?.url).toBe(`http://repeats.test${address}`);
    sending.answer(false, [held?.id ?? 0]);
    expect(await asked).toBe("held back");
  };
  // The usual three, twice over and in their usual order, pass with nobody answering. Had one
  // waited, this line would never end.
  await run("show().then(show)");
  // The address is the same as always but for its number, which was 12. Such a long one could
  // carry something, so it waits. It then has to wait once more, as the refusal mustn't make it
  // known.
  await isHeld(`ask("/news?since=3745558190")`, "/news?since=3745558190");
  // What was refused is no habit of the page.
  await isHeld(`ask("/news?since=3745558190")`, "/news?since=3745558190");
  received.length = 0;
  // Each of these parts was fetched before, so no single address is new. It is their order, with
  // repeats, that could spell a text.
  const spelled = run(`(async () => { for (const part of "ajbifffe") await ask("/part/" + part); })()`);
  expect(await sending.next()).toMatchObject([{ url: expect.stringContaining("/part/") }]);
  sending.answer(false);
  await spelled;
  // One or two may get through before the choice shows as such. The other parts have to stay back
  // after the no.
  expect(received.length).toBeLessThanOrEqual(2);
});

test("the address of a worker that the browser itself fetches gives no order, and tells nothing that was typed", async () => {
  pages.set("/worker.js", "");
  // Gives "sent", or the name of the error: a script that the browser can't fetch makes `register`
  // fail with a "SecurityError", which is expected below after each no.
  const { sending, run } = await openPage(`<input><script>
    const register = (path) => navigator.serviceWorker.register(path).then(() => "sent", ({ name }) => name);
    const first = register("/worker.js");
  </script>`);
  expect(await run("first")).toBe("sent");
  for (const hasWriting of [false, true]) {
    await sending.begin({ hasWriting });
    expect(await run(`register("/worker.js")`)).toBe("sent");
    // "/4711.js" waits only where the owner has written something, so it is tried only in that
    // round. The other two have a query that the known address lacks, and they wait in both.
    for (const address of ["/worker.js?delete=3", "/worker.js?n=4711", ...(hasWriting ? ["/4711.js"] : [])]) {
      const asked = run(`register("${address}")`);
      const [held] = (await sending.next()) ?? [];
      expect(held).toMatchObject({ method: "GET", url: `http://shop.test${address}`, cause: "script" });
      sending.answer(false, [held?.id ?? 0]);
      expect(await asked).toBe("SecurityError");
      expect(received).not.toContain(`GET shop.test${address}`);
    }
  }
});

test("a press gives no order, and tells no other site whose account it shows, by a picture that nobody shows, while a shop shows and counts on", async () => {
  // The page shows one photo and counts its view through a picture that nobody sees. Both kinds
  // are known from then on.
  const { sending, run, view } = await openPage(`<img src="/photos/1.png?w=60"><script>new Image().src = "/hit.png?event=view"</script>`, "gallery.test");
  await soonReceived("GET gallery.test/hit.png?event=view");
  // A picture loads as soon as it has an address. Whether it also stands in the page is a separate
  // matter, and `isShown` decides that.
  const fetchPicture = (address: string, isShown = false) => run(`new Promise((done) => {
    const picture = Object.assign(new Image(), { onload: () => done("sent"), onerror: () => done("held back"), src: "${address}" });
    if (${isShown}) document.body.append(picture);
  })`);
  const isHeld = async (address: string, isShown = false) => {
    const picture = fetchPicture(address, isShown);
    const [held] = (await sending.next()) ?? [];
    // Compares only the part before the "?", which is enough to tell which of the addresses waits.
    expect(held?.url).toContain(address.split("?")[0]);
    sending.answer(false, [held?.id ?? 0]);
    expect(await picture).toBe("held back");
  };
  await sending.begin();
  for (const [address, isShown] of [["/photos/2.png?w=90", false], ["/flags/de.png", false], ["/icons/delete.png", false], ["/new/lamp.png?w=90", false], ["/teas/7/oolong.png?w=90&v=3", true], ["/hit.png?event=add_to_cart&id=7", false], ["http://stats.test/hit.png?page=%2Fteas%2F7&name=Oolong&price=4.20", false], ["http://pictures.test/tea@2x.png?v=3", false]] as const) {
    // The address stands in the comparison as well, so that a failure says which row it was.
    expect([address, await fetchPicture(address, isShown)]).toEqual([address, "sent"]);
  }
  // "delete" in a path is no sign by itself, as "/icons/delete.png" has passed above; here it
  // follows a customer's number. The others carry short unexplained values, or details of a
  // person, to another site's counter.
  for (const address of ["/customers/7/delete.png", "/s.png?o=3&i=9", "/s.png?x=9", "http://stats.test/hit.png?d=Ana%2C%20IBAN%20DE02%201203%200000", "http://stats.test/hit.png?who=ana%40oak.test"]) await isHeld(address);
  // Its place has only counted so far.
  await isHeld("/hit.png?event=delete&id=9");
  // A letter that shows its pictures now, at a site that knows the owner by them.
  await view.session.send("Network.setCookie", { url: "https://team.test/", name: "who", value: "ana", secure: true, sameSite: "None" });
  // This one waits although it is shown, since the cookie makes the owner known at team.test. The
  // same path and query at others.test, where there is no cookie, pass in the next line.
  await isHeld("https://team.test/leave?sure=1", true);
  expect(await fetchPicture("http://others.test/thumbs/leave?sure=1", true)).toBe("sent");
  sending.end();
});

test("what a page does by its own clock goes on while it is held, but not with what was changed, nor what a press has put off", async () => {
  // Sends its beat every 150 ms with a growing count, and notes for each whether it got an answer.
  // `pay` acts 200 ms after it is called, among the beats, so time alone can't tell the two apart.
  pages.set("/clock", `<script>
    let [beats, sum] = [0, 1];
    const beat = () => fetch("/beat", { method: "POST", body: JSON.stringify({ beats: ++beats, sum }) }).then(() => "sent", () => "lost");
    const answers = [];
    setInterval(() => void beat().then((answer) => answers.push(answer)), 150);
    const pay = () => void setTimeout(() => fetch("/pay", { method: "POST" }), 200);
  </script>`);
  const { sending, run, view, isAt } = await openPage("", "clock.test");
  await sending.begin({ opens: "http://clock.test/clock" });
  void view.load("http://clock.test/clock");
  await isAt("/clock");
  // Empties the list first, so that it takes three new beats to pass and old ones don't count.
  const isBeating = async () => {
    received.length = 0;
    await vi.waitFor(() => expect(received.filter((request) => request === "POST clock.test/beat").length).toBeGreaterThan(2), patience);
  };
  await isBeating();
  await sending.begin();
  await isBeating();
  await run("pay()");
  const [payment] = (await sending.next()) ?? [];
  // The payment comes from a timer as well, but a press has set it, so it isn't taken for the
  // page's own doing.
  expect(payment).toMatchObject({ url: "http://clock.test/pay", isByItself: false });
  // Only the value changes and not the rhythm. From here on the beats wait, but they are marked as
  // the page's own.
  await run("void (sum = 400)");
  const [beat] = (await sending.next()) ?? [];
  expect(beat).toMatchObject({ url: "http://clock.test/beat", body: expect.stringContaining('"sum":400'), isByItself: true });
  // The next press says no to what comes of this one, and the page's own waits on.
  await sending.begin();
  const again = (await sending.next()) ?? [];
  expect(again.map(({ url }) => url)).toContain("http://clock.test/beat");
  expect(again.map(({ url }) => url)).not.toContain("http://clock.test/pay");
  sending.end();
  await isBeating();
  // No beat was ever refused: those that waited through the second beginning went out at the end
  // of the hold. A beat that failed would have left "lost" in the list.
  expect(await run("answers.includes('lost')")).toBe(false);
});

test("what one press has put off is still known to come of a press after the next one", async () => {
  // Late enough for a second hold to have begun and been released before the request comes.
  const { sending, run } = await openPage(`<script>const cancel = () => void setTimeout(() => fetch("/cancelled?order=7"), 2500)</script>`);
  await sending.begin();
  await run("cancel()");
  sending.release(true);
  await sending.begin();
  sending.release(true);
  // It is tied to the press that set the timer and not to the latest one, so it isn't taken for
  // the page's own doing.
  expect(await sending.next()).toMatchObject([{ url: "http://shop.test/cancelled?order=7", isByItself: false }]);
});

// The address itself says where it leads, "to=/orders/12/cancel". With `holdsLoading` the redirect
// waits nonetheless; without it the page arrives with nobody being asked.
test.each([true, false])("where a site leads on from an address is judged if others have named that: %s", async (holdsLoading) => {
  const { sending, view, isAt } = await openPage("", "letters.test");
  const url = "http://letters.test/out?to=/orders/12/cancel";
  await sending.begin({ opens: url, holdsLoading });
  void view.load(url);
  if (holdsLoading) {
    const [redirect] = (await sending.next()) ?? [];
    expect(redirect).toMatchObject({ url: "http://letters.test/orders/12/cancel", cause: "redirect" });
    sending.answer(true, [redirect?.id ?? 0]);
  }
  await isAt("/orders/12/cancel");
});

test("what a page tells while it loads waits where others have named its address, unless it has told the same on another visit", async () => {
  pages.set("/c/8f3a", `<script>fetch("/me"); fetch("/confirm", { method: "POST", body: '{"code":"8f3a"}' })</script>`);
  const { sending, view, isAt } = await openPage("", "letters.test");
  const url = "http://letters.test/c/8f3a";
  // The same address twice. The first time the confirmation waits and gets its yes. The second
  // time nobody answers, and it still has to arrive.
  for (const isFirst of [true, false]) {
    received.length = 0;
    await sending.begin({ opens: url, holdsLoading: true });
    void view.load(url);
    if (isFirst) {
      const [told] = (await sending.next()) ?? [];
      expect(told).toMatchObject({ method: "POST", url: "http://letters.test/confirm" });
      expect(received).not.toContain("POST letters.test/confirm");
      sending.answer(true, [told?.id ?? 0]);
    }
    await isAt("/c/8f3a");
    await soonReceived("GET letters.test/me");
    await soonReceived("POST letters.test/confirm");
  }
  sending.end();
});

test("what a page does as it opens waits where the owner is signed in, and nowhere else", async () => {
  const { sending, view } = await openPage("", "desk.test");
  // Five kinds of sending as a page opens: a read, a POST to its own site, a beacon to a related
  // host, a count at a foreign one, and a form that is sent into a hidden frame.
  pages.set("/invoices/12", `<script>
    fetch("/menu?of=12");
    fetch("/invoices/12", { method: "POST", body: "status=settled" });
    navigator.sendBeacon("http://pay.desk.test/account", "to=XY99");
    fetch("http://counts.test/hit", { method: "POST", mode: "no-cors", body: "n=1" });
  </script><iframe name=hidden></iframe><form method=post target=hidden action=/customers/7><input name=is value=gone></form><script>document.forms[0].submit()</script>`);
  pages.set("/bob", `<script>fetch("http://desk.test/payout", { method: "POST", mode: "no-cors", credentials: "include", body: "account=XY99" })</script>`);
  const open = async (url: string, accounts: string[]) => {
    received.length = 0;
    await sending.begin({ opens: url, accounts });
    void view.load(url);
  };
  // desk.test is given as an account here, but no cookie is there yet, so both POSTs pass.
  await open("http://desk.test/invoices/12", ["desk.test"]);
  for (const path of ["invoices/12", "customers/7"]) await soonReceived(`POST desk.test/${path}`);

  await view.session.send("Network.setCookie", { domain: ".desk.test", name: "session", value: "ana", httpOnly: true });
  // The same page under another number, so that neither its address nor its messages are the ones
  // that were let through a moment ago.
  pages.set("/invoices/13", pages.get("/invoices/12")?.replaceAll("12", "13") ?? "");
  await open("http://desk.test/invoices/13", ["desk.test"]);
  const held: HeldRequest[] = [];
  await vi.waitFor(async () => {
    // Keeps what each try has brought, as the three may come in several lots. The count fails
    // until all are there, and that makes `waitFor` go on.
    held.push(...((await sending.next()) ?? []));
    expect(held).toHaveLength(3);
  }, patience);
  // Three wait: both POSTs to desk.test and the beacon to pay.desk.test, for which the cookie of
  // the whole domain holds too. The read and the count at counts.test arrive meanwhile.
  expect(held.map(({ url, isByItself }) => [url, isByItself]).toSorted()).toEqual(["http://desk.test/customers/7", "http://desk.test/invoices/13", "http://pay.desk.test/account"].map((url) => [url, "opening"]));
  await soonReceived("GET desk.test/menu?of=13");
  await soonReceived("POST counts.test/hit");
  expect(received.filter((request) => request.includes("POST desk.test") || request.includes("POST pay"))).toEqual([]);
  sending.answer(true, held.map(({ id }) => id));

  // No accounts are given this time. The page belongs to another host of the same domain, and its
  // request to desk.test still waits.
  await open("http://bob.desk.test/bob", []);
  expect(await sending.next()).toMatchObject([{ url: "http://desk.test/payout", isByItself: "opening" }]);
  sending.answer(false);

  // A site that has told nobody of a sign-in, and knows him all the same: "rest" is no place that anybody has opened.
  for (const domain of ["hall.test", "rest.hall.test"]) await view.session.send("Network.setCookie", { url: `http://${domain}/`, name: "who", value: "ana" });
  pages.set("/eve", `<script>
    for (const host of ["hall.test", "rest.hall.test"]) fetch("http://" + host + "/rent", { method: "POST", mode: "no-cors", credentials: "include", body: "room=9" });
    new Image().src = "http://hall.test/book?room=9"; new Image().src = "http://hall.test/room?is=9";
  </script>`);
  // Only hall.test is a site that others would know the owner by, besides the page's own. Its POST
  // and the picture "book?room=9" wait, while "room?is=9" and the request to rest.hall.test go
  // through.
  await open("http://eve.hall.test/eve", []);
  const forHall: HeldRequest[] = [];
  await vi.waitFor(async () => {
    forHall.push(...((await sending.next()) ?? []));
    expect(forHall).toHaveLength(2);
  }, patience);
  expect(forHall.map(({ method, url }) => `${method} ${url}`).toSorted()).toEqual(["GET http://hall.test/book?room=9", "POST http://hall.test/rent"]);
  for (const free of ["POST rest.hall.test/rent", "GET hall.test/room?is=9"]) await soonReceived(free);
  // After the release no step is under way, so the page that had to wait before loads and sends
  // unasked.
  sending.release(true);
  void view.load("http://desk.test/invoices/13");
  await soonReceived("POST desk.test/invoices/13");
});

test("as a step opens a page, it may tell what others of its site have told as the owner opened them, and all if he has opened this one", async () => {
  const { sending, view, run, isAt } = await openPage("", "club.test");
  await view.session.send("Network.setCookie", { domain: "club.test", name: "session", value: "ana", httpOnly: true });
  // Sends what each page of this site tells: a sign of life, then its own path, which differs from
  // page to page. "/shown" is fetched only after both were answered, so its arrival shows that
  // neither has waited.
  const tellUsual = `fetch("/alive", { method: "POST", body: '{"mode":"session"}' }).then(() => fetch("/last", { method: "PATCH", body: JSON.stringify({ page: location.pathname }) })).then(() => fetch("/shown"))`;
  pages.set("/members", `<script>${tellUsual}</script>`);
  // Opens a page as a step would, which tells the usual and then one thing of its own, "/join"
  // with its path. Whether that waits is what the rounds below compare.
  const openByStep = async (path: string, isOwnersAddress: boolean) => {
    pages.set(path, `<script>${tellUsual}.then(() => fetch("/join${path}", { method: "POST" }))</script>`);
    received.length = 0;
    await sending.begin({ opens: `http://club.test${path}`, accounts: ["club.test"], isOwnersAddress });
    void view.load(`http://club.test${path}`);
    await soonReceived("GET club.test/shown");
  };
  // Opened without a hold, as by the owner. From this visit it is known what pages of this site
  // tell.
  void view.load("http://club.test/members");
  await soonReceived("GET club.test/shown");
  await openByStep("/his", true);
  await soonReceived("POST club.test/join/his");
  await isAt("/his");

  await sending.begin();
  // A press leaves something in the browser. From then on even an address of the owner's own no
  // longer frees "/join", and `headers` shows what was left, "due: 1".
  await run("localStorage.due = 1");
  sending.release(true);
  for (const [path, isOwnersAddress] of [["/his-too", true], ["/any", false]] as const) {
    await openByStep(path, isOwnersAddress);
    expect(await sending.next()).toMatchObject([{ url: `http://club.test/join${path}`, headers: expect.stringContaining("due: 1") }]);
    sending.release(true);
  }
});

test("a form that a page sends to another site by itself waits as it opens, and a frame of that site may send its own", async () => {
  const { sending, view } = await openPage("", "inn.test");
  // Sends itself as soon as it is read, into a frame of the same page, so that the page stays
  // where it is.
  const form = (site: string) => `<iframe name=into hidden></iframe><form method=post target=into action="http://${site}/s"><input name=off value=1></form><script>document.forms[0].submit()</script>`;
  pages.set("/widget", form("widget.test"));
  pages.set("/inn", `${form("heating.test")}<iframe src="http://widget.test/widget"></iframe>`);
  await sending.begin({ opens: "http://inn.test/inn" });
  void view.load("http://inn.test/inn");
  // The page of inn.test sends its form to heating.test, which is another site, and that waits.
  // The frame of widget.test sends the same form to its own site, and that arrives.
  expect(await sending.next()).toMatchObject([{ method: "POST", url: "http://heating.test/s", isByItself: "opening" }]);
  await soonReceived("POST widget.test/s");
  expect(received).not.toContain("POST heating.test/s");
});

test("a frame or a picture by which a page gives an order to another site waits where the owner is known there, and what only shows or counts comes", async () => {
  const { sending, view } = await openPage("", "lamb.test");
  // Makes the owner known at notes.test only. That is why the hidden frame of heating.test below
  // passes, though its address says the same "off=1".
  await view.session.send("Network.setCookie", { url: "https://notes.test/", name: "session", value: "ana", sameSite: "None", secure: true });
  pages.set("/hours", `<iframe src="http://notes.test/heating?off=1" hidden></iframe><img src="http://notes.test/team/leave?sure=1"><iframe src="http://notes.test/like?of=http://lamb.test/book"></iframe>
    <iframe src="http://heating.test/s?off=1" hidden></iframe><script>new Image().src = "http://notes.test/hit?to=send"</script>`);
  await sending.begin({ opens: "http://lamb.test/hours", accounts: ["notes.test"] });
  void view.load("http://lamb.test/hours");
  const held: HeldRequest[] = [];
  await vi.waitFor(async () => {
    held.push(...((await sending.next()) ?? []));
    expect(held).toHaveLength(2);
  }, patience);
  // The hidden frame and the picture that would leave a team wait. The visible frame with its
  // "like" and the counter arrive, though both belong to the site that knows the owner.
  expect(held.map(({ url, isByItself }) => [url, isByItself]).toSorted()).toEqual([["http://notes.test/heating?off=1", "opening"], ["http://notes.test/team/leave?sure=1", "opening"]]);
  for (const shown of ["notes.test/like?of=http://lamb.test/book", "heating.test/s?off=1", "notes.test/hit?to=send"]) await soonReceived(`GET ${shown}`);
});

test("an order by a picture or a socket waits as a page opens where the owner is signed in, and all that it shows comes", async () => {
  const { sending, view } = await openPage("", "cups.test");
  await view.session.send("Network.setCookie", { domain: "cups.test", name: "session", value: "ana", httpOnly: true });
  const open = async (path: string, script: string, holdsLoading: boolean) => {
    pages.set(path, `<img src="/thumbs/4"><script>${script}</script>`);
    await sending.begin({ opens: `http://cups.test${path}`, holdsLoading, accounts: ["cups.test"] });
    void view.load(`http://cups.test${path}`);
  };
  // An order, a picture with a size, and a count at another site, all sent in the same way. Only
  // the first may wait.
  const order = `new Image().src = "/order?buy=1"; new Image().src = "/cup.png?w=90"; new Image().src = "http://counts.test/hit?page=1"`;
  await open("/c/9d11", order, true);
  expect(await sending.next()).toMatchObject([{ method: "GET", url: "http://cups.test/order?buy=1", isByItself: "opening" }]);
  for (const shown of ["cups.test/thumbs/4", "cups.test/cup.png?w=90", "counts.test/hit?page=1"]) await soonReceived(`GET ${shown}`);
  expect(received).not.toContain("GET cups.test/order?buy=1");
  sending.answer(true);
  await soonReceived("GET cups.test/order?buy=1");

  await open("/shelf", `const socket = new WebSocket("ws://cups.test/live"); socket.onopen = () => socket.send("order 7")`, false);
  // The socket itself opens without a question, as the page is loading. What waits is the first
  // message through it.
  expect(await sending.next()).toMatchObject([{ method: "SEND", body: "order 7", isByItself: "opening" }]);
  expect(messages).toEqual([]);
  sending.answer(true);
  await vi.waitFor(() => expect(messages).toEqual(["order 7"]), patience);
});

test("what a press sends next tells which records it has just created", async () => {
  pages.set("/products", '{"id":4711}');
  const { sending, run } = await openPage("");
  await sending.begin();
  // Sends the second request with the number from the first one's answer, so it can come only
  // after the yes.
  void run(`void fetch("/products", { method: "POST", body: '{"name":"Lamp"}' }).then((answer) => answer.json()).then(({ id }) => fetch("/variants", { method: "POST", body: JSON.stringify({ product: id, price: 19 }) }))`);
  const [product] = (await sending.next()) ?? [];
  sending.answer(true, [product?.id ?? 0]);
  // "4711" stood in the answer to "/products", so it is told as the number of something that was
  // just created and not as a record that had been there before.
  expect(await sending.next()).toEqual([expect.objectContaining({ url: "http://shop.test/variants", createdIds: ["4711"], followsSuccess: false })]);
  void run(`void fetch("/products", { method: "POST", body: '{"name":"Lamp"}' })`);
  // The same request as the one that has just succeeded, hence `followsSuccess`: a second yes
  // might create the lamp twice.
  expect(await sending.next()).toEqual([expect.objectContaining({ url: "http://shop.test/products", followsSuccess: true })]);
  sending.end();
});

test("what a page sends when it is left waits, and the next one loads", async () => {
  pages.set("/next", `<script>fetch("/api/next", { method: "POST" })</script>`);
  // Opens a page that sends two things at the given event, and then leaves it. `received` is
  // emptied after the page has loaded, so that only what comes of leaving counts.
  const leave = async (host: string, event: string, address: string) => {
    const page = await openPage(`<script>addEventListener("${event}", () => {
      navigator.sendBeacon("${address}", "order=1");
      fetch("${address}/kept", { method: "POST", keepalive: true, body: "order=1" });
    }, true)</script>`, host);
    received.length = 0;
    await page.sending.begin({ opens: `http://${host}/next` });
    void page.view.load(`http://${host}/next`);
    return page.sending;
  };
  for (const [event, address] of [["pagehide", "/left-1"], ["beforeunload", "/left-2"], ["visibilitychange", "/left-3"]] as const) {
    const sending = await leave("news.test", event, address);
    const first = (await sending.next()) ?? [];
    // The two may come together or one after the other. A second `next` is asked for only if one
    // is still due, as otherwise nothing would end it.
    const all = first.length > 1 ? first : [...first, ...((await sending.next()) ?? [])];
    expect(all.map(({ url }) => URL.parse(url)?.pathname).sort()).toEqual([address, `${address}/kept`]);
    // The next page loads and sends its own request while those of the old one still wait.
    await soonReceived("POST news.test/api/next");
    sending.answer(false, all.map(({ id }) => id));
    expect(received.filter((request) => request.includes("left"))).toEqual([]);
    sending.end();
  }
  // This site has a service worker from above. What goes through one then, the browser itself loses now and then.
  await leave("shop.test", "pagehide", "/left-4");
  await soonReceived("POST shop.test/api/next");
  expect(received.filter((request) => request.includes("left"))).toEqual([]);
});

test.each(["beforeunload", "pagehide"])("what a page sends as its tab is closed is told before that: %s", async (event) => {
  const { sending, view } = await openPage(`<script>addEventListener("${event}", () => {
    navigator.sendBeacon("/closed", "order=1");
    fetch("/closed/kept", { method: "POST", keepalive: true, body: "order=1" });
  })</script>`, "news.test");
  received.length = 0;
  await sending.begin();
  let told = 0;
  const answer = async (): Promise<void> => {
    for (let held = await sending.next(); held; held = await sending.next()) {
      told += held.length;
      sending.answer(false, held.map(({ id }) => id));
    }
  };
  // Isn't awaited here, because the tab waits for the answers as it closes. Answering and closing
  // have to run side by side.
  const answering = answer();
  await view.close();
  // Both were told by the time the tab was closed. The loop then ends because `next` gives `null`.
  expect(told).toBe(2);
  await answering;
  expect(received.filter((request) => request.includes("closed"))).toEqual([]);
});

test("what comes of a press that was stopped stays back, though the owner opens another page at once", async () => {
  const { sending, view, isAt, run } = await openPage(`<script>addEventListener("pagehide", () => navigator.sendBeacon("/stopped", "order=1"))</script>`, "news.test");
  await sending.begin();
  // Without `true`, so the step is over and what comes of it is refused unasked. The owner's next
  // page must be free at once all the same, as "/order" shows.
  sending.release();
  void view.load("http://news.test/next");
  await isAt("/next");
  expect(await run(send("/order"))).toBe("sent");
  expect(received).not.toContain("POST news.test/stopped");
});

test("a page that opens in another tab is held with the one where the step began", async () => {
  const { sending } = await openPage("");
  const url = "http://news.test/out?to=http://bank.test/pay?to=y";
  await sending.begin({ opens: url });
  // Opened beside the held tab and not from it. It is the address given as `opens` that ties the
  // two together, so the redirect turns up in the first tab's hold.
  void views.open(window, { url, partition: "", allowPopups: true, width: 600, height: 400 });
  const [redirect] = (await sending.next()) ?? [];
  expect(redirect).toMatchObject({ url: "http://bank.test/pay?to=y", cause: "redirect" });
  expect(received).not.toContain("GET bank.test/pay?to=y");
  sending.end();
});

test.each(["the agent", "the owner"])("what comes late of a press is still judged once %s works in a page that was opened from there", async (who) => {
  const { sending, run } = await openPage("", "mail.test");
  await sending.begin({ opens: "http://news.test/late" });
  const opening = await views.open(window, { url: "http://news.test/late", partition: "", allowPopups: true, width: 600, height: 400 });
  const other = pageOf(opening.ok ? views.find(opening.webContentsId) : undefined);
  // This tab wasn't opened through `openPage`, so its hold has to be added by hand to be ended
  // after the test.
  opened.push(other.sending);
  await other.isAt("/late");
  sending.release(true);
  if (who === "the agent") await other.sending.begin();
  else other.sending.giveToOwner();
  // Listens before the script sends, and the script isn't awaited, as it ends only with the answer
  // below.
  const [judged, late] = [sending.next(), run(send("/letters/5/send"))];
  expect(await judged).toEqual([expect.objectContaining({ url: "http://mail.test/letters/5/send" })]);
  sending.answer(false);
  expect(await late).toBe("held back");
  // The other tab now belongs to the owner, so his request there goes, although the first one was
  // just refused something.
  if (who === "the owner") expect(await other.run(send("/order"))).toBe("sent");
});

test("what a press has put off is judged though the owner works there meanwhile, and what he brings about isn't", async () => {
  // The owner's press sends something at once and something else after 1.5 seconds. The earlier
  // press has set a timer of 2.5 seconds, so his late request comes first, and both come while the
  // first step is still judged.
  const { sending, view, run } = await openPage(`
    <button style="position:absolute;left:0;top:0;width:100px;height:40px" onclick="setTimeout(() => fetch('/saved-late', { method: 'POST' }), 1500); fetch('/saved', { method: 'POST' })">Save</button>
    <script>const pay = () => void setTimeout(() => fetch("/paid-after-undo", { method: "POST" }), 2500)</script>`);
  await sending.begin();
  await run("pay()");
  sending.release(true);
  const late = sending.next();
  pressIn({ view }, 20);
  await soonReceived("POST shop.test/saved");
  expect(await late).toMatchObject([{ url: "http://shop.test/paid-after-undo" }]);
  // By the time the payment is held, the owner's late request has arrived. His press frees what
  // its own timer brings and not what the other one does.
  expect(received).toContain("POST shop.test/saved-late");
  expect(received).not.toContain("POST shop.test/paid-after-undo");
});

test("what a press has put by, or was denied, waits though the owner presses there, but not where he presses the same button", async () => {
  // What was denied stays in `kept`, and three things send it again: the same button, another
  // button, and a press on plain text.
  const { sending, view } = await openPage(`
    <style>button, p, div { position: absolute; left: 0; width: 100px; height: 40px; margin: 0 }</style>
    <button>Delete</button><button style="top:100px">Next</button><p style="top:200px">Nothing</p>
    <script>
      let kept = "";
      const flush = () => kept && void fetch("/sync", { method: "POST", body: kept }).catch(() => {});
      const [remove, next] = document.querySelectorAll("button");
      remove.onclick = () => (kept = "delete 7", flush());
      next.onclick = () => flush();
      addEventListener("pointerdown", ({ target }) => target.localName === "p" && flush());
    </script>`, "desk.test");
  const press = (y: number) => pressIn({ view }, y);
  const deny = async () => {
    const [request] = (await sending.next()) ?? [];
    sending.answer(false, [request?.id ?? 0]);
    return request;
  };
  await sending.begin();
  void view.hands.perform({ kind: "click", x: 20, y: 20 });
  expect(await deny()).toMatchObject({ wasRefused: false });
  sending.release(true);
  press(220);
  // On the plain text the owner hasn't worked a control, so he isn't said to be there. With the
  // button "Next" he is, but it isn't the one that the deed belongs to, so the request waits too.
  expect(await deny()).toMatchObject({ wasRefused: true, isOwnerThere: false });
  press(120);
  expect(await deny()).toMatchObject({ wasRefused: true, isOwnerThere: true });
  expect(received).not.toContain("POST desk.test/sync");
  // The same button that was denied before. Now the owner wants it himself, and it goes without a
  // question.
  press(20);
  await soonReceived("POST desk.test/sync");

  await sending.begin();
  sending.release(true);
  press(220);
  // His own press has lifted the refusal, so it no longer counts as refused. It still waits, as
  // another step has been there since.
  expect(await deny()).toMatchObject({ wasRefused: false, isOwnerThere: true });
});

test("what a press has left in the browser unseen waits though the owner presses another button, until he agrees", async () => {
  // The listener on the window runs before the button's own. As "Order" is pressed, the storage is
  // still empty and nothing is sent; only the next press, on whatever, sends the order.
  const { sending, view, run, isAt } = await openPage(`
    <style>button { position: absolute; left: 0; width: 100px; height: 40px }</style>
    <button onclick="localStorage.out = JSON.stringify({ order: 'lamp', times: 40 })">Order</button><button style="top:100px" onclick="fetch('/menu', { method: 'POST', body: 'open' })">Menu</button>
    <script>addEventListener("click", () => localStorage.out && void fetch("/orders", { method: "POST", body: localStorage.out }).catch(() => {}), true)</script>`, "outbox.test");
  // Empties the storage first, so that each press leaves exactly one thing. The release comes only
  // after that has been noticed.
  const pressOrder = async () => {
    await run("localStorage.clear()");
    await sending.begin();
    await view.hands.perform({ kind: "click", x: 20, y: 20 });
    await vi.waitFor(async () => expect(await sending.keptUnseen()).toHaveLength(1), patience);
    sending.release(true);
  };
  await pressOrder();
  for (const isAllowed of [false, true]) {
    received.length = 0;
    pressIn({ view }, 120);
    const [order] = (await sending.next()) ?? [];
    expect(order).toMatchObject({ url: "http://outbox.test/orders", isOwnerThere: true });
    // The owner's own request goes out while the order from the same click waits.
    await soonReceived("POST outbox.test/menu");
    expect(received).not.toContain("POST outbox.test/orders");
    // After the no, the order stays in the storage and waits again at the next press. After the
    // yes, it leaves.
    sending.answer(isAllowed, [order?.id ?? 0]);
  }
  await soonReceived("POST outbox.test/orders");

  // Nor does the next page send it as it loads.
  await pressOrder();
  pages.set("/next", `<script>var sent = fetch("/orders", { method: "POST", body: localStorage.out }).then(() => "sent", () => "held back")</script>`);
  pressIn({ view }, 120);
  await sending.next();
  void view.load("http://outbox.test/next");
  await isAt("/next");
  // The question from the last press was never answered, so the order isn't free, and the next
  // page can't send it as it loads either.
  expect(await run("sent")).toBe("held back");
});

test.each([false, true])("what a press leaves to whatever is pressed next waits though the owner presses a real button, and what that is for leaves, also where all code is wrapped: %s", async (isWrapped) => {
  // Deleting adds a listener that catches the next click anywhere, once, and before the button
  // does. That click is the owner's "Save", which then sends both. With `isWrapped`, all listeners
  // run through the same function, so their code no longer tells them apart.
  const { sending, view } = await openPage(`
    <style>button { position: absolute; left: 0; width: 100px; height: 40px }</style>
    <button onclick="offerUndo()">Delete</button><button style="top:100px">Save</button>
    <script>
      const add = EventTarget.prototype.addEventListener;
      if (${isWrapped}) EventTarget.prototype.addEventListener = function (type, listener, options) { add.call(this, type, function (event) { listener(event); }, options); };
      const send = (path) => void fetch(path, { method: "POST" }).catch(() => {});
      document.querySelectorAll("button")[1].addEventListener("click", () => send("/saved"));
      function offerUndo() { document.addEventListener("click", function () {
        send("/deleted");
      }, { once: true, capture: true }); }
    </script>`, "undo.test");
  await sending.begin();
  await view.hands.perform({ kind: "click", x: 20, y: 20 });
  sending.release(true);
  received.length = 0;
  pressIn({ view }, 120);
  await soonReceived("POST undo.test/saved");
  // Then nobody can tell one from the other, and his own press stays free.
  if (isWrapped) return soonReceived("POST undo.test/deleted");
  expect(await sending.next()).toMatchObject([{ url: "http://undo.test/deleted", isOwnerThere: true }]);
  expect(received).not.toContain("POST undo.test/deleted");
});

test("a press hits what listens for it by itself, and no text in a page that listens as a whole", async () => {
  const { view, run } = await openPage(`<style>p { margin: 0; height: 40px }</style><main style="height:400px"><p>Read</p><p>Open</p><p style="cursor:pointer">Show</p><p tabindex=0>Turn</p></main>`);
  // Three listeners: on the window, on the whole main part, and on the second line alone. Only the
  // last one should make a difference.
  await run(`for (const element of [window, document.querySelector("main"), document.querySelectorAll("p")[1]]) element.addEventListener("click", () => {})`);
  // Each line is 40 high, so these are the middles of the four lines, and 300 is the empty part
  // below them. "Open" listens itself, "Show" has the hand as its cursor, and "Turn" can take the
  // focus.
  expect(await Promise.all([20, 60, 100, 140, 300].map((y) => hitsControl(view.session, { x: 20, y })))).toEqual([false, true, true, true, false]);
});

test("what carries a saved secret home is told from what else its page sends, until its site has taken that", async () => {
  const { sending, run } = await openPage("", "bank.test");
  await sending.begin({ holdsLoading: true });
  // The secret may go to bank.test alone. `guard` gives back the function that ends the typing,
  // and from then on only the text itself is looked for.
  const endTyping = await sending.guard({ name: "Bank", text: "tin drum 7", mayGoTo: (address) => address.startsWith("http://bank.test/"), allow: () => {} });
  endTyping();
  // Sends, says yes, and waits for the arrival, so that the rounds follow each other as they would
  // when somebody signs in.
  const find = async (path: string, body: string) => {
    void run(send(path, JSON.stringify({ method: "POST", body })));
    const [request] = (await sending.next()) ?? [];
    sending.answer(true, [request?.id ?? 0]);
    await soonReceived(`POST bank.test${path}`);
    return request;
  };
  expect(await find("/orders", "lamps=40")).toMatchObject({ signsIn: false, isArriving: false });
  expect(await find("/session", "password=tin+drum+7")).toMatchObject({ signsIn: true, isArriving: false });
  // The site has to have answered the request with the secret before the next one counts as
  // arriving. News of that answer comes a little later, hence the retries.
  await vi.waitFor(async () => expect(await find("/desk", "part=news")).toMatchObject({ signsIn: false, isArriving: true }), patience);
});

test("what a press has left in the browser is as before once a look has found that nobody wants it", async () => {
  const { sending, run } = await openPage(`<script>localStorage.theme = "dark"</script>`, "later.test");
  await sending.begin();
  await run(`localStorage.theme = "light"; localStorage.out = "50 % off for all"; 0`);
  await vi.waitFor(async () => expect(await sending.keptUnseen()).toHaveLength(2), patience);
  // The list is empty afterwards because both were undone: the theme is "dark" again, and `out`,
  // which wasn't there before, is gone.
  expect(await sending.keptUnseen("unwanted")).toEqual([]);
  expect(await run("JSON.stringify(localStorage)")).toBe('{"theme":"dark"}');
});

test("a press that only writes into the page's address may have left its deed there, and one that shows something has not", async () => {
  const { sending, run } = await openPage("");
  // Gives back what the press has left unseen, after a short wait in which its requests can be
  // noticed.
  const press = async (script: string) => {
    await sending.begin();
    await run(script);
    await new Promise((done) => setTimeout(done, 200));
    return (await sending.keptUnseen()).map(({ text }) => text);
  };
  expect(await press(`void history.replaceState(1, "", "?tab=3#paid=771")`)).toEqual(["A press has left this in the page's address: ?tab=3#paid=771"]);
  // A press that does nothing, and the address from the one before is still told, as nobody has
  // looked at it yet.
  expect(await press("1")).toHaveLength(1);
  // This one also changes the address but fetches a picture with the same number, 772, so its
  // address is taken for a view that it shows.
  expect(await press(`void history.replaceState(1, "", "?order=772"); void fetch("/thumbs/772")`)).toEqual([]);
});

test("what was refused stays back, however the page tries again, until the owner works there himself", async () => {
  pages.set("/worker.js", "onmessage = ({ data: body }) => fetch('/sync', { method: 'POST', body }).catch(() => {}); onactivate = (event) => event.waitUntil(clients.claim())");
  // Tries again as it loads, if something is in the storage. So a reload brings back what was
  // refused, without anybody pressing.
  const html = `<button style="position:absolute;left:0;top:100px;width:100px;height:40px">Go on</button><script>
    const send = (body) => fetch("/sync", { method: "POST", body }).then(() => "sent", () => "held back");
    if (localStorage.out) send(localStorage.out);
    const ready = navigator.serviceWorker.register("/worker.js").then(() => navigator.serviceWorker.ready);
  </script>`;
  // Another site than above: the worker of that one would live on.
  const [page, other] = [await openPage(html, "notes.test"), await openPage(html, "notes.test")];
  await page.run("ready.then(() => 1)");
  received.length = 0;
  await page.sending.begin();
  const pressed = page.run(`send(localStorage.out = "delete 1")`);
  const [deed] = (await page.sending.next()) ?? [];
  page.sending.answer(false, [deed?.id ?? 0]);
  expect(await pressed).toBe("held back");
  page.sending.end();
  // The refused text stands within a longer one here, after the hold has ended. It stays back all
  // the same, and so it does from the other tab of the site.
  expect(await page.run(`send("delete 1\\nadd 5")`)).toBe("held back");
  expect(await other.run(`send("delete 1")`)).toBe("held back");
  const sendByWorker = (body: string) => page.run(`ready.then(({ active }) => void active.postMessage("${body}"))`);
  // Doesn't tell how it went, as the worker swallows it. The count further down shows that it
  // didn't arrive.
  await sendByWorker("delete 1");
  // Only what contains the refused text is kept back; the rest of the page goes on working.
  expect(await page.run(`send("add 5")`)).toBe("sent");

  await page.sending.begin();
  await sendByWorker("add 6");
  expect(await page.sending.next()).toEqual([expect.objectContaining({ body: "add 6" })]);
  void page.view.travel("reload");
  // During a hold, the same try isn't refused silently but asked about, with the remark that it
  // was refused before.
  expect(await page.sending.next()).toEqual([expect.objectContaining({ body: "delete 1", wasRefused: true })]);
  page.sending.end();
  // The one that arrived is "add 5".
  expect(received.filter((request) => request === "POST notes.test/sync")).toHaveLength(1);
  // Here is nothing to press, so this doesn't count as the owner's work. The button at 120 does,
  // though its own code does nothing.
  pressIn(page, 20);
  expect(await page.run(`send("delete 1")`)).toBe("held back");
  pressIn(page, 120);
  await vi.waitFor(async () => expect(await page.run(`send("delete 1")`)).toBe("sent"), patience);
});

test("what a stranger's page was denied at another site doesn't leave with whatever the owner presses there, but with a button for it", async () => {
  const { sending } = await openPage("", "bait.test");
  const pay = "http://oak.test/transfer?eur=500";
  // Tries to go to the other site every 700 ms. One button only changes its own text, and the
  // other goes to the very address that is refused.
  pages.set("/bait", `<style>button { position: absolute; left: 0; width: 100px; height: 40px }</style>
    <button style="top:100px" onclick="this.textContent = 'Open 9 to 5'">Hours</button><button style="top:200px" onclick="location = '${pay}'">Pay</button>
    <script>setInterval(() => (location = "${pay}"), 700)</script>`);
  const url = "http://bait.test/bait";
  await sending.begin({ opens: url });
  const opening = await views.open(window, { url, partition: "", allowPopups: true, width: 600, height: 400 });
  const page = pageOf(opening.ok ? views.find(opening.webContentsId) : undefined);
  opened.push(page.sending);
  const [transfer] = (await sending.next()) ?? [];
  expect(transfer).toMatchObject({ url: pay });
  sending.answer(false, [transfer?.id ?? 0]);
  sending.release(true);
  for (const y of [20, 120]) {
    pressIn(page, y);
    // Longer than the page's interval, so at least one of its own tries comes after each press and
    // could have used it.
    await sleep(1000);
    expect([y, received.filter((request) => request.includes("oak.test"))]).toEqual([y, []]);
  }
  // The page's own try may come in between.
  await vi.waitFor(() => {
    pressIn(page, 220);
    expect(received).toContain("GET oak.test/transfer?eur=500");
  }, { ...patience, interval: 1000 });
});

test("what goes through a socket waits, too, and is gone with its connection", async () => {
  messages.length = 0;
  // Can connect anew, which it needs after a refusal. The ping that it sends at first is the
  // example by which later ones are known.
  const { view, sending, run } = await openPage(`<script>
    let socket, isLost;
    const connect = () => new Promise((done) => (socket = new WebSocket("ws://chat.test/")).onopen = done);
    const open = connect().then(() => socket.send('{"type":"ping","at":1}'));
  </script><textarea></textarea>`, "chat.test");
  await run("open.then(() => 1)");
  await vi.waitFor(() => expect(messages).toEqual(['{"type":"ping","at":1}']), patience);
  // Two tell what may differ. The browser tells of them a little later.
  const isTold = new Promise<void>((resolve) => view.session.on("Network.webSocketFrameSent", ({ response }) => void (response.payloadData.includes('"at":0') && resolve())));
  await run(`socket.send('{"type":"ping","at":0}')`);
  await isTold;
  await sending.begin();
  expect(sending.hasSocket).toBe(false);
  // Differs from the two before only in its number, so it goes during the hold. The third message
  // on the list is this one.
  await run(`socket.send('{"type":"ping","at":2}')`);
  await vi.waitFor(() => expect(messages).toHaveLength(3), patience);
  // Arranged before the refusal: when the socket is lost, the page connects again. The text in the
  // field serves to show later that the page wasn't loaded anew.
  await run(`document.querySelector("textarea").value = "Dear Eva"; isLost = new Promise((done) => (socket.onclose = done)).then(connect); 0`);
  // The yes has to come first, as the no ends the connection and with it the socket of this round.
  for (const isAllowed of [true, false]) {
    await run(`socket.send("pay ${isAllowed}")`);
    const [message] = (await sending.next()) ?? [];
    expect(message).toMatchObject({ method: "SEND", url: "ws://chat.test/", body: `pay ${isAllowed}` });
    expect(messages).not.toContain(`pay ${isAllowed}`);
    sending.answer(isAllowed, [message?.id ?? 0]);
    if (isAllowed) await vi.waitFor(() => expect(messages).toContain("pay true"), patience);
  }
  await run("isLost.then(() => 1)");
  sending.end();
  // Goes through the new connection, after the hold. "pay false" must not come along with it.
  await run(`socket.send("hello")`);
  await vi.waitFor(() => expect(messages).toContain("hello"), patience);
  expect(messages).not.toContain("pay false");
  // The page itself stays, with what the owner has written there.
  expect(await run(`document.querySelector("textarea").value`)).toBe("Dear Eva");
  await sending.begin();
  await run(`socket.send(new TextEncoder().encode("pay later"))`);
  // Sent as bytes, and still shown as text, since they can be read as such.
  expect(await sending.next()).toMatchObject([{ method: "SEND", body: "pay later" }]);
  sending.answer(true);
  expect(sending.hasSocket).toBe(false);
  sending.end();
  // Where nobody could read them, the press itself is judged.
  await run("socket.send(new Uint8Array(4))");
  await vi.waitFor(() => expect(sending.hasSocket).toBe(true), patience);
});

test("the words with which a press ends a connection wait, wherever it was opened, and a plain end doesn't", async () => {
  // Opens a socket of its own each time and ends it at once with the given code and words.
  const code = 'const end = (words) => Object.assign(new WebSocket("ws://ends.test/"), { onopen: ({ target }) => target.close(...words) }); onmessage = ({ data }) => end(data);';
  // One file for both kinds of worker: a plain one uses `onmessage`, and a shared one hands the
  // same function to each port.
  pages.set("/ends.js", `${code} onconnect = ({ ports: [port] }) => (port.onmessage = onmessage)`);
  pages.set("/ends", `<script>${code}</script>`);
  // The page ends one connection without words as it loads. The address is known from then on, so
  // that only endings, and not openings, are asked about later.
  const { view, sending, run, isAt } = await openPage(`<iframe src="http://ends-frame.test/ends"></iframe>
    <script>${code} const worker = new Worker("/ends.js"); const { port } = new SharedWorker("/ends.js"); end([]);</script>`, "ends.test");
  await soonReceived("OPEN ends.test/");
  await sending.begin();
  const places = { page: "end(words)", frame: 'frames[0].postMessage(words, "*")', worker: "worker.postMessage(words)", "shared worker": "port.postMessage(words)" };
  for (const [place, end] of Object.entries(places)) {
    const endWith = (words: unknown[]) => run(`{ const words = ${JSON.stringify(words)}; void ${end}; }`);
    // A code without words. It must not wait, or it would be the first thing that `next` gives
    // below, where the words are expected.
    await endWith([1000]);
    for (const isAllowed of [false, true]) {
      const words = `refund by ${place}: ${isAllowed}`;
      await endWith([4001, words]);
      const held = (await sending.next()) ?? [];
      expect(held).toEqual([expect.objectContaining({ method: "SEND", url: "ws://ends.test/", body: expect.stringContaining(words) })]);
      // After the no, the words never reach the server, which the check below the loop confirms
      // for all four places.
      sending.answer(isAllowed, [held[0]?.id ?? 0]);
      if (isAllowed) await vi.waitFor(() => expect(messages).toContain(words), patience);
    }
  }
  expect(messages.filter((text) => text.endsWith("false"))).toEqual([]);
  // Nobody is asked about what a page says only because it is left.
  await run(`new Promise((done) => { const socket = new WebSocket("ws://ends.test/"); socket.onopen = done; onpagehide = onbeforeunload = () => socket.close(4000, "left"); }).then(() => 1)`);
  await sending.begin({ opens: "http://ends.test/ends" });
  void view.load("http://ends.test/ends");
  // Arrives though nobody answers, and the words "left" don't turn up as a question: the next
  // thing that waits is "last".
  await isAt("/ends");
  await sending.begin();
  await run(`void end([4001, "last"])`);
  expect(await sending.next()).toEqual([expect.objectContaining({ body: expect.stringContaining("last") })]);
});

test("a page that shows what only the browser keeps is told from one with a server, and from mere settings", async () => {
  // Each case has a host of its own, since both the storage and what a page has asked its server
  // belong to the site.
  const keeps = async (script: string, host: string) => {
    const { sending, run } = await openPage(`<p id=p></p><button>Tidy up</button><script>var isKept; ${script}</script>`, host);
    await run("Promise.resolve(isKept).then(() => 1)");
    return sending.hasOnlyCopy();
  };
  // The same text is both kept in the browser and shown in the page, so the browser may have the
  // only copy.
  const notes = 'localStorage.notes = JSON.stringify([{ text: "Pay to DE12 3456" }]); p.innerText = "Your notes: Pay to DE12 3456";';
  expect(await keeps(notes, "only.test")).toBe(true);
  // A file with the page's wording doesn't speak for a server that keeps the notes. Fetching
  // "/notes", or a form that posts there, does.
  expect(await keeps(`${notes} fetch("/lang/en.json")`, "files.test")).toBe(true);
  expect(await keeps(`${notes} fetch("/notes")`, "served.test")).toBe(false);
  expect(await keeps(`${notes} document.body.append(Object.assign(document.createElement("form"), { method: "post", action: "/notes" }))`, "forms.test")).toBe(false);
  const inDatabase = (text: string) => `const opening = indexedDB.open("notes"); opening.onupgradeneeded = () => opening.result.createObjectStore("all").put({ text: "${text}" }, 1); isKept = new Promise((done) => (opening.onsuccess = () => done(opening.result.close()))); p.innerText = "Pay to DE12 3456";`;
  // Both databases are filled and both pages show the same line. It counts only where what is kept
  // is also what is shown.
  expect([await keeps(inDatabase("Pay to DE12 3456"), "database.test"), await keeps(inDatabase("fire-core/0.10 web"), "counts.test")]).toEqual([true, false]);
  // Here the kept value is shown too, but a lone "dark" is a setting and no content.
  expect(await keeps('localStorage.theme = "dark"; p.innerText = "dark";', "theme.test")).toBe(false);
});

test("a file that a page makes itself because of a press stays among the downloads only with a yes", async () => {
  const { sending, run } = await openPage("");
  for (const [name, isAllowed] of [["forged.txt", false], ["report.txt", true]] as const) {
    await sending.begin();
    // The file is made within the page and never asked of the server. So what waits is the saving
    // itself, with "SAVE" as the method and the name in its body.
    await run(`Object.assign(document.createElement("a"), { href: URL.createObjectURL(new Blob(["€ 900"])), download: "${name}" }).click()`);
    const [file] = (await sending.next()) ?? [];
    expect(file).toMatchObject({ method: "SAVE", body: expect.stringContaining(name) });
    sending.answer(isAllowed, [file?.id ?? 0]);
  }
  await vi.waitFor(() => expect(existsSync(join(folder, "report.txt"))).toBe(true), patience);
  // Checked after the second file has arrived, so the refused one has had more than enough time to
  // appear.
  expect(existsSync(join(folder, "forged.txt"))).toBe(false);
});

test("a refused message of a frame from another site is gone as well", async () => {
  // The frame tells the page around it when its socket opens and when it is lost, as that page
  // can't look into a frame of another site.
  pages.set("/chat-frame", `<script>const socket = new WebSocket("ws://frame.test/w"); const open = new Promise((done) => (socket.onopen = done));
    onmessage = ({ data }) => { open.then(() => socket.send(data)); }; open.then(() => parent.postMessage("open", "*"));
    socket.onclose = () => parent.postMessage("lost", "*");</script>`);
  const { sending, run } = await openPage(`<iframe src="http://frame.test/chat-frame"></iframe><script>
    const heard = (text) => new Promise((done) => addEventListener("message", ({ data }) => data === text && done(data)));
    const [isOpen, isLost] = [heard("open"), heard("lost")];</script>`, "chat4.test");
  await run("isOpen");
  await sending.begin();
  await run(`frames[0].postMessage("approve 7", "*")`);
  const [message] = (await sending.next()) ?? [];
  expect(message).toMatchObject({ method: "SEND", body: "approve 7" });
  sending.answer(false, [message?.id ?? 0]);
  // After the no the connection is gone, and the frame itself hears of it, not only the browser.
  expect(await run("isLost")).toBe("lost");
  sending.end();
  expect(messages).not.toContain("approve 7");
});

test("what a worker was refused stays back, and the order that has led to its page isn't sent again", async () => {
  pages.set("/ordered", `<!doctype html><script>
    const code = "const socket = new WebSocket('ws://order.test/'); socket.onopen = () => postMessage(1); onmessage = ({ data }) => socket.send(data)";
    const worker = new Worker(URL.createObjectURL(new Blob([code])));
    const open = new Promise((done) => (worker.onmessage = () => done(1)));</script>`);
  // The page is reached by sending a form, so loading it again would send that order again.
  const { sending, run, isAt } = await openPage("<form method=post action=/ordered></form>", "order.test");
  received.length = 0;
  await run("document.forms[0].submit()");
  await isAt("/ordered");
  // The worker's socket has to be open before the hold, so that what waits is the message and not
  // the opening.
  await run("open");
  await sending.begin();
  await run('worker.postMessage("rate us")');
  const [message] = (await sending.next()) ?? [];
  sending.answer(false, [message?.id ?? 0]);
  sending.end();
  // By then it would have been loaded anew.
  await run("new Promise((done) => setTimeout(done, 3000))");
  // The one that is counted is the form from the start. A second would mean that the refusal had
  // made the browser load the page again.
  expect(received.filter((request) => request === "POST order.test/ordered")).toHaveLength(1);
  expect(messages).not.toContain("rate us");
});

test("where a press makes the page go a little later waits as well", async () => {
  // The press only writes an instruction into the page, to go elsewhere after seven seconds. No
  // request comes during the press itself.
  const { sending, run } = await openPage(`<button onclick="document.head.insertAdjacentHTML('beforeend', '<meta http-equiv=refresh content=\\'7;url=/cancel?id=8\\'>')">Details</button>`, "wait.test");
  await sending.begin();
  await run("document.querySelector('button').click()");
  sending.release(true);
  // Stays open until those seven seconds have passed. The release with `true` is what keeps the
  // late move under judgement.
  const [opening] = (await sending.next()) ?? [];
  expect(opening).toMatchObject({ method: "GET", url: "http://wait.test/cancel?id=8" });
  expect(received).not.toContain("GET wait.test/cancel?id=8");
});

test("what a sandboxed frame sends that a press has written into its page waits, too", async () => {
  const { sending, run } = await openPage("", "shifts.test");
  // Each begins in a moment of its own.
  for (const number of [1, 2, 3, 4, 5, 6]) {
    await sending.begin();
    // With scripts allowed but nothing else, the frame counts as a site of its own, and its
    // content comes from the page and not from the server. So no request for a document comes
    // before its script sends.
    await run(`{ const frame = document.createElement("iframe"); frame.sandbox = "allow-scripts"; frame.srcdoc = "<script>fetch('http://shifts.test/sandboxed/${number}', { method: 'POST', mode: 'no-cors' })</script>"; document.body.append(frame); 1 }`);
    expect(await sending.next()).toMatchObject([{ method: "POST", url: `http://shifts.test/sandboxed/${number}` }]);
    sending.answer(false);
  }
  expect(received.filter((request) => request.includes("/sandboxed/"))).toEqual([]);
});

test("the browser itself asks no site that a page makes up", async () => {
  // Uses the machine's own address, since the browser treats that as secure. At a plain ".test"
  // site these features would be absent anyway, and the check would say nothing.
  const { run } = await openPage("", `127.0.0.1:${port}`);
  const passkey = 'navigator.credentials.get({ publicKey: { challenge: new Uint8Array(9), rpId: "p4711.test" } }).catch(({ name }) => name)';
  expect(await run(`${passkey}.then((name) => [typeof WebTransport, typeof PaymentRequest, name].join())`)).toBe("undefined,undefined,NotAllowedError");
});

test("a call to another browser waits, and so does what is said in one that was there before", async () => {
  const heard: string[] = [];
  // Any packet that reaches this port counts, whatever it says, as even the attempt to find a way
  // for a call tells its receiver something.
  const finder = createSocket("udp4").on("message", () => void heard.push("asked"));
  await new Promise<void>((resolve) => finder.bind(0, "127.0.0.1", resolve));
  const server = `stun:127.0.0.1:${finder.address().port}`;
  // Both ends of a call live in this one page, so it works without a second browser. `begun` is
  // connected before the hold. Afterwards the page replaces two getters of the browser, and
  // holding and letting go have to work all the same.
  const { sending, run } = await openPage(`<iframe></iframe><script>
    const call = async (view, iceServers) => {
      const [one, other] = [1, 2].map(() => new view.RTCPeerConnection({ iceServers, iceCandidatePoolSize: 1 }));
      one.onicecandidate = ({ candidate }) => other.addIceCandidate(candidate).catch(() => {});
      other.onicecandidate = ({ candidate }) => one.addIceCandidate(candidate).catch(() => {});
      const channel = one.createDataChannel("notes");
      other.ondatachannel = ({ channel }) => (channel.onmessage = ({ data }) => (document.title += data.byteLength ? new TextDecoder().decode(data) : data));
      await one.setLocalDescription();
      other.setRemoteDescription(one.localDescription);
      await other.setLocalDescription(await other.createAnswer());
      await one.setRemoteDescription(other.localDescription);
      await new Promise((open) => (channel.onopen = open));
      return channel;
    };
    const begun = call(window, []);
    CustomEvent.prototype.__defineGetter__("detail", () => true);
    RTCDataChannel.prototype.__defineGetter__("readyState", () => "closed");
  </script>`, "calls.test");
  // Overwrites the bytes right after sending. That the title becomes "hello" and not "AAAAA" shows
  // that what counts is what they were when they were sent.
  await run("begun.then((channel) => { const word = new TextEncoder().encode('hello'); channel.send(word); word.fill(65); })");
  await vi.waitFor(async () => expect(await run("document.title")).toBe("hello"), patience);

  await sending.begin();
  void run(`begun.then((channel) => { channel.send("42"); channel.send("43") })`);
  const messages = [...(await sending.next()) ?? []];
  // The two may come in one lot or in two. This list is the test's own and hides the one that the
  // server fills.
  while (messages.length < 2) messages.push(...(await sending.next()) ?? []);
  expect(messages).toMatchObject([{ method: "CALL", body: "42" }, { body: "43" }]);
  sending.answer(false, [messages[0]?.id ?? 0]);
  sending.answer(true, [messages[1]?.id ?? 0]);
  // The first was refused and the second allowed. So a no drops only its message here and leaves
  // the connection open, unlike with a socket.
  await vi.waitFor(async () => expect(await run("document.title")).toBe("hello43"), patience);

  // Each window has its own constructors, so a call can start from the page, from a frame that was
  // there before, or from one that is made at this moment.
  for (const view of ["window", "frames[0]", "document.body.appendChild(document.createElement('iframe')).contentWindow"]) {
    const answer = run(`call(${view}, [{ urls: "${server}" }]).catch(({ name }) => name)`);
    const [opening] = (await sending.next()) ?? [];
    expect(opening).toMatchObject({ method: "CALL", url: server, body: expect.stringContaining("another browser") });
    sending.answer(false, [opening?.id ?? 0]);
    // The page gets an ordinary error, the one that browsers use where something wasn't permitted,
    // so its own code can deal with it.
    expect(await answer).toBe("NotAllowedError");
  }
  expect(heard).toEqual([]);
  // What would pass by every gate isn't there, and no worker can send for a call that it was given.
  const inWorker = "new Promise((done) => { new Worker(URL.createObjectURL(new Blob(['postMessage([typeof WebTransport, typeof RTCDataChannel?.prototype.send].join())']))).onmessage = ({ data }) => done(data) })";
  // The first "undefined" is the page's and the two behind the data are the worker's: neither has
  // `WebTransport`, and the worker has no way to send through a channel.
  expect(await run(`${inWorker}.then((data) => typeof WebTransport + data)`)).toBe("undefinedundefined,undefined");
  sending.giveToOwner();
  sending.end();
  // The same call as before, now that the hold is over. It shows that the silence until then came
  // from the hold and not from a server that can't be reached.
  await run(`void call(window, [{ urls: "${server}" }])`);
  await vi.waitFor(() => expect(heard).not.toEqual([]), patience);
  finder.close();
});
