// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { findBrokenCode, noteChange, noteCommand, runsOf, takeUnprovenFix } from "./unproven-changes.ts";

const file = (path: string, text: string, projectPath = "/tea") => ({ projectPath, path, realPath: path, known: [], text, shownText: text, hidesSecrets: false });
const newTask = () => ({ sessionId: "one", project: { path: "/tea" } }) as TaskFacts;
const { signal } = new AbortController();

it("knows of a fix that nobody has tried, and tells it once", () => {
  const task = newTask();
  noteCommand(task, { command: "npm test", hasPassed: false });
  expect(takeUnprovenFix(task)).toBe("");
  noteChange(task, file("prices.ts", "old"));
  expect([takeUnprovenFix(task), takeUnprovenFix(task)]).toEqual(["npm test", ""]);
  noteCommand(task, { command: "npm test", hasPassed: false });
  noteChange(task, file("prices.ts", "new"));
  noteCommand(task, { command: "npm test", hasPassed: true });
  expect(takeUnprovenFix(task)).toBe("");
});

it("tells what a name breaks that is changed file by file, until the last one has it", async () => {
  const task = newTask();
  const error = "cart.ts:2: Module has no exported member 'calcPrice'.";
  const broken = { ok: false, language: "typescript", stderr: error };
  const verify = vi.fn().mockResolvedValueOnce(broken).mockResolvedValue({ ok: true });
  setShellBridge({ coderRunMultilangVerifier: verify } as unknown as ShellBridge);
  noteChange(task, file("prices.ts", "calcPrice"));
  expect(await findBrokenCode(task, signal)).toContain(error);
  expect(await findBrokenCode(task, signal)).toBe("");
  noteChange(task, file("cart.ts", "calcPrice()"));
  expect(await findBrokenCode(task, signal)).toBe("");
  expect(verify.mock.calls.map(([{ filePath, before }]) => [filePath, before])).toEqual([
    ["prices.ts", "calcPrice"], ["prices.ts", "calcPrice"], ["cart.ts", "calcPrice()"],
  ]);
});

it("keeps apart the two projects that one task works on", async () => {
  const task = newTask();
  const verify = vi.fn().mockResolvedValue({ ok: true });
  setShellBridge({ coderRunMultilangVerifier: verify } as unknown as ShellBridge);
  noteCommand(task, { command: "npm test", hasPassed: false });
  noteChange(task, file("prices.ts", "old"));
  task.project = { path: "/oak" } as TaskFacts["project"];
  noteChange(task, file("prices.ts", "old", "/oak"));
  noteCommand(task, { command: "npm test", hasPassed: true });
  expect(runsOf(task).map(({ hasPassed }) => hasPassed)).toEqual([false, true]);
  expect(takeUnprovenFix(task)).toBe("npm test");
  await findBrokenCode(task, signal);
  expect(verify.mock.calls.map(([{ cwd }]) => cwd)).toEqual(["/tea", "/oak"]);
});
