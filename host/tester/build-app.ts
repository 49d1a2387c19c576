/*
 * Runs a project's npm build script in a given folder and sums it up as a result, the tail of its
 * output and rounded seconds. buildApp asks hasBuildScript first and then starts npm with a
 * reduced environment, whose output gathers in a log. The end of the program races against a
 * timer.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import type { BuildResult } from "#common/operations/tester-operations.ts";
import { OutputLog } from "../coder/output-log.ts";
import type { RunningPrograms } from "../programs/running-programs.ts";
import { surroundingsWithoutData } from "./app-copy.ts";

const longestOutput = 3000;

/** Runs the project's own build in a copy of it. */
export async function buildApp(programs: Pick<RunningPrograms, "start">, folder: string, limitMs: number): Promise<BuildResult> {
  if (!hasBuildScript(folder)) return { result: "none", output: "", seconds: 0 };
  const startedAt = performance.now();
  const log = new OutputLog();
  const [program, args] = process.platform === "win32" ? ["cmd", ["/d", "/c", "npm", "run", "build"]] : ["npm", ["run", "build"]];
  const build = programs.start(program, args, { cwd: folder, env: { ...surroundingsWithoutData(), CI: "1" }, onOutput: (_source, text) => log.add(text) });
  const stop = new AbortController();
  const isOver = pause(limitMs, true, { signal: stop.signal }).catch(() => false);
  // The timer gives "late" once limitMs is over. If the build ends first, its exit code wins the
  // race, and the abort below turns the waiting pause into false, so no timer stays behind.
  const exitCode = await Promise.race([build.ended, isOver.then((over) => (over ? "late" : null))]);
  stop.abort();
  if (exitCode === "late") await build.end();
  // Where it stands is of no interest: the copy is gone when somebody reads of it.
  const output = log.text().replaceAll(`${folder}/`, "").replaceAll(folder, ".").trim().slice(-longestOutput);
  return { result: exitCode === "late" ? "unfinished" : exitCode === 0 ? "built" : "failed", output, seconds: Math.round((performance.now() - startedAt) / 1000) };
}

export function hasBuildScript(folder: string): boolean {
  try {
    // A missing or unreadable package.json throws here and counts as having no build script.
    const { scripts } = JSON.parse(readFileSync(join(folder, "package.json"), "utf8")) as { scripts?: { build?: string } };
    return Boolean(scripts?.build);
  } catch {
    return false;
  }
}
