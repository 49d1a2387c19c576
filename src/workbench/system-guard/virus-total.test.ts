/*
 * Feeds lookUpHash prepared answers through a stubbed fetch and checks both its verdict and the
 * request. The hash may stand only in the address, the key goes in a header, and nothing is sent
 * as a body.
 */
import { afterEach, expect, it, vi } from "vitest";
import { lookUpHash } from "./virus-total.ts";

// No host socket is found here, and the lookup runs through the stubbed fetch.
vi.mock("#platform/shell/host-socket.ts", () => ({ findHostSocketPath: () => undefined }));
const fetched = vi.fn<typeof fetch>();
vi.stubGlobal("fetch", fetched);
afterEach(() => void fetched.mockReset());

// The 60 harmless are the 60 undetected plus 0 harmless; the two timeouts don't count. A 404 is a
// proper answer, not an error, and a page that isn't JSON gives an error instead of throwing.
it.each<[string, Response, object]>([
  ["known", Response.json({ data: { attributes: { last_analysis_stats: { malicious: 3, suspicious: 1, undetected: 60, harmless: 0, timeout: 2 } } } }), { ok: true, found: true, malicious: 3, suspicious: 1, harmless: 60 }],
  ["unknown", Response.json({}, { status: 404 }), { ok: true, found: false }],
  ["a wrong key", Response.json({}, { status: 401 }), { ok: false, error: "VirusTotal doesn't take this key." }],
  ["no answer of theirs", new Response("<html>"), { ok: false, error: "VirusTotal's answer can't be read." }],
])("asks for a program by its hash alone: %s", async (_case, response, verdict) => {
  fetched.mockResolvedValue(response);
  expect(await lookUpHash("ab12", "key-1")).toMatchObject(verdict);
  const [address, call] = fetched.mock.lastCall ?? [];
  expect(address).toMatch(/^https:\/\/www\.virustotal\.com\/.*\/ab12$/);
  expect(call).toMatchObject({ headers: { "x-apikey": "key-1" } });
  expect(call?.body).toBeUndefined();
});
