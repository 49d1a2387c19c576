/*
 * Finds the project's settings files that mention "baseUrl" and returns replacement texts for
 * them, leaving the disk as it is. The base folder is worked into each path target instead.
 */
import { readFileSync } from "node:fs";
import { join, posix } from "node:path";
import type { API } from "typescript/async";
import { listRepoFiles } from "../repo-files.ts";

const settingsFile = /(?:^|\/)[jt]sconfig[^/]*\.json$/;

interface Settings {
  compilerOptions?: { baseUrl?: string; paths?: Record<string, string[]> };
}

/** Settings with a "baseUrl", which the compiler has given up, in the words that it understands now. */
export async function renewOldSettings(api: API, folder: string): Promise<[path: string, text: string][]> {
  const paths = (await listRepoFiles(folder)).filter((file) => settingsFile.test(file)).map((file) => join(folder, file));
  const old = paths.filter((path) => readFileSync(path, "utf8").includes('"baseUrl"'));
  return Promise.all(old.map(async (path): Promise<[string, string]> => {
    const { config } = (await api.readConfigFile(path)) as { config?: Settings };
    const { baseUrl = ".", paths: named = {}, ...options } = config?.compilerOptions ?? {};
    const fromHere = (target: string) => `./${posix.join(baseUrl, target)}`;
    // The added "*" entry lets "lib/price" still be found under the base folder. A "*" of the
    // project's own replaces it.
    const renewed = Object.entries({ "*": ["*"], ...named }).map(([name, targets]) => [name, targets.map(fromHere)]);
    return [path, JSON.stringify({ ...config, compilerOptions: { ...options, paths: Object.fromEntries(renewed) } })];
  }));
}
