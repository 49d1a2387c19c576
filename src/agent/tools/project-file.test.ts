// @vitest-environment happy-dom
import { beforeAll, expect, it } from "vitest";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { currentTask } from "../task/take-task-facts.ts";
import { aimAtFile } from "./project-file.ts";

/**
 * Two files are called index.js, so that name alone can't decide between them, while checkout.js
 * and plan.md each stand in one folder only.
 */
const files = ["NOTES.md", "customers.csv", "src/checkout.js", "src/index.js", "test/index.js", "docs/plan.md"];

beforeAll(async () => {
  await projectHub.createNewProject({ name: "Tea Shop" });
  const shell: Partial<ShellBridge> = {
    async projectReadFile(_folder, path) {
      // A path from the root throws, while a missing file comes back as text. aimAtFile looks for
      // another file to take instead only in the second case.
      if (path.startsWith("/")) throw new Error(`"${path}" is no path inside the project folder.`);
      return files.includes(path) ? "text" : `File not found: ${path}`;
    },
    coderListRepoFiles: async ({ query = "" }) => {
      // The query isn't put into small letters here: NOTES.md is found for "Notes.md" because
      // aimAtFile lowers the name before it asks.
      const found = files.filter((file) => file.toLowerCase().includes(query));
      return { ok: true, cwd: "", files: found, totalFiles: files.length };
    },
  };
  setShellBridge(shell as ShellBridge);
});

it.each([
  ["read_project_file", "checkout.js", "src/checkout.js"],
  ["read_project_file", "tea-shop/customers.csv", "customers.csv"],
  ["read_project_file", "nowhere.js", "nowhere.js"],
  ["read_project_file", "customers", "customers.csv"],
  ["write_code_file", "customers", "customers"],
  ["apply_surgical_edit", "Notes.md", "NOTES.md"],
  ["write_code_file", "notes.md", "NOTES.md"],
  // These are new ones.
  ["write_code_file", "checkout.js", "checkout.js"],
  ["write_code_file", "tea-shop/customers.csv", "tea-shop/customers.csv"],
  ["read_project_file", "index.js", { problem: "⚠️ File not found: index.js. Nothing was done. The project has src/index.js, test/index.js." }],
  ["read_project_file", "old/plan.md", { problem: "⚠️ File not found: old/plan.md. Nothing was done. The project has docs/plan.md." }],
  ["write_code_file", "/project/NOTES.md", { problem: '⚠️ "/project/NOTES.md" is no path inside the project folder. Nothing was done. The project has NOTES.md.' }],
])("%s finds %s", async (tool, named, expected) => {
  // The project made above has to be the open one: without a project, aimAtFile gives the action
  // back unchanged and the rows that expect another path would fail.
  const aimed = await aimAtFile({ tool, filePath: named }, currentTask());
  expect(aimed).toEqual(typeof expected === "string" ? { action: { tool, filePath: expected } } : expected);
});
