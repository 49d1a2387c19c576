// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import type { ShellBridge } from "#platform/shell/shell-bridge.ts";
import type { ExtendedToolContext } from "../browser/actions/extended-tool-context.ts";
import { currentTask } from "../task/take-task-facts.ts";
import { saveDocument } from "./save-document.ts";

it("asks once for cells that the owner's spreadsheet tells apart", async () => {
  const saved: string[] = [];
  const shell: Partial<ShellBridge> = {
    async downloadsSaveText({ content }) {
      saved.push(content);
      return { ok: true, path: "/downloads/paid.csv" };
    },
  };
  const context = { getShellBridge: () => shell, logActivity: () => {}, signal: new AbortController().signal } as unknown as ExtendedToolContext;
  const save = (content: string, task = currentTask()) => saveDocument({ tool: "write_code_file", filePath: "paid.csv", content }, { ...context, task });
  const ofCountry = vi.spyOn(Number.prototype, "toLocaleString").mockReturnValue("0,5");
  const task = currentTask();
  expect(await save("Name,Paid\nMüller,12.50", task)).toContain("isn't saved yet");
  await save("Name;Paid\nMüller;12,50", task);
  // Another program is to read it.
  await save("Name,Paid", task);
  ofCountry.mockRestore();
  await save("Name,Due");
  await saveDocument({ tool: "write_code_file", filePath: "letter.html", content: "<p>Käse" }, { ...context, task });
  expect(saved.pop()).toBe("\uFEFF<p>Käse");
  expect(saved).toEqual(["\uFEFFName;Paid\nMüller;12,50", "\uFEFFName,Paid", "\uFEFFName,Due"]);
});
