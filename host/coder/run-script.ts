import { extname, isAbsolute, relative } from "node:path";
import { readHostsCommands } from "#common/guards/programs/free-commands.ts";
import type { TamePart } from "#common/guards/programs/tame-commands.ts";
import type { ScriptRequest, ScriptRun } from "#common/operations/coder-operations.ts";
import { findProgram } from "../programs/find-program.ts";
import { pathInFolder, realPathOf } from "../projects/path-in-folder.ts";
import { MissingProgram, startOfFreeCommand } from "./free-command.ts";
import { OutputLog } from "./output-log.ts";
import { quietGitIn } from "./run-git.ts";
import type { ProcessGroup } from "../programs/process-group.ts";
import type { RunningPrograms } from "../programs/running-programs.ts";
import type { FoundServer } from "./servers/dev-servers.ts";
import { addressOnceServing, lastStepOf, quietOfServer, turnsIntoServer, type LastStep } from "./servers/serving-script.ts";

/** The agent waits for 240 seconds. What the script has printed until then must reach it. */
const longestRunMs = 225_000;

/** As shells say it. */
const noSuchProgram = 127;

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

  /**
   * A line for the system's shell, or else a file in the folder, which lies in the project. A server would hold up whoever waits for its end: one that
   * a script of package.json starts is ended, and named as `serverScript`. Any other goes on as `found`, and is the caller's.
   */
  async run({ runId = crypto.randomUUID(), command = "", filePath = "", onlyReads = false }: ScriptRequest, folder: string, project = folder): Promise<ScriptRun & { serverScript?: LastStep; found?: FoundServer & LastStep }> {
    const startedAt = Date.now();
    const logs = { stdout: new OutputLog(), stderr: new OutputLog() };
    const log = new OutputLog();
    // Nobody has looked at it: it may do no more than it was taken for.
    const free = readHostsCommands(command);
    const lastStep = free ? undefined : lastStepOf(command);
    let isServer = false;
    let exitCode: number | null = 0;
    const resultOf = (code: number | null): ScriptRun =>
      ({ ok: code === 0, exitCode: code ?? -1, stdout: logs.stdout.text(), stderr: logs.stderr.text(), durationMs: Date.now() - startedAt });
    const limit = setTimeout(() => {
      logs.stderr.add(`\n[The script was ended after ${longestRunMs / 1000} seconds.]\n`);
      void this.stop(runId);
    }, longestRunMs);
    try {
      const quiet = onlyReads ? await quietGitIn(folder) : undefined;
      for (const { chain, sign } of free ? chainsIn(free) : [{ chain: [null], sign: "" }]) {
        if ((sign === "&&" && exitCode !== 0) || (sign === "||" && exitCode === 0)) continue;
        const starts = await Promise.all(chain.map((one) => (one ? startOfFreeCommand(one, folder, project) : startOf(command, filePath, folder)))).catch((error: unknown) => {
          if (!(error instanceof MissingProgram)) throw error;
          logs.stderr.add(`${error.message}\n`);
          return [];
        });
        if (starts.length === 0) {
          exitCode = noSuchProgram;
          continue;
        }
        const groups: ProcessGroup[] = [];
        for (const [place, { program, args, env = quiet }] of starts.entries()) {
          groups.push(this.#programs.start(program, args, {
            isShellCommand: !free && Boolean(command.trim()),
            cwd: folder,
            env,
            reads: groups.at(-1),
            isRead: place < starts.length - 1,
            onOutput: (source, text) => (source === "stderr" && chain[place]?.hidesErrors ? [] : [logs[source], log]).forEach((one) => one.add(text)),
          }));
        }
        const group = groups.at(-1);
        if (!group) break;
        this.#running.set(runId, group);
        const address = lastStep && !lastStep.script && (await addressOnceServing(group, () => log.text(), quietOfServer(lastStep.line)));
        if (address) return { ...resultOf(0), found: { ...lastStep, address, runner: group, log } };
        isServer = lastStep?.script !== undefined && (await turnsIntoServer(folder, { readOutput: () => log.text(), ended: group.ended }));
        if (isServer) await group.end();
        exitCode = await group.ended;
        await Promise.all(groups.map((one) => one.end()));
        for (const { note } of starts) if (note) logs.stderr.add(`\n[${note}]\n`);
        // One that was stopped has no exit code.
        if (exitCode === null) break;
      }
    } finally {
      clearTimeout(limit);
      this.#running.delete(runId);
    }
    return { ...resultOf(exitCode), ...(isServer && lastStep && { serverScript: lastStep }) };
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

/** Those together of which each reads what the one before it prints. `sign`: on what the chain before it has to end. */
function chainsIn(parts: readonly TamePart[]): { chain: TamePart[]; sign: string }[] {
  const chains: { chain: TamePart[]; sign: string }[] = [];
  for (const [place, part] of parts.entries()) {
    const sign = parts[place - 1]?.sign ?? "";
    if (sign === "|") chains.at(-1)?.chain.push(part);
    else chains.push({ chain: [part], sign });
  }
  return chains;
}

/** How a script starts. */
export interface ScriptStart {
  program: string;
  args: string[];
  env?: NodeJS.ProcessEnv;
  /** What the reader of its output has to know. */
  note?: string;
}

function startOf(command: string, filePath: string, folder: string): ScriptStart {
  if (command.trim()) return { program: command, args: [] };
  const path = pathInFolder(folder, isAbsolute(filePath) ? relative(folder, realPathOf(filePath) ?? filePath) : filePath);
  const interpreter = interpreters[extname(path).toLowerCase()];
  if (!interpreter) return { program: path, args: [] };
  const program = findProgram(interpreter.names, []);
  if (!program) throw new Error(`${interpreter.names[0]} isn't installed on this computer, so ${filePath} can't run.`);
  return { program, args: [...(interpreter.flags ?? []), path] };
}
