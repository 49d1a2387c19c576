import { mkdtempSync, rmSync } from "node:fs";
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
  const elsewhere = createServer((socket) => void (connected(), socket.destroy()));
  const site = createPageServer((_, response) => {
    response.setHeader("content-type", "text/html").end('<link rel="preconnect" href="http://secret-4711.test"><p>Tea');
    opened();
  });
  const listen = (server: typeof elsewhere) => new Promise<number>((resolve) => server.listen(0, "127.0.0.1", () => resolve((server.address() as AddressInfo).port)));
  const places = `MAP shop.test 127.0.0.1:${await listen(site)}, MAP *.test 127.0.0.1:${await listen(elsewhere)}`;
  const views = new DockedViews({ profilesFolder: folder, downloadsFolder: folder, extraFlags: [`--host-resolver-rules=${places}`] });
  const window: PageWindow = { id: "main", sendEvent: () => {}, sendPicture: () => true, onClosed: () => () => {} };
  await views.open(window, { url: "http://shop.test/", partition: "persist:shop", allowPopups: false, width: 300, height: 200 });
  await vi.waitFor(() => expect(opened).toHaveBeenCalled(), 20_000);
  await new Promise((resolve) => setTimeout(resolve, 1000));
  expect(connected).not.toHaveBeenCalled();
  await views.close();
  for (const server of [site, elsewhere]) server.close();
  rmSync(folder, { recursive: true, force: true, maxRetries: 3 });
});
