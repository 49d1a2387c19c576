import { existsSync } from "node:fs";
import { basename, join, relative } from "node:path";
import { API, type CreateSnapshotParams } from "typescript/async";
import { createFileSystemLayer } from "typescript/fs";
import { listRepoFiles } from "../repo-files.ts";
import type { CodeError } from "./code-error.ts";
import { renewOldSettings } from "./old-settings.ts";
import { hasTypes, typeScriptFile } from "./typed-files.ts";

/** The compiler keeps the project in memory, and the next check is ten times faster. */
const idleMs = 5 * 60_000;
const isError = 1;
const mostLooseFiles = 500;
const isOfOthers = /[\\/]node_modules[\\/]|\.d\.[cm]?ts$/;

/** The type errors of a project, also with texts that no file holds yet. */
export class TypeScriptErrors {
  readonly #compilers = new Map<string, { api: API; timer: NodeJS.Timeout }>();

  /**
   * In every program that the file is part of; `text` stands in place of the file's own. `among` are the only files to be
   * looked at, by their paths in the folder.
   */
  async find(folder: string, filePath: string, text: string, among?: ReadonlySet<string>): Promise<CodeError[]> {
    const path = join(folder, filePath);
    const opened = among?.size === 1 && among.has(filePath) ? { openFiles: [path] } : await programsWith(this.#compilerFor(folder), folder, path);
    return this.#check(folder, opened, [[path, text]], (files) =>
      (files.includes(filePath) ? files.filter((file) => among?.has(file) ?? true) : []));
  }

  /** In all programs that the project's settings name. */
  async findAll(folder: string): Promise<CodeError[]> {
    const config = join(folder, "tsconfig.json");
    return this.#check(folder, { openProjects: [config, ...(await referencesOf(this.#compilerFor(folder), config))] }, [], (files) => files);
  }

  /** `texts` stand in place of files. `choose` gets the names of each program's own files, and gives back those to be looked at. */
  async #check(folder: string, opened: CreateSnapshotParams, texts: [path: string, text: string][], choose: (files: string[]) => string[]): Promise<CodeError[]> {
    const api = this.#compilerFor(folder);
    const fileSystem = createFileSystemLayer([...(await renewOldSettings(api, folder)), ...texts]);
    // Files may have changed since the last check.
    const snapshot = await api.createSnapshot({ ...opened, fileSystem, fileNotifications: { invalidateAll: true } }).catch(async (error: unknown) => {
      await this.#forget(folder);
      throw error;
    });
    try {
      const nameOf = (fileName: string) => relative(folder, fileName).replaceAll("\\", "/");
      const asked = new Set<string>();
      const found = await Promise.all(snapshot.getProjects().map(async ({ program }) => {
        const files = (await program.getSourceFileNames()).filter((file) => !isOfOthers.test(file)).map(nameOf);
        const chosen = choose(files).filter((file) => !asked.has(file));
        for (const file of chosen) asked.add(file);
        const paths = chosen.map((file) => join(folder, file));
        return paths.length === 0 ? [] : [await program.getSyntacticDiagnostics(paths), await program.getSemanticDiagnostics(paths)].flat();
      }));
      return found.flat().flatMap(({ fileName, startPosition, category, text: message }) =>
        (category === isError && fileName ? [{ filePath: nameOf(fileName), line: (startPosition?.line ?? 0) + 1, message }] : []));
    } finally {
      await snapshot.dispose().catch(() => {});
    }
  }

  /** Whether two texts of a file offer the same to all others, as far as that shows without them. */
  async lookAlike(folder: string, filePath: string, texts: readonly string[]): Promise<boolean> {
    const api = this.#compilerFor(folder);
    const shapes = await Promise.all(texts.map((text) => api.transpileDeclaration(text, { fileName: basename(filePath), reportDiagnostics: true })));
    return shapes.every(({ outputText, diagnostics = [] }) => diagnostics.length === 0 && outputText === shapes[0]?.outputText);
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

/** Also programs that only use the file's own, or without any settings, the files beside it. */
async function programsWith(api: API, folder: string, path: string): Promise<{ openFiles: string[]; openProjects?: string[] }> {
  const config = join(folder, "tsconfig.json");
  if (existsSync(config)) return { openFiles: [path], openProjects: await referencesOf(api, config) };
  const others = (await listRepoFiles(folder)).filter((file) => typeScriptFile.test(file) && hasTypes(folder, file));
  return { openFiles: [path, ...others.slice(0, mostLooseFiles).map((file) => join(folder, file))] };
}

async function referencesOf(api: API, config: string, known = new Set<string>()): Promise<string[]> {
  const { projectReferences = [] } = await api.parseConfigFile(config).catch(() => ({ projectReferences: [] }));
  for (const { path } of projectReferences) {
    const other = path.endsWith(".json") ? path : `${path}/tsconfig.json`;
    if (known.has(other) || !existsSync(other)) continue;
    known.add(other);
    await referencesOf(api, other, known);
  }
  return [...known];
}
