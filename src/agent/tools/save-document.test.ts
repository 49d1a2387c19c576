// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { ListedChat } from "#conversation/session/chat-types.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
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

it.each([
  ["sorted.csv", "site,password\noak,•••\ntea,•••", "\uFEFFsite,password\noak,stony\ntea,mossy"],
  ["logins.html", "<td>oak<td>•••", null],
  ["titles.csv", "title,•••", null],
  ["letter.txt", "Dear Ana", "Dear Ana"],
])("a copy of an attached list, %s, has its passwords or isn't saved", async (filePath, content, expected) => {
  let saved: string | null = null;
  const shell: Partial<ShellBridge> = {
    readTextFile: async () => ({ text: "site,password\ntea,mossy\noak,stony" }),
    async downloadsSaveText(file) {
      saved = file.content;
      return { ok: true, path: "/downloads/copy" };
    },
  };
  setShellBridge(shell as ShellBridge);
  const task = { ...currentTask(), sessionId: "with-list" };
  const list = { id: "a", name: "logins.csv", mimeType: "text/csv", kind: "text" as const, sizeBytes: 1, filePath: "/media/logins.csv", extractedText: "site,password\ntea,•••\noak,•••" };
  chatStore.updateSessions(() => [{ id: "with-list", messages: [{ id: "m", role: "user", content: "Sort it", timestamp: 1, attachments: [list] }], updatedAt: 1 } as unknown as ListedChat]);
  const context = { getShellBridge: () => shell, logActivity: () => {}, signal: new AbortController().signal, task } as unknown as ExtendedToolContext;
  const answer = await saveDocument({ tool: "write_code_file", filePath, content }, context);
  expect(saved).toBe(expected);
  if (expected === null) expect(answer).toContain("was not written");
  setShellBridge(null);
});
