import { extname, isAbsolute, relative } from "node:path";
import type { ScriptRequest, ScriptRun } from "#common/operations/coder-operations.ts";
import { findProgram } from "../programs/find-program.ts";
import { pathInFolder, realPathOf } from "../projects/path-in-folder.ts";
import { OutputLog } from "./output-log.ts";
import type { ProcessGroup } from "../programs/process-group.ts";
import type { RunningPrograms } from "../programs/running-programs.ts";

/** The agent waits for 240 seconds. What the script has printed until then must reach it. */
const longestRunMs = 225_000;

const interpreters: Readonly<Record<string, { names: readonly string[]; flags?: readonly string[] }>> = {
  ".js": { names: ["node"] },
  ".mjs": { names: ["node"] },
  ".cjs": { names: ["node"] },
  ".py": { names: ["python3", "python"] },
  ".sh": { names: ["bash", "sh"] },
  ".ps1": { names: ["pwsh", "powershell"], flags: ["-NoProfile", "-File"] },
  ".bat": { names: ["cmd"], flags: ["/d", "/c"] },
  ".cmd": { names: ["cmd"], flags: ["/d", "/c"] },
};

/** The scripts of one window. */
export class ScriptRuns {
  readonly #programs: RunningPrograms;
  readonly #running = new Map<string, ProcessGroup>();

  constructor(programs: RunningPrograms) {
    this.#programs = programs;
  }

  /** A line for the system's shell, or else a file in the folder. */
  async run({ runId = crypto.randomUUID(), command = "", filePath = "" }: ScriptRequest, folder: string): Promise<ScriptRun> {
    const startedAt = Date.now();
    const logs = { stdout: new OutputLog(), stderr: new OutputLog() };
    const [program, args] = command.trim() ? [command, []] : programFor(filePath, folder);
    const group = this.#programs.start(program, args, {
      isShellCommand: Boolean(command.trim()),
      cwd: folder,
      onOutput: (source, text) => logs[source].add(text),
    });
    this.#running.set(runId, group);
    const limit = setTimeout(() => {
      logs.stderr.add(`\n[The script was ended after ${longestRunMs / 1000} seconds.]\n`);
      void group.end();
    }, longestRunMs);
    const exitCode = (await group.ended) ?? -1;
    clearTimeout(limit);
    this.#running.delete(runId);
    return { ok: exitCode === 0, exitCode, stdout: logs.stdout.text(), stderr: logs.stderr.text(), durationMs: Date.now() - startedAt };
  }

  async stop(runId: string): Promise<boolean> {
    const group = this.#running.get(runId);
    await group?.end();
    return group !== undefined;
  }

  stopAll(): void {
    for (const runId of this.#running.keys()) void this.stop(runId);
  }
}

function programFor(filePath: string, folder: string): [program: string, args: string[]] {
  const path = pathInFolder(folder, isAbsolute(filePath) ? relative(folder, realPathOf(filePath) ?? filePath) : filePath);
  const interpreter = interpreters[extname(path).toLowerCase()];
  if (!interpreter) return [path, []];
  const program = findProgram(interpreter.names, []);
  if (!program) throw new Error(`${interpreter.names[0]} isn't installed on this computer, so ${filePath} can't run.`);
  return [program, [...(interpreter.flags ?? []), path]];
}
