/*
 * Runs a real browser through `DockedViews` against servers on this machine, to see what leaves it
 * rather than what its preferences say. Resolver rules lead invented `.test` names to local ports,
 * so nothing depends on outside servers. Both tests must show that something was not sent, so each
 * first waits for a sign that the page got far enough to send it.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { createServer as createPageServer } from "node:http";
import { createServer, type AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it, vi } from "vitest";
import { DockedViews } from "../views/docked-views.ts";
import type { PageWindow } from "../operations/operation-family.ts";

it("no page has the browser look up a server ahead, whose name could tell something", async () => {
  const folder = mkdtempSync(join(tmpdir(), "daravor-ahead-"));
  const connected = vi.fn();
  const opened = vi.fn();
  // A bare TCP server, as a preconnect opens a connection without any request: an HTTP handler
  // would never hear of it.
  const elsewhere = createServer((socket) => void (connected(), socket.destroy()));
  const site = createPageServer((_, response) => {
    response.setHeader("content-type", "text/html").end('<link rel="preconnect" href="http://secret-4711.test"><p>Tea');
    opened();
  });
  const listen = (server: typeof elsewhere) => new Promise<number>((resolve) => server.listen(0, "127.0.0.1", () => resolve((server.address() as AddressInfo).port)));
  // `shop.test` fits both patterns, so its own rule comes first.
  const places = `MAP shop.test 127.0.0.1:${await listen(site)}, MAP *.test 127.0.0.1:${await listen(elsewhere)}`;
  const views = new DockedViews({ profilesFolder: folder, downloadsFolder: folder, extraFlags: [`--host-resolver-rules=${places}`] });
  const window: PageWindow = { id: "main", sendEvent: () => {}, sendPicture: () => true, onClosed: () => () => {} };
  await views.open(window, { url: "http://shop.test/", partition: "persist:shop", allowPopups: false, width: 300, height: 200 });
  await vi.waitFor(() => expect(opened).toHaveBeenCalled(), 20_000);
  // What doesn't happen can't be awaited: the browser gets a second after the page was served.
  await new Promise((resolve) => setTimeout(resolve, 1000));
  expect(connected).not.toHaveBeenCalled();
  await views.close();
  for (const server of [site, elsewhere]) server.close();
  rmSync(folder, { recursive: true, force: true, maxRetries: 3 });
});

it("a page that embeds something of another site sends no cookies there, whatever the browser does by default", async () => {
  const folder = mkdtempSync(join(tmpdir(), "daravor-cookies-"));
  mkdirSync(join(folder, "shop", "Default"), { recursive: true });
  // `setPreferences` lays its 1 over this 0, so the result can't come from the browser's default
  // alone.
  writeFileSync(join(folder, "shop", "Default", "Preferences"), JSON.stringify({ profile: { cookie_controls_mode: 0 } }));
  // By path. An entry with undefined means that a request came without cookies, no entry that none
  // came.
  const cookies = new Map<string, string | undefined>();
  const site = createPageServer(({ url = "", headers }, response) => {
    cookies.set(url, headers.cookie);
    const { port } = site.address() as AddressInfo;
    response.setHeader("content-type", "text/html").end(url === "/shop" ? `<iframe src="http://localhost:${port}/cancel?order=9"></iframe>` : "Tea");
  });
  await new Promise<void>((resolve) => site.listen(0, "127.0.0.1", resolve));
  const { port } = site.address() as AddressInfo;
  const views = new DockedViews({ profilesFolder: folder, downloadsFolder: folder, extraFlags: [`--host-resolver-rules=MAP shop.test 127.0.0.1:${port}`] });
  const window: PageWindow = { id: "main", sendEvent: () => {}, sendPicture: () => true, onClosed: () => () => {} };
  const opening = await views.open(window, { url: `http://localhost:${port}/`, partition: "persist:shop", allowPopups: false, width: 300, height: 200 });
  const view = opening.ok ? views.find(opening.webContentsId) : undefined;
  // With `SameSite=None`, which needs `secure`, the cookie may go into frames of other sites.
  // Otherwise its own attribute could keep it back, and the test would prove nothing.
  await view?.session.send("Network.setCookie", { url: `http://localhost:${port}/`, name: "session", value: "ana", secure: true, sameSite: "None" });
  await view?.load(`http://localhost:${port}/own`);
  await view?.load("http://shop.test/shop");
  // `/own` shows that the cookie exists and is sent at home, the other that the frame did ask.
  await vi.waitFor(() => expect([cookies.get("/own"), cookies.has("/cancel?order=9")]).toEqual(["session=ana", true]), 20_000);
  expect(cookies.get("/cancel?order=9")).toBeUndefined();
  await views.close();
  site.close();
  rmSync(folder, { recursive: true, force: true, maxRetries: 3 });
});
