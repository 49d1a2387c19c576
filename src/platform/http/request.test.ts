/*
 * Checks `request` against real servers on this computer, once with calls made by the page and
 * once by way of the host. One server plays the service, with a path for each way of answering or
 * failing; the other runs the host's own handler, and the stubbed fetch sends relative addresses
 * to it. Both ways must give the same results and reasons, whether a call fails before its answer
 * or while the body is read. The two servers start before the tests and are closed after them.
 */
import { createServer, type IncomingMessage, type RequestListener, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";
import { gzipSync } from "node:zlib";
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { handleOutsideFetch } from "../../../host/server/outside-fetch.ts";
import { readLines } from "./line-reader.ts";
import { request, type RequestOptions } from "./request.ts";

const servers: Server[] = [];
let service: string;
let studio: string;
/**
 * Made anew for each request to the service; settles when its response closes, whichever side
 * ended it.
 */
let wasLeft: Promise<void>;

async function serve(listener: RequestListener): Promise<string> {
  const server = createServer(listener);
  servers.push(server);
  // Port 0 lets the system pick a free one, which address() tells once the server listens.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

async function answer(incoming: IncomingMessage, response: ServerResponse): Promise<void> {
  const { pathname } = new URL(incoming.url ?? "", service);
  wasLeft = new Promise((resolve) => response.on("close", resolve));
  switch (pathname) {
    // Leaves the response untouched, so the caller waits for a status that doesn't come.
    case "/silent": return;
    case "/stalls": return void response.write("one\n");
    // Destroyed once the line is written out, so that the reader gets it before the connection
    // breaks.
    case "/breaks": return void response.write("one\n", () => response.destroy());
    case "/busy": return void response.writeHead(429, { "retry-after": "30" }).end("Too many");
    case "/empty": return void response.writeHead(204).end();
    case "/turned-away": return void response.writeHead(403, { "content-type": "text/html" }).end("<html>");
    case "/packed": return void response.writeHead(200, { "content-encoding": "gzip" }).end(gzipSync("unpacked"));
    default:
      response.writeHead(200, { "content-type": "application/json", "set-cookie": "a=b", "clear-site-data": '"*"' });
      response.end(JSON.stringify({ method: incoming.method, headers: incoming.headers, body: await text(incoming) }));
  }
}

beforeAll(async () => {
  service = await serve(answer);
  studio = await serve(handleOutsideFetch);
  const { fetch } = globalThis;
  // Calls the saved fetch, as the global one is now this stub. An absolute address stays as it is,
  // while a bare path is completed with the studio's.
  vi.stubGlobal("fetch", (address: string, init: RequestInit) => fetch(new URL(address, studio), init));
});

afterAll(() => {
  vi.unstubAllGlobals();
  // close() waits for open connections, and answers that never end, as that of /stalls, would keep
  // it waiting.
  for (const server of servers) server.close().closeAllConnections();
});

async function echo(address: string, options: RequestOptions) {
  const result = await request(address, options);
  if (!result.ok) throw new Error(result.error);
  return { response: result.response, received: await result.response.json() as { method: string; headers: Record<string, string>; body: string } };
}

describe.each(["page", "host"] as const)("a call made by the %s", (via) => {
  const owners = { via, isOwnersAddress: true };

  beforeEach(() => {
    // Whatever is looked for in the document, the host's run finds an element with "/socket" and
    // the page's run finds nothing.
    vi.stubGlobal("document", { querySelector: () => (via === "host" ? { content: "/socket" } : null) });
  });

  it("brings method, headers and body there and the answer back", async () => {
    // A header's value can't end in a line feed or hold "•": the first is cut off, and the second
    // arrives as its three UTF-8 bytes in percent signs.
    const headers = { "X-Api-Key": "key\n", "X-Copied-Key": "sk-•", "content-type": "application/json" };
    const { response, received } = await echo(`${service}/echo`, { ...owners, method: "POST", headers, body: '{"a":"ü"}' });
    expect(received).toMatchObject({
      method: "POST", body: '{"a":"ü"}', headers: { "x-api-key": "key", "x-copied-key": "sk-%E2%80%A2", "content-type": "application/json" },
    });
    expect(response.headers.get("content-type")).toBe("application/json");
    const form = new FormData();
    form.set("file", new Blob([new Uint8Array([0, 255])]), "voice.wav");
    // No content type is given here, since the boundary in it is made up when the form is written
    // out.
    const upload = await echo(`${service}/echo`, { ...owners, method: "POST", body: form });
    expect(upload.received.headers["content-type"]).toMatch(/^multipart\/form-data; boundary=/);
    expect(upload.received.body).toContain("voice.wav");
  });

  // A time limit and a stop both come as an aborted signal, and its reason tells them apart. The
  // caller's 50 ms start when this table is built, so they may have run out before the test
  // begins.
  it.each([
    ["an error status", "/busy", {}, "status"],
    ["an answer that never begins", "/silent", { firstByteMs: 50 }, "timeout"],
    ["the caller's own time limit", "/silent", { signal: AbortSignal.timeout(50) }, "timeout"],
    ["the caller's stop", "/silent", { signal: AbortSignal.abort() }, "aborted"],
  ])("tells %s", async (_case, path, options, reason) => {
    // The address carries a key, which the error's text must not repeat.
    expect(await request(`${service}${path}?key=secret`, { ...owners, ...options })).toMatchObject({
      ok: false, reason, error: expect.not.stringContaining("secret"),
    });
  });

  it("tells that nobody answers at an address", async () => {
    expect(await request("http://127.0.0.1:1/?key=secret", owners)).toMatchObject({
      ok: false, reason: "network", error: expect.not.stringContaining("secret"),
    });
  });

  it("keeps status, headers and text of an error answer, and takes empty and packed ones", async () => {
    const busy = await request(`${service}/busy`, owners);
    if (busy.ok || busy.reason !== "status") throw new Error("not a status");
    expect([busy.response.status, busy.response.headers.get("retry-after"), await busy.response.text()]).toEqual([429, "30", "Too many"]);
    expect(await request(`${service}/empty`, owners)).toMatchObject({ ok: true, response: { status: 204 } });
    const packed = await request(`${service}/packed`, owners);
    // Whoever unpacks the gzip on the way, the caller must get the plain text.
    expect(packed.ok && await packed.response.text()).toBe("unpacked");
  });

  it.each([
    ["silence", "/stalls", { silenceMs: 50 }, "timeout"],
    ["a lost connection", "/breaks", {}, "network"],
  ])("hands over what came before %s", async (_case, path, options, reason) => {
    // The status has arrived by then, so the result is ok; the failure comes later, from reading
    // the body, and must still carry its reason.
    const result = await request(`${service}${path}`, { ...owners, ...options });
    if (!result.ok || !result.response.body) throw new Error("no answer");
    const lines = readLines(result.response.body);
    expect(await lines.next()).toEqual({ done: false, value: "one" });
    await expect(lines.next()).rejects.toMatchObject({ reason });
  });

  it("ends the service's work when the caller stops reading", async () => {
    const result = await request(`${service}/stalls`, owners);
    if (!result.ok || !result.response.body) throw new Error("no answer");
    for await (const _line of readLines(result.response.body)) break;
    // If the stop did not reach the service, its response would stay open and this would wait
    // until the test times out.
    await wasLeft;
  });
});

// The hosts are functions because `service` gets its value in beforeAll, after this table is
// built. The 403 page lacks the host's header and is no plain text, so the owner gets the sentence
// with the status.
it.each([
  ["is gone", () => "http://127.0.0.1:1", "host does not answer"],
  ["no longer knows this browser", () => `${service}/turned-away`, "host refused the call (status 403)"],
])("blames the host, not the service, when the host %s", async (_case, host, reason) => {
  vi.stubGlobal("document", { querySelector: () => ({ content: "/socket" }) });
  const { fetch } = globalThis;
  // Every call goes to the chosen host, whatever its address, so the shop itself is not asked.
  vi.stubGlobal("fetch", (_address: string, init: RequestInit) => fetch(host(), init));
  expect(await request("https://shop.test/", { via: "host" })).toMatchObject({ ok: false, error: expect.stringContaining(reason) });
  vi.stubGlobal("fetch", fetch);
});
