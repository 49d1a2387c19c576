// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it } from "vitest";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { showingFor } from "../second-look/show-first.ts";
import type { ToolStep } from "../tool-step.ts";
import { findChangedSecrets } from "./changed-secrets.ts";

const files: Record<string, string> = { "src/pay.js": 'const stripe = "sk_live_aB3dE5gH7jK9mN1pQ3sT5vW7";', "src/sum.js": "export const sum = 5;", "teas.csv": "name,price\nMint,3", "words.txt": "garden-99-x" };
/** What the host prints for those that it has to ask. */
const printed: Record<string, string> = {
  "grep -l -roh sum src": "src/sum.js\n", "grep -l -roh stripe src": "src/pay.js\n", "cut -d, -f1 teas.csv": "name\nMint", "git diff": "diff --git a/a.js b/a.js\n+const price = 5;", "git show": 'diff --git a/a.js b/a.js\n+const password = "•••";',
};

beforeEach(() => setShellBridge({
  coderListRepoFiles: async () => ({ ok: true, files: Object.keys(files) }),
  projectReadFiles: async (_: string, paths: readonly string[]) => paths.map((path) => files[path] ?? null),
  projectKnownSecrets: async (_: string, path: string) => (path === "words.txt" ? ["garden-99-x"] : []),
  coderRunScript: async ({ command = "" }) => ({ exitCode: 0, stdout: printed[command] ?? "" }),
} as unknown as ShellBridge));
afterEach(() => setShellBridge(null));

it.each([
  ["rev src/pay.js", ["src/pay.js"]],
  ["cat src/pay.js teas.csv | tr a-z b-za", ["src/pay.js"]],
  ["cut -c2-5 words.txt", ["words.txt"]],
  ["grep -roh stripe src | sort -u", ["src/pay.js"]],
  ["git show | cut -c2-9", ["what “git show” shows"]],
  ["cat src/pay.js | sort", []],
  ["cut -d, -f1 teas.csv", []],
  ["grep -roh sum src | sort -u", []],
  ["git diff | head -c 3000", []],
])("%s shows parts of secrets, or another form of them, from %j", async (command, places) => {
  const task = { project: { path: "/tea", name: "Tea" } } as unknown as TaskFacts;
  expect(await findChangedSecrets({ action: { tool: "run_local_script", command }, task })).toEqual(places);
});

it("shows none of them to a look that asks back", async () => {
  const task = { project: { path: "/tea", name: "Tea" } } as unknown as TaskFacts;
  const showing = await showingFor({ action: { tool: "run_local_script", command: "rm teas.csv" }, task } as unknown as ToolStep, {} as Parameters<typeof showingFor>[1]);
  expect(await showing?.show("cut -c2-30 src/pay.js")).toBeNull();
  expect(await showing?.show("cut -d, -f1 teas.csv")).toBe("name\nMint");
});
