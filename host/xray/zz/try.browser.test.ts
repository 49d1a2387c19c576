import { createServer } from "node:http";
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import type { AddressInfo } from "node:net";
import { test } from "vitest";
import { DockedViews } from "../../views/docked-views.ts";
import { dockedViewFamily } from "../../views/docked-view-family.ts";
import { AnalysisServer } from "../analysis/analysis-server.ts";
import { xrayFamily } from "../xray-family.ts";
const page = `<!doctype html><title>Ana Smith - Shop</title><style>body{font-family:Inter,sans-serif;background:#101418;color:#eee}.b{border-radius:8px;padding:12px;box-shadow:0 1px 2px #000;background:#d4a017}</style>
<nav><a href="/orders">Orders</a><a href="/customers">Customers</a><a href="/settings/team">Team</a></nav>
<main><h1>Orders</h1><a href="/customers/ana-smith">Ana Smith</a><a href="/orders/1234">1234</a><a href="/ana-smith">x</a><button class=b data-testid="save-order" id="save">Save order</button><input name=email placeholder="E-mail"></main>
<script>
fetch("/api/orders?page=1");
const r = indexedDB.open("shop", 1); r.onupgradeneeded = () => { const s = r.result.createObjectStore("cart", { keyPath: "id" }); s.createIndex("by", "email"); s.put({ id: 7, email: "ana@shop.test", total: 3.5, lines: [{ sku: "x" }], when: "2024-01-01" }); };
setInterval(() => { fetch("/api/customers/ana-smith/orders"); fetch("/api/orders", { method: "POST", headers:{"content-type":"application/json"}, body: JSON.stringify({ customer: "Ana", lines: [{ sku: "a", count: 2 }] }) }); }, 200);
</script>`;
test("try", async () => {
  const server = createServer((q, a) => {
    if (q.url?.startsWith("/api")) return void a.setHeader("content-type", "application/json").end(JSON.stringify(q.method === "POST" ? { id: 3, ok: true } : { total: 2, data: [{ id: 1, customer: { name: "Ana Smith", email: "ana@shop.test" }, total: 5 }], byMail: { "ana@shop.test": 3 } }));
    a.setHeader("content-type", "text/html").end(page);
  });
  await new Promise<void>((r) => server.listen(0, "127.0.0.1", r));
  const port = (server.address() as AddressInfo).port;
  const folder = mkdtempSync(tmpdir() + "/zzx-");
  const views = new DockedViews({ profilesFolder: folder + "/p", downloadsFolder: folder + "/d", extraFlags: ["--host-resolver-rules=MAP *.test 127.0.0.1"] });
  const window = { id: "1", sendEvent() {}, sendPicture: () => true, onClosed: () => () => {} };
  const ops = { ...dockedViewFamily(views)(window), ...xrayFamily(views, new AnalysisServer({ program: "/x" }))(window) } as any;
  const opened = await ops.dockedViewOpen({ url: `http://shop.test:${port}/`, partition: "", allowPopups: true, width: 800, height: 600 });
  await ops.dockedViewShow({ webContentsId: opened.webContentsId, visible: true, width: 800, height: 600 });
  await new Promise((r) => setTimeout(r, 1500));
  let t = performance.now();
  console.log(JSON.stringify(await ops.xrayInspectWeb({ captureWindowMs: 750 }), null, 1), performance.now() - t);
  t = performance.now();
  await ops.xraySetMode({ mode: "ui_clone_extend" });
  const r = await ops.xrayInspectWeb({ captureWindowMs: 0 });
  console.log(performance.now() - t, r.cleanRoomSpecMarkdown);
  console.log(JSON.stringify(await ops.xrayCaptureSiteLearningTelemetry({ maxAxNodes: 50, captureWindowMs: 0 }), null, 1));
  await views.close(); server.closeAllConnections(); server.close();
});
