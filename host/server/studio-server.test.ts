/*
 * Starts a real server on a free loopback port, with a small page in a temporary folder, and
 * checks over HTTP and web sockets who is let in, what is served and how calls and events travel.
 * The server, its folder and its origin are module variables that are set anew before a test, so
 * the helpers at the end take them from there. A test that needs an admitted browser signs in
 * first, which uses up the opening address, and then sends the cookie and the pass along by hand.
 */
import { createHash } from "node:crypto";
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { request, type IncomingHttpHeaders } from "node:http";
import { connect } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { buffer } from "node:stream/consumers";
import { brotliDecompressSync, gunzipSync } from "node:zlib";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { WebSocket } from "ws";
import type { PageWindow } from "../operations/operation-family.ts";
import { builtPage } from "./built-page.ts";
import { StudioServer } from "./studio-server.ts";

let folder: string;
let server: StudioServer;
let origin: string;
/** The window that connected last. */
let pageWindow: PageWindow;
/**
 * Set when `projectReadFile` runs, so a test has to send such a call before it uses this.
 */
let answerSlowCall: (text: string) => void;
/** What the owner gets for browsers that stand before the door. */
const invitations: string[] = [];

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), "daravor-server-"));
  mkdirSync(join(folder, "page/assets"), { recursive: true });
  writeFileSync(join(folder, "page/index.html"), "<html><head></head><body>The studio itself</body></html>");
  writeFileSync(join(folder, "page/assets/index-1a2b.js"), "run()");
  // Lies beside the page's folder, so a path that climbs out would find something to give away.
  writeFileSync(join(folder, "secret.txt"), "secret");
  await startServer(0);
  // With port 0 the system chooses the port, so the origin is known only after listening.
  origin = new URL(server.openingAddress).origin;
});

/**
 * Takes the port so that a test can start the server again under the same origin; the sessions
 * file in the folder outlives the restart.
 */
async function startServer(port: number): Promise<void> {
  server = new StudioServer({
    port,
    sessionsFile: join(folder, "sessions"),
    page: builtPage(join(folder, "page")),
    onRefused: (address) => invitations.push(address),
    families: [
      (openWindow) => {
        pageWindow = openWindow;
        return {
          vaultList: async () => [],
          // Stays pending until the test answers, so that later calls can overtake it.
          projectReadFile: () => new Promise((resolve) => (answerSlowCall = resolve)),
        };
      },
    ],
    routes: [{ method: "POST", path: "/api/echo", needsPass: true, handle: async (_request, response) => void response.end("echo") }],
  });
  await server.listen();
}

afterEach(async () => {
  // Stands here and not in the test that fakes the timers, so that they come back even when that
  // test fails midway.
  vi.useRealTimers();
  await server.close();
  rmSync(folder, { recursive: true });
});

test("the printed address lets one browser in and then leads to the clean address", async () => {
  const address = server.openingAddress;
  const opened = await ask(address);
  // The pass comes behind the `#`, a part of the address that browsers don't send to a server.
  expect(opened).toMatchObject({ status: 303, headers: { location: expect.stringMatching(new RegExp(`^${origin}/#pass=[\\w-]{43}$`)) } });
  const [setCookie = ""] = opened.headers["set-cookie"] ?? [];
  expect(setCookie).toMatch(/; HttpOnly; SameSite=Strict$/);
  const cookie = setCookie.split(";")[0] ?? "";

  const page = await ask(origin, { headers: { cookie } });
  expect(page).toMatchObject({ status: 200, headers: { "cache-control": "no-cache" } });
  expect(page.body).toContain('<meta name="daravor-host-socket" content="/socket" />');
  // The part behind the `=` is the cookie's secret. The file may hold its hash, but not the value
  // itself.
  expect(readFileSync(join(folder, "sessions"), "utf8")).not.toContain(cookie.split("=")[1]);

  // The key is used up by now. The answer is still a redirect, but it brings no cookie.
  const again = await ask(address);
  expect(again.headers["set-cookie"]).toBeUndefined();
  expect(await ask(origin)).toMatchObject({ status: 403, body: expect.stringContaining("The terminal in which") });
  expect(await ask(address, { headers: { cookie } })).toMatchObject({ status: 303, headers: { location: `${origin}/` } });
});

test("a second browser that asks gets an address of its own, which works once; other sites get none", async () => {
  await signIn();
  // The list is shared by the whole file, and refusals in earlier tests have filled it.
  invitations.length = 0;
  // This request gets the detour page, for which no invitation is made.
  await ask(origin, { headers: { "sec-fetch-site": "cross-site" } });
  expect(invitations).toEqual([]);
  await ask(origin);
  // The server calls `onRefused` in the same turn in which it ends the response, so the address is
  // here before `ask` resolves.
  const [address = ""] = invitations;
  // Asking again doesn't change a key that nobody has used yet.
  expect(server.invite()).toBe(address);
  expect((await ask(address)).headers["set-cookie"]).toHaveLength(1);
  expect((await ask(address)).headers["set-cookie"]).toBeUndefined();
});

test("another server of this machine, which gets the cookie too, can do nothing with it", async () => {
  const { cookie, pass } = await signIn();
  const echo = (headers: IncomingHttpHeaders) => ask(`${origin}/api/echo`, { method: "POST", headers: { origin, cookie, ...headers } });
  // The last wrong pass is the cookie's own value: holding the cookie must not be enough to act.
  for (const wrong of ["", "x", cookie.split("=")[1] ?? ""]) {
    await expect(openSocket({ origin, headers: { cookie } }, wrong), wrong).rejects.toThrow("403");
    expect(await echo({ "x-daravor-pass": wrong }), wrong).toMatchObject({ status: 403 });
    expect(await ask(`${origin}/pass`, { headers: { cookie, "x-daravor-pass": wrong } }), wrong).toMatchObject({ status: 403 });
  }
  expect(await ask(`${origin}/pass`, { headers: { cookie, "x-daravor-pass": pass } })).toMatchObject({ status: 204 });
  expect(await echo({ "x-daravor-pass": pass })).toMatchObject({ status: 200, body: "echo" });
  // This path shows the refusal page even to a browser with a valid cookie.
  expect(await ask(`${origin}/locked`, { headers: { cookie } })).toMatchObject({ status: 403, body: expect.stringContaining("The terminal in which") });

  // A browser that was let in before, by its cookie alone.
  await server.close();
  // One line with the hex SHA-256 of the cookie's value and no pass: the cookie is known, but the
  // old pass no longer counts.
  writeFileSync(join(folder, "sessions"), `${createHash("sha256").update(cookie.split("=")[1] ?? "").digest("hex")}\n`);
  await startServer(Number(new URL(origin).port));
  await expect(openSocket({ origin, headers: { cookie } }, pass)).rejects.toThrow("403");
  const again = await ask(server.openingAddress, { headers: { cookie } });
  // The browser keeps its cookie and gets just a new pass.
  expect(again.headers["set-cookie"]?.[0]).toContain(cookie);
  const newPass = again.headers.location?.split("#pass=")[1];
  await openSocket({ origin, headers: { cookie } }, newPass);

  // After the next start it gets another pass, which a crash can take from it.
  await server.close();
  await startServer(Number(new URL(origin).port));
  // This server is a new object, so it can know the pass only from what was stored before the
  // restart.
  await openSocket({ origin, headers: { cookie } }, newPass);
  await ask(server.openingAddress, { headers: { cookie } });
  // The answer just before went unread, as if the browser had crashed before keeping it. The
  // earlier pass must still work.
  await openSocket({ origin, headers: { cookie } }, newPass);
});

test("another name of this machine leads to the one address that the browser stores data for", async () => {
  const { port } = new URL(origin);
  const answer = await ask(`${origin}/?popout=system`, { headers: { host: `localhost:${port}` } });
  expect(answer).toMatchObject({ status: 303, headers: { location: `${origin}/?popout=system` } });
});

test("a link on another page, for which the browser keeps the cookie back, still opens the studio", async () => {
  // The destination `document` keeps this from counting as foreign. With `script` instead, it
  // would be turned away before the detour page.
  const answer = await ask(`${origin}/?prompt=x`, { headers: { "sec-fetch-site": "cross-site", "sec-fetch-dest": "document" } });
  expect(answer.body).toContain('http-equiv="refresh" content="0; url=/"');
  // The other page keeps no hold of the window that it has opened.
  expect(answer.headers).toMatchObject({ "cross-origin-opener-policy": "same-origin-allow-popups" });
});

test("files of the page are served, and nothing beside them", async () => {
  const { cookie } = await signIn();
  const script = await ask(`${origin}/assets/index-1a2b.js`, { headers: { cookie } });
  expect(script).toMatchObject({ status: 200, body: "run()" });
  expect(script.headers).toMatchObject({
    "content-type": "text/javascript; charset=utf-8", "cache-control": "max-age=31536000, immutable",
  });
  // An encoded slash hides the `..` from the URL parser, so these paths reach the page source
  // unresolved. The others name a folder, a null byte, a broken escape and an empty name. The
  // cookie is sent because without it the answer would be 403, which proves nothing about files.
  for (const path of ["/..%2fsecret.txt", "/assets/..%2f..%2fsecret.txt", "/assets", "/%00", "/%zz", "//"]) {
    expect(await ask(origin + path, { headers: { cookie } }), path).toMatchObject({ status: 404 });
  }
});

test("files come compressed in a way that the browser understands, and anew after a build", async () => {
  const { cookie } = await signIn();
  // 7 characters times 1000 make 7000, repeated enough to shrink below the 100 bytes expected
  // further down.
  const script = "run(1);".repeat(1000);
  writeFileSync(join(folder, "page/assets/index-1a2b.js"), script);
  writeFileSync(join(folder, "page/assets/inter-3c4d.woff2"), "font");
  const open = async (path: string, acceptEncoding?: string) => {
    // The range is sent to show that it is ignored: the answer stays 200 with the whole file,
    // since a slice of packed bytes could not be unpacked.
    const headers = { cookie, range: "bytes=0-9", ...(acceptEncoding && { "accept-encoding": acceptEncoding }) };
    const { status, headers: answer, bytes } = await ask(origin + path, { headers });
    const coding = answer["content-encoding"];
    const unpacked = coding === "br" ? brotliDecompressSync(bytes) : coding === "gzip" ? gunzipSync(bytes) : bytes;
    return { status, coding, vary: answer["vary"], length: Number(answer["content-length"]), text: String(unpacked), sent: bytes.length };
  };
  const path = "/assets/index-1a2b.js";
  const packed = await open(path, "gzip, deflate, br, zstd");
  // The length has to be that of the packed bytes on the wire, not the 7000 of the script.
  expect(packed).toMatchObject({ status: 200, coding: "br", vary: "accept-encoding", length: packed.sent, text: script });
  expect(packed.sent).toBeLessThan(100);
  const head = await ask(origin + path, { method: "HEAD", headers: { cookie, "accept-encoding": "br" } });
  expect(head).toMatchObject({ body: "", headers: { "content-encoding": "br", "content-length": String(packed.sent) } });
  // `q=0` forbids brotli, and the coding's name counts in any case, so gzip is left.
  expect(await open(path, "GZIP;q=0.5, br;q=0")).toMatchObject({ coding: "gzip", text: script });
  // Even the plain answer names `vary`, or a cache could hand it out regardless of what a browser
  // accepts. The font below has one form, so it needs none.
  expect(await open(path)).toMatchObject({ coding: undefined, vary: "accept-encoding", length: script.length, text: script });
  expect(await open("/assets/inter-3c4d.woff2", "br")).toMatchObject({ coding: undefined, vary: undefined, text: "font" });

  expect(await open("/", "br")).toMatchObject({ coding: "br", text: expect.stringContaining("The studio itself") });
  // The server keeps running, so a packed copy of the old page must not be served again.
  writeFileSync(join(folder, "page/index.html"), "<html><head></head><body>A new build</body></html>");
  expect(await open("/", "br")).toMatchObject({ text: expect.stringMatching(/daravor-host-socket.*A new build/) });
});

test("requests from anywhere but the studio's own page are refused", async () => {
  const { cookie, pass } = await signIn();
  const { port } = new URL(origin);
  // Each entry changes a request that would pass otherwise, with a valid cookie and pass. A host
  // without the port fails because the port is compared too, and the neighbouring port is another
  // origin. The last entry has no origin, so the `sec-fetch` headers decide.
  const foreign: IncomingHttpHeaders[] = [
    { host: `studio.example:${port}` },
    { host: "127.0.0.1" },
    { origin: "https://studio.example" },
    { origin: "null" },
    { origin: `http://127.0.0.1:${Number(port) + 1}` },
    { "sec-fetch-site": "same-site", "sec-fetch-dest": "script" },
  ];
  for (const headers of foreign) {
    const answer = await ask(`${origin}/api/echo`, { method: "POST", headers: { cookie, "x-daravor-pass": pass, ...headers } });
    expect(answer, JSON.stringify(headers)).toMatchObject({ status: 403 });
  }
  // In turn: no cookie, no origin, and the origin of another port. A socket without an origin is
  // refused even with a valid cookie and pass.
  for (const options of [{ origin }, { headers: { cookie } }, { origin: "http://localhost:3000", headers: { cookie } }]) {
    await expect(openSocket(options, pass), JSON.stringify(options)).rejects.toThrow("403");
  }
});

test("a client that asks for no path and never hangs up is refused, and doesn't keep the host from ending", async () => {
  const { cookie } = await signIn();
  const { host, port } = new URL(origin);
  // `allowHalfOpen` keeps this side open after the server has ended its own, so the connection
  // doesn't go away by itself.
  const client = connect({ host: "127.0.0.1", port: Number(port), allowHalfOpen: true });
  const headers = { host, origin, cookie, connection: "Upgrade", upgrade: "websocket" };
  const lines = Object.entries(headers).map(([name, value]) => `${name}: ${value}\r\n`);
  // Written by hand to send `*` as the target. Joined to the host it would give no valid URL, so
  // it must be refused before it is parsed.
  client.write(`GET * HTTP/1.1\r\n${lines.join("")}\r\n`);
  const answer = await new Promise((resolve) => client.once("data", resolve));
  expect(String(answer)).toContain("403");
  // Resolves because the server destroys its open connections. `afterEach` closes it once more,
  // which also resolves: Node hands the error for a stopped server to the callback.
  await server.close();
  client.destroy();
});

test("calls are answered side by side, and a malformed message disturbs none of them", async () => {
  const { cookie, pass } = await signIn();
  const { socket, next } = await openSocket({ origin, headers: { cookie } }, pass);
  expect(await next()).toMatchObject({ hello: { operations: ["vaultList", "projectReadFile"] } });

  socket.send(JSON.stringify({ call: 1, name: "projectReadFile", args: ["/project", "PLAN.md"] }));
  // These get no reply at all, which shows in the next message being the reply to call 3.
  for (const noCall of ["{", "null", '{"call":2}', '{"call":"2","name":"vaultList","args":[]}']) socket.send(noCall);
  socket.send(Buffer.from([1, 2, 3]));
  socket.send(JSON.stringify({ call: 3, name: "projectReadFile", args: [7] }));
  // Every plain object inherits `toString`, so looking the name up without care would find a
  // function.
  socket.send(JSON.stringify({ call: 4, name: "toString", args: [] }));
  socket.send(JSON.stringify({ call: 5, name: "vaultList", args: [] }));
  expect(await next()).toMatchObject({ reply: 3, error: expect.stringContaining("Wrong arguments for projectReadFile") });
  expect(await next()).toEqual({ reply: 4, error: 'The host has no operation "toString".' });
  expect(await next()).toEqual({ reply: 5, value: [] });
  // Call 1 was sent first and is answered last. Call 3 was refused before it reached the
  // operation, so this still resolves call 1.
  answerSlowCall("text");
  expect(await next()).toEqual({ reply: 1, value: "text" });
});

test("a window outlives a short loss of its socket, and misses no event", async () => {
  // Just these two are faked, so sockets go on working. `vi.waitFor` moves the faked clock on a
  // little with each poll.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const { cookie, pass } = await signIn();
  const options = { origin, headers: { cookie } };
  const onClosed = vi.fn();
  const first = await openSocket(options, pass);
  const firstWindow = pageWindow;
  firstWindow.onClosed(onClosed);
  first.socket.terminate();
  // The server learns of the loss some time after `terminate`. A picture that can't be sent is the
  // sign that it has.
  await vi.waitFor(() => expect(firstWindow.sendPicture(new Uint8Array(1))).toBe(false));
  // Sent while no socket is there, so the window has to keep it until the next one connects.
  firstWindow.sendEvent("onDockedViewEvent", { webContentsId: 1, type: "dialog-closed" });

  const second = await openSocket(options, pass);
  expect(await second.next()).toHaveProperty("hello");
  expect(await second.next()).toEqual({ event: "onDockedViewEvent", detail: { webContentsId: 1, type: "dialog-closed" } });
  // Both sockets name the window `first`, so no second one was opened and the families were not
  // asked again.
  expect(pageWindow).toBe(firstWindow);
  // Far longer than a lost window is kept, so the new socket must have stopped the countdown.
  vi.advanceTimersByTime(60_000);
  expect(onClosed).not.toHaveBeenCalled();

  second.socket.terminate();
  await vi.waitFor(() => expect(firstWindow.sendPicture(new Uint8Array(1))).toBe(false));
  vi.advanceTimersByTime(15_000);
  expect(onClosed).toHaveBeenCalledOnce();
});

interface Answer {
  status: number | undefined;
  headers: IncomingHttpHeaders;
  body: string;
  bytes: Buffer;
}

/** Unlike `fetch` it sends any header, such as a false host. */
function ask(url: string, options: { method?: string; headers?: IncomingHttpHeaders } = {}): Promise<Answer> {
  // Resolves for any status and follows no redirect, so tests can look at a 303 or 403 itself. It
  // rejects when the connection fails.
  return new Promise((resolve, reject) => {
    const sent = request(url, options, async (response) => {
      const bytes = await buffer(response);
      // The raw bytes are kept too, because turning packed data into a string would damage it.
      resolve({ status: response.statusCode, headers: response.headers, body: String(bytes), bytes });
    });
    sent.on("error", reject).end();
  });
}

/**
 * Uses up the current key, so a second call without an `invite` between gets no cookie and returns
 * two empty strings.
 */
async function signIn(): Promise<{ cookie: string; pass: string }> {
  const { headers } = await ask(server.openingAddress);
  return { cookie: headers["set-cookie"]?.[0]?.split(";")[0] ?? "", pass: headers.location?.split("#pass=")[1] ?? "" };
}

async function openSocket(options: { origin?: string; headers?: Record<string, string> }, pass = "none") {
  // The pass travels as the subprotocol, where the server reads it. An empty one sends no such
  // header, while leaving it out sends `none`.
  const socket = new WebSocket(`${origin.replace("http", "ws")}/socket?window=first`, pass ? [pass] : [], options);
  const messages: unknown[] = [];
  // Listens before the socket opens, so that the greeting isn't missed.
  socket.on("message", (data) => messages.push(JSON.parse(String(data))));
  // When the server refuses, `ws` puts the status into the error's message, which is why tests
  // look for `403` in it.
  await new Promise((resolve, reject) => socket.on("open", resolve).on("error", reject));
  // Takes messages in the order they came. Throwing makes `vi.waitFor` try again until its time is
  // up.
  const next = () => vi.waitFor(() => {
    if (!messages.length) throw new Error("No message came.");
    return messages.shift();
  });
  return { socket, next };
}
