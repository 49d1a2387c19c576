import { test } from "vitest";
import { AnalysisServer } from "../analysis/analysis-server.ts";
test("try", async () => {
  const s = new AnalysisServer({ program: "/work/main/dist/vesk-try/vesk.js", idleMs: 500 });
  const time = async (n: string, w: () => Promise<unknown>) => { const t = performance.now(); const r = await w().catch((e) => String(e)); console.log(n, (performance.now() - t).toFixed(0), typeof r === "string" ? r.slice(0, 700) : JSON.stringify(r).slice(0, 900)); };
  await time("d", () => s.describe());
  await time("bin", () => s.callTool("binary_overview", { path: "/usr/lib/chromium/chromium" }));
  await time("wrong", () => s.callTool("binary_overview", { file: "/usr/lib/chromium/chromium" }));
  await time("unknown", () => s.callTool("binary_over", { path: "/x" }));
  await time("none", () => s.callTool("binary_overview", { path: "/x" }));
  await time("sql", () => s.callTool("inspect_sqlite_database", { path: "/tmp/f-sq/a.db" }));
  await time("sql", () => s.callTool("inspect_sqlite_database", { path: "/etc/passwd" }));
  await time("wasm", () => s.callTool("inspect_wasm_artifact", { path: "/work/main/node_modules/node-sqlite3-wasm/dist/node-sqlite3-wasm.wasm" }));
  const pid = s.running?.pid ?? 0;
  await Promise.all([time("killed", () => s.callTool("binary_overview", { path: "/usr/bin/git" })), (async () => process.kill(pid, "SIGKILL"))()]);
  await time("again", () => s.callTool("binary_overview", { path: "/usr/bin/git" }));
  await new Promise((r) => setTimeout(r, 1500));
  console.log(s.running);
});
