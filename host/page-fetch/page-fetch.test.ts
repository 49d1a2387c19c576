/*
 * Runs the fetch against a small server on this computer, whose answers stand in `pages` by path,
 * and so covers redirects, packing, charsets, size and refusals over a real connection. The server
 * must listen before the first case, because its port is known only then. `readHtml` is also
 * tested alone, with markup in a string, for what it shows and for the time it takes.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { gzipSync } from "node:zlib";
import { afterAll, beforeAll, expect, it } from "vitest";
import { headlessFetchPage } from "./page-fetch-family.ts";
import { readHtml } from "./read-html.ts";

const words = "Words that can be read without any script. ".repeat(8);
/**
 * "/huge" has 400,000 paragraphs of 21 characters, about 8.4 million bytes, and so goes beyond the
 * 3,000,000 that are read. "/endless" leads to itself until the redirects are used up.
 */
const pages: Record<string, { status?: number; headers?: Record<string, string>; body?: string | Buffer }> = {
  "/packed": { headers: { "content-encoding": "gzip" }, body: gzipSync(`<title>Packed</title><p>${words}`) },
  "/moved": { status: 302, headers: { location: "/packed" } },
  "/to-metadata": { status: 302, headers: { location: "http://169.254.169.254/latest" } },
  "/to-file": { status: 302, headers: { location: "file:///etc/passwd" } },
  "/endless": { status: 302, headers: { location: "/endless" } },
  "/made-by-scripts": { body: `<div id="root"></div><script src="/app.js"></script>` },
  "/wall": { status: 403, headers: { "cf-mitigated": "challenge" }, body: "<title>Just a moment...</title>" },
  "/picture": { headers: { "content-type": "image/png" }, body: "x" },
  "/broken": { status: 500, body: words },
  "/old": { headers: { "content-type": "text/html; charset=iso-8859-1" }, body: Buffer.from("<title>Tee f\xfcr 4 \x80</title>", "latin1") },
  "/huge": { body: `<title>Huge</title>${"<p>More and more.</p>".repeat(400_000)}` },
};
const server = createServer((request, response) => {
  // A path without an entry answers 404, and an entry's own headers replace the default type.
  const { status = 200, headers = {}, body = "" } = pages[request.url ?? ""] ?? { status: 404 };
  response.writeHead(status, { "content-type": "text/html", ...headers }).end(body);
});
// Port 0 lets the system choose a free one, so runs side by side don't collide.
beforeAll(() => new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve)));
afterAll(() => void server.close());

// Only the fields named in a row are compared. In "/old", byte 0x80 comes out as "€" because the
// web reads the label iso-8859-1 as windows-1252.
it.each([
  ["/moved", { ok: true, title: "Packed", bodyText: words.trim(), needsFullBrowser: false, isSecurityBlocked: false }],
  ["/to-metadata", { ok: false, error: expect.stringContaining("blocked") }],
  ["/to-file", { ok: false, error: expect.any(String) }],
  ["/endless", { ok: false, error: expect.stringContaining("redirects without end") }],
  ["/made-by-scripts", { ok: true, needsFullBrowser: true }],
  ["/wall", { isSecurityBlocked: true }],
  ["/picture", { needsFullBrowser: true }],
  ["/broken", { ok: false }],
  ["/old", { title: "Tee für 4 €" }],
  ["/huge", { ok: true, title: "Huge" }],
])("fetches %s", async (path, expected) => {
  const { port } = server.address() as AddressInfo;
  expect(await headlessFetchPage(`http://127.0.0.1:${port}${path}`)).toMatchObject(expected);
});

it("refuses a blocked address before it asks for it", async () => {
  expect(await headlessFetchPage("http://169.254.169.254/")).toMatchObject({ ok: false, error: expect.stringContaining("blocked") });
});

it("reads nothing of this computer's network for another device", async () => {
  const { port } = server.address() as AddressInfo;
  for (const host of ["127.0.0.1", "localhost", "[::1]", "192.168.1.1"]) {
    expect(await headlessFetchPage(`http://${host}:${port}/old`, { isPublicOnly: true }), host).toEqual({ ok: false, error: expect.stringContaining("only public pages") });
  }
});

it("reads rows, links and fields, and nothing that isn't shown", () => {
  const { text, elements } = readHtml(
    `<style>p{}</style><script>"<p>no</p>"</script><!-- no --><h1>A &amp; B &#8364;</h1><p title="a > b">1 < 2 <b>b</b>old</p>
    <table><tr><td>Ann</td><td>100</td></tr><tr><td>Bob</td><td>200</td></tr></table>
    <a href="/x?a=1&amp;b=2"> Next
    page</a><a href="javascript:no()">No</a><a href="#top">Up</a><input type="hidden" name="no"><input placeholder="Search">`,
    "http://site.test/list/",
  );
  // "bold" stays one word because `b` is inline, and the ">" within the title attribute doesn't
  // end its tag. Links without a usable target still leave their text: "NoUp".
  expect(text).toBe("A & B €\n1 < 2 bold\nAnn | 100\nBob | 200\nNext pageNoUp");
  // The hidden field is left out, and "&amp;" is decoded before the address is resolved.
  expect(elements).toBe('link "Next page" -> http://site.test/x?a=1&b=2\ntextbox "Search"');
});

it("stays quick with hostile text", () => {
  const start = process.cpuUsage();
  // Each piece opens something that is never closed, repeated to about 200,000 characters: a
  // search that starts over at each one would take time that grows with the square of the length.
  for (const piece of ["<a ", "<a href=\"", "<title>", "<", "&", "<!--", "<script>"]) readHtml(piece.repeat(200_000 / piece.length), "http://site.test/");
  // `cpuUsage` counts microseconds, so this allows 3 seconds for all pieces together. Processor
  // time depends less on what else the machine is doing than a clock would.
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(3000);
});
