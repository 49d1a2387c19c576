import { createServer, type RequestListener, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";
import { afterAll, afterEach, beforeAll, expect, it, vi } from "vitest";
import { outsideHeader, readOutsideHeader, writeOutsideHeader } from "#common/net/outside-call.ts";
import { handleOutsideFetch } from "./outside-fetch.ts";

/** Set where this machine's servers play services on the internet. */
const world = vi.hoisted(() => ({ isPublic: false }));
vi.mock("#common/net/private-address.ts", async (importOriginal) => {
  const real = await importOriginal<typeof import("#common/net/private-address.ts")>();
  return { ...real, isPrivateHost: (host: string) => !world.isPublic && real.isPrivateHost(host) };
});
vi.mock("node:dns", async (importOriginal) => {
  const dns = await importOriginal<typeof import("node:dns")>();
  const lookup = (_name: string, options: object, callback: () => void) => dns.lookup("127.0.0.1", options, callback);
  return { ...dns, lookup };
});

const servers: Server[] = [];
let studio: string;
let service: string;
let otherService: string;

async function serve(listener: RequestListener): Promise<string> {
  const server = createServer(listener);
  servers.push(server);
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

/** Redirects as its path says, /<status>/<address>, or tells what it was sent. */
const answer: RequestListener = async (request, response) => {
  const [, status, target] = request.url?.match(/^\/(\d+)\/(.*)/) ?? [];
  if (status) return void response.writeHead(Number(status), { location: decodeURIComponent(target ?? "") }).end();
  if (request.url === "/other-protocol") return void request.socket.write("HTTP/1.1 101 Other\r\nconnection: upgrade\r\nupgrade: x\r\n\r\n");
  response.setHeader("set-cookie", "daravor_session=stolen").setHeader("clear-site-data", '"*"');
  response.end(JSON.stringify({ method: request.method, key: request.headers["x-api-key"], body: await text(request) }));
};

beforeAll(async () => {
  studio = await serve(handleOutsideFetch);
  service = await serve(answer);
  otherService = await serve(answer);
});
afterEach(() => {
  world.isPublic = false;
});
afterAll(() => {
  for (const server of servers) server.close().closeAllConnections();
});

async function callOutside(address: string, isOwnersAddress: boolean, method = "POST") {
  const call = { address, method, headers: { "X-Api-Key": "key" }, isOwnersAddress };
  const reply = await fetch(studio, { method: "POST", headers: { [outsideHeader]: writeOutsideHeader(call) }, body: "prompt" });
  return { headers: reply.headers, head: readOutsideHeader(reply.headers.get(outsideHeader)), body: await reply.text() };
}

it("reaches the local network only for the owner's addresses, and never the studio itself", async () => {
  const port = new URL(service).port;
  const refused: [string, boolean, string][] = [
    [service, false, "127.0.0.1 lies in the local network"],
    [`http://shop.test:${port}/`, false, "shop.test lies in the local network"],
    [`${service}/307/${encodeURIComponent(otherService)}`, true, "127.0.0.1 lies in the local network"],
    [`${service}/307/http%3A%2F%2Flocalhost%3A9222%2Fjson`, true, "daemon port (:9222)"],
    ["http://[::ffff:169.254.169.254]/", true, "link-local endpoint"],
    [studio, true, "The studio does not call itself"],
    [studio.replace("127.0.0.1", "0.0.0.0"), true, "The studio does not call itself"],
    ["file:///etc/passwd", true, "no web address"],
  ];
  for (const [address, isOwners, reason] of refused) {
    expect(await callOutside(address, isOwners), address).toMatchObject({ head: null, body: expect.stringContaining(reason) });
  }
  for (const method of ["POST", "DELETE"]) {
    expect(JSON.parse((await callOutside(`http://localhost:${port}/`, true, method)).body)).toMatchObject({ method, body: "prompt" });
  }
});

it("follows redirects as a browser does, and takes keys to no other origin", async () => {
  world.isPublic = true;
  const there = encodeURIComponent(otherService.replace("127.0.0.1", "shop.test"));
  const received: [string, object][] = [
    ["/307/%2Fhere", { method: "POST", key: "key", body: "prompt" }],
    ["/302/%2Fhere", { method: "GET", key: "key", body: "" }],
    [`/308/${there}`, { method: "POST", body: "prompt" }],
    [`/303/${there}`, { method: "GET", body: "" }],
    [`/307/${encodeURIComponent(`${otherService}/307/${encodeURIComponent(service)}`)}`, { method: "POST", body: "prompt" }],
  ];
  for (const [path, expected] of received) {
    expect(JSON.parse((await callOutside(service + path, false)).body), path).toEqual(expected);
  }
  expect((await callOutside(`${service}/307/`, false)).head).toMatchObject({ status: 307 });
  expect((await callOutside(`${service}/307/%3Fagain`, false)).body).toContain("redirects without end");
});

it("keeps what a service says to browsers away from the studio's origin", async () => {
  const { headers, head } = await callOutside(service, true);
  expect([headers.get("set-cookie"), headers.get("clear-site-data")]).toEqual([null, null]);
  expect(head).toMatchObject({ status: 200, headers: { "clear-site-data": '"*"' } });
});

it("ends a call that a service answers in another protocol", async () => {
  expect(await callOutside(`${service}/other-protocol`, true)).toMatchObject({ head: null, body: expect.stringContaining("can't be reached") });
});
