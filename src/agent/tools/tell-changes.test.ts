// @vitest-environment happy-dom
import { afterEach, expect, it } from "vitest";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { currentTask } from "../task/take-task-facts.ts";
import { withChanges } from "./tell-changes.ts";

afterEach(() => setShellBridge(null));

const task = { ...currentTask(), replyId: "r1", project: { id: "tea", name: "Tea", path: "/tea" } as NonNullable<ReturnType<typeof currentTask>["project"]> };
const tell = async (tool: string, files: string[] | null) => (await withChanges({ action: { tool, ...(tool === "run_local_script" && { command: "node tidy.js" }) }, task }, { outcome: "done", text: "Exit 0" }, { files, notes: [] })).text;

it("tells the model which lines a command has taken out", async () => {
  setShellBridge({ changeShow: async () => ({ ok: true, files: [{ filePath: "orders.csv", change: "changed", patch: "@@ -3 +2,0 @@\n-Zoe Last,2025 dollars" }] }) } as Partial<ShellBridge> as ShellBridge);
  expect(await tell("run_local_script", ["orders.csv"])).toMatch(/^Exit 0\n\nWhat this has changed in the project: 1 file: orders\.csv\n[^]*-Zoe Last,2025 dollars/);
  expect([await tell("run_local_script", []), await tell("run_local_script", null), await tell("write_code_file", ["a.js"])]).toEqual(["Exit 0", "Exit 0", "Exit 0"]);
});
