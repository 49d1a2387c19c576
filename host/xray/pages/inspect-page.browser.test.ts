/*
 * Opens a small shop in a real docked browser and checks what the inspection reports about it. A
 * local server plays both the page and its back end, and the page fills a database and fetches its
 * orders by itself. The same made-up name stands in a link, the database and the answer, and must
 * not reach the report.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { XRayOperations } from "#common/operations/xray-operations.ts";
import { DockedViews } from "../../views/docked-views.ts";
import { AnalysisServer } from "../analysis/analysis-server.ts";
import { xrayFamily } from "../xray-family.ts";

/**
 * The title turns to "Ready" only after the database is open and the orders have arrived, which
 * gives the test a moment to wait for.
 */
const shop = `<!doctype html><title>Orders</title>
  <style>body { font-family: Inter, serif; color: #123456 } button { border-radius: 7px; background: rgb(212 160 23) }</style>
  <nav><a href="/orders">Orders</a><a href="/how-it-works">Help</a></nav>
  <main><h1>Orders</h1><a href="/customers/ana-smith">Ana Smith</a><button data-testid="save-order">Save order</button></main>
  <script>
    const opening = indexedDB.open("shop");
    opening.onupgradeneeded = () => opening.result.createObjectStore("cart", { keyPath: "id" }).put({ id: 7, owner: "Ana Smith", since: "2024-05-01" });
    opening.onsuccess = () => fetch("/api/orders?page=1").then((answer) => answer.json()).then(() => { document.title = "Ready"; });
  </script>`;
const orders = JSON.stringify({ total: 1, data: [{ id: 1, customer: { email: "ana-smith@shop.test" } }] });

const folder = mkdtempSync(join(tmpdir(), "xray-pages-"));
/**
 * The resolver rule sends names under `.test` to this computer, so the page can have a host name
 * without a real DNS entry.
 */
const views = new DockedViews({
  profilesFolder: join(folder, "profiles"), downloadsFolder: folder, extraFlags: ["--host-resolver-rules=MAP *.test 127.0.0.1"],
});
const window = { id: "1", sendEvent: () => {}, sendPicture: () => true, onClosed: () => () => {} };
const operations = xrayFamily(views, new AnalysisServer({ program: "" }))(window) as XRayOperations;
/**
 * Paths under `/api/` get the orders, whatever follows; other paths get the page.
 */
const server = createServer(({ url }, response) => {
  const isData = url?.startsWith("/api/");
  response.setHeader("content-type", isData ? "application/json" : "text/html").end(isData ? orders : shop);
});

// Port 0 lets the system choose a free one, which the test asks for once the server listens.
beforeAll(() => new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve)));

// The browser goes first, as its profile lies in the folder that is deleted. Connections kept
// alive would otherwise hold up the server's closing.
afterAll(async () => {
  await views.close();
  server.closeAllConnections();
  server.close();
  rmSync(folder, { recursive: true, force: true });
});

test("a page tells how it is made, and nothing of whom it is about", async () => {
  // Has to come before the page is opened, since it expects that there is none.
  expect(await operations.xrayInspectWeb({ captureWindowMs: 0 })).toEqual({ ok: false, error: "No page is open in the docked browser." });
  const { port } = server.address() as AddressInfo;
  const opened = await views.open(window, { url: `http://shop.test:${port}/`, partition: "", allowPopups: false, width: 800, height: 600 });
  const webContentsId = opened.ok ? opened.webContentsId : 0;
  await vi.waitFor(() => expect(views.find(webContentsId)?.navigation.state.title).toBe("Ready"), 20_000);

  // Two inspections of one page at the same time must not disturb each other.
  const [found, same] = await Promise.all([0, 1].map(() => operations.xrayInspectWeb({ webContentsId, captureWindowMs: 0 })));
  expect(found).toEqual(same);
  // The colour `rgb(212 160 23)` is expected as `#d4a017`, since 212, 160 and 23 are d4, a0 and 17
  // in hexadecimal. The customer's link becomes "/customers/:id", while "/how-it-works" stays
  // because it stands in the menu.
  expect(found).toMatchObject({
    ok: true, mode: "clean_room_spec",
    designTokens: { colors: expect.arrayContaining(["#123456", "#d4a017"]), fonts: expect.arrayContaining(["Inter"]), radii: ["7px"] },
    discoveredRoutes: ["/orders", "/how-it-works", "/customers/:id"],
    erd: { entities: [
      { name: "cart", fields: { id: "number", owner: "string", since: "date" } },
      { name: "orders", fields: { id: "number", customer: "object" } },
    ] },
    apiExchanges: [{
      method: "GET", pathPattern: "/api/orders", statusCode: 200, requestFields: { page: "string" },
      responseFields: { total: "number", "data[].id": "number", "data[].customer.email": "string" },
    }],
    cleanRoomSpecMarkdown: expect.not.stringContaining("#123456"),
  });
  // Matches the name with a space, a hyphen or nothing between its parts.
  expect(JSON.stringify(found)).not.toMatch(/ana.?smith/i);

  // In this mode the specification may name the page's colours, which it left out above.
  await operations.xraySetMode({ mode: "ui_clone_extend" });
  expect(await operations.xrayInspectWeb({ webContentsId, captureWindowMs: 0 })).toMatchObject({
    cleanRoomSpecMarkdown: expect.stringContaining("#123456"),
  });
  expect(await operations.xrayGetLatestReport()).toMatchObject({ web: { mode: "ui_clone_extend" } });

  expect(await operations.xrayCaptureSiteLearningTelemetry({ webContentsId, maxAxNodes: 50, captureWindowMs: 0 })).toMatchObject({
    ok: true, network2xxPatterns: [{ method: "GET", pathPattern: "/api/orders", statusCode: 200 }],
    axAnchors: expect.arrayContaining([
      { ariaName: "Save order", ariaRole: "button", tagName: "button", testIdSelector: '[data-testid="save-order"]' },
    ]),
  });
});
