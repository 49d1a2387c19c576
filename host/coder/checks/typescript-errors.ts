import { existsSync, readFileSync } from "node:fs";
import { join, relative } from "node:path";
import { API, type Diagnostic, type Program } from "typescript/async";
import { createFileSystemLayer } from "typescript/fs";
import type { CodeError } from "./code-error.ts";

/** The compiler keeps the project in memory, and the next check is ten times faster. */
const idleMs = 5 * 60_000;
const isError = 1;

export const typeScriptFile = /\.[cm]?[jt]sx?$/i;

/** The type errors of a project, also with texts that no file holds yet. */
export class TypeScriptErrors {
  readonly #compilers = new Map<string, { api: API; timer: NodeJS.Timeout }>();

  /** In the whole program that the file belongs to; `text` stands in place of the file's own. */
  async find(folder: string, filePath: string, text?: string): Promise<CodeError[]> {
    const path = join(folder, filePath);
    const layer = text === undefined ? [] : [[path, text] as const];
    const snapshot = await this.#compilerFor(folder).createSnapshot({
      openFiles: [path],
      fileSystem: createFileSystemLayer(layer),
      // Files may have changed since the last check.
      fileNotifications: { invalidateAll: true },
    });
    try {
      const program = snapshot.operation.openedFiles[0].project.program;
      const found = await diagnosticsOf(program);
      return found.flatMap((diagnostic) => {
        const { fileName, startPosition, category, text: message } = diagnostic;
        if (category !== isError || !fileName) return [];
        return [{ filePath: relative(folder, fileName).replaceAll("\\", "/"), line: (startPosition?.line ?? 0) + 1, message }];
      });
    } finally {
      await snapshot.dispose().catch(() => {});
    }
  }

  async close(): Promise<void> {
    await Promise.all([...this.#compilers.keys()].map((folder) => this.#forget(folder)));
  }

  #compilerFor(folder: string): API {
    const known = this.#compilers.get(folder);
    clearTimeout(known?.timer);
    const api = known?.api ?? new API({ cwd: folder });
    const timer = setTimeout(() => void this.#forget(folder), idleMs).unref();
    this.#compilers.set(folder, { api, timer });
    return api;
  }

  async #forget(folder: string): Promise<void> {
    const compiler = this.#compilers.get(folder);
    this.#compilers.delete(folder);
    clearTimeout(compiler?.timer);
    await compiler?.api.close().catch(() => {});
  }
}

/** A file that can't be parsed has no types. */
async function diagnosticsOf(program: Program): Promise<readonly Diagnostic[]> {
  const syntax = await program.getSyntacticDiagnostics();
  return syntax.length > 0 ? syntax : program.getSemanticDiagnostics();
}

/** Plain scripts are checked by their syntax alone, unless the project wants more. */
export function hasTypes(folder: string, filePath: string): boolean {
  if (/\.[cm]?tsx?$/i.test(filePath)) return true;
  const config = ["tsconfig.json", "jsconfig.json"].map((name) => join(folder, name)).find((path) => existsSync(path));
  return config !== undefined && /"checkJs"\s*:\s*true/.test(readFileSync(config, "utf8"));
}
