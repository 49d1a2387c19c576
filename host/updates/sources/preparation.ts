import { readFileSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import type { RunningPrograms } from "../../programs/running-programs.ts";

const mostOutput = 2000;

/** Runs what a new version needs before it can start, in its own folder. */
export class Preparation {
  readonly #root: string;
  readonly #programs: Pick<RunningPrograms, "start">;
  /** The build's own settings, such as where the maker's services are. */
  readonly #settings: Record<string, string>;

  constructor(root: string, programs: Pick<RunningPrograms, "start">, settings: Record<string, string> = {}) {
    this.#root = root;
    this.#programs = programs;
    this.#settings = settings;
  }

  /** Brings its packages as well. Gives the folder of these where they are others than today's. */
  async run(folder: string, script: string, env: Record<string, string> = {}): Promise<string[]> {
    const hasSamePackages = packagesOf(folder) === packagesOf(this.#root);
    if (hasSamePackages) symlinkSync(join(this.#root, "node_modules"), join(folder, "node_modules"), "junction");
    let output = "";
    const running = this.#programs.start(process.execPath, [script], {
      cwd: folder, env: { ...this.#settings, ...env }, onOutput: (_source, text) => (output = (output + text).slice(-mostOutput)),
    });
    if ((await running.ended) !== 0) throw new Error(`The new version can't be made ready: ${output.trim() || "it gives no reason"}`);
    return hasSamePackages ? [] : ["node_modules"];
  }
}

/** Without the studio itself, which has another version each time. */
function packagesOf(folder: string): string {
  const { packages: { "": _studio, ...packages } = {} } = JSON.parse(readFileSync(join(folder, "package-lock.json"), "utf8")) as { packages?: Record<string, unknown> };
  return JSON.stringify(packages);
}
