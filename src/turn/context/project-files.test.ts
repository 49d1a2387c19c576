// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { projectFilesBlock, readProjectFiles } from "./project-files.ts";

/**
 * With the two files beside them these make 62, more than the 40 names that are told singly. So
 * they are folded into folders, the fullest first: src/ui/ with 60, then docs/ with 1.
 */
const many = Array.from({ length: 60 }, (_, index) => `src/ui/${index}.ts`);

it.each<[name: string, files: string[], told: string]>([
  ["a small project", ["MASTER_PLAN.md", "package.json", "src/cart.ts"], "[🗃️ FILES OF THE PROJECT (3)]: MASTER_PLAN.md, package.json, src/cart.ts\nnpm run: dev, test"],
  ["a large one", ["README.md", "docs/a.md", ...many], "[🗃️ FILES OF THE PROJECT (62)]: README.md, src/ui/ (60), docs/ (1)"],
  ["one that has only its plans", ["MASTER_PLAN.md", "NOTES.md"], ""],
])("tells what %s consists of", async (_, files, told) => {
  // Every row could read these scripts, but only the first lists a package.json, so only its text
  // has the npm line.
  setShellBridge({
    coderListRepoFiles: async () => ({ ok: true, cwd: "/tea", files, totalFiles: files.length }),
    projectReadFile: async () => '{"scripts":{"dev":"vite","test":"vitest"}}',
  } as unknown as ShellBridge);
  await readProjectFiles({ sessionId: "one", project: { path: "/tea" } } as TaskFacts);
  expect(projectFilesBlock("one")).toBe(told);
});
