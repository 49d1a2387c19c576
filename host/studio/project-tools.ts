/*
 * Runs one of a few formatters or linters over a single project file, with the copy installed in
 * the project's own node_modules. formatFile settles the program and its arguments, then
 * runProgram starts it, gathers its output and limits its time. An unknown or uninstalled tool is
 * thrown as an error, while one that ran and failed comes back as ok: false with what it printed.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { OutputLog } from "../coder/output-log.ts";
import type { RunningPrograms } from "../programs/running-programs.ts";
import { pathInFolder } from "../projects/path-in-folder.ts";

const longestRunMs = 120_000;

/** What may run on one file, and how. */
const tools: Readonly<Record<string, (path: string) => string[]>> = {
  prettier: (path) => ["--write", path],
  eslint: (path) => ["--fix", path],
  biome: (path) => ["check", "--write", path],
  oxlint: (path) => ["--fix", path],
};

interface ToolRun {
  ok: boolean;
  output: string;
}

/** The project's own program over one of its files. */
export async function formatFile(programs: RunningPrograms, folder: string, relPath: string, tool: string): Promise<ToolRun> {
  // Object.hasOwn keeps out names such as "constructor", which a plain lookup would find on the
  // prototype.
  const argumentsFor = Object.hasOwn(tools, tool) ? tools[tool] : undefined;
  if (!argumentsFor) throw new Error(`"${tool}" is none of the tools that run on a file: ${Object.keys(tools).join(", ")}.`);
  const program = join(folder, "node_modules", ".bin", process.platform === "win32" ? `${tool}.cmd` : tool);
  if (!existsSync(program)) throw new Error(`Local ${tool} unavailable in workspace.`);
  return runProgram(programs, folder, program, argumentsFor(pathInFolder(folder, relPath)));
}

async function runProgram(programs: RunningPrograms, folder: string, program: string, args: readonly string[]): Promise<ToolRun> {
  const output = new OutputLog();
  const group = programs.start(program, args, { cwd: folder, onOutput: (_source, text) => output.add(text) });
  // Two minutes, then the group is ended; clearing the timer below keeps it from firing on a run
  // that has finished.
  const limit = setTimeout(() => void group.end(), longestRunMs);
  const exitCode = await group.ended;
  clearTimeout(limit);
  return { ok: exitCode === 0, output: output.text().trim() };
}
