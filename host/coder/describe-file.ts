import { readFile, stat } from "node:fs/promises";
import { join } from "node:path";
import { holdsOnlySecrets, isEnvFile } from "#common/projects/env-files.ts";
import { hideSecrets } from "#common/projects/secrets/hidden-secrets.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { someNames } from "#common/text/some-names.ts";
import { realNameIn } from "../projects/path-in-folder.ts";
import { readProjectText } from "../projects/project-files.ts";
import { importsIn, meansFile } from "./module-imports.ts";
import { listRepoFiles } from "./repo-files.ts";

const longestText = 12_000;
const mostNames = 20;
const mostModules = 5000;
const largestModule = 300_000;
const modulesAtOnce = 64;
/** The owner's message waits for the answer. */
const longestSearchMs = 2000;

const moduleFile = /\.(?:[cm]?[jt]sx?|vue|svelte|astro)$/i;

/** What a model should know of a file: its text, the files it uses and those that use it. */
export async function describeFile(folder: string, path: string): Promise<string> {
  const text = readProjectText(folder, path);
  if (text === null) throw new Error(`There is no file ${path}.`);
  const realPath = realNameIn(folder, path);
  const isSecret = [path, realPath].some((name) => isEnvFile(name) || holdsOnlySecrets(name, text));
  if (isSecret) return "It holds secrets, which models don't get to see.";
  if (text.includes("\0")) return "It holds no text.";
  const relations = moduleFile.test(path) ? await relationsOf(folder, path, text) : [];
  return [...relations, middleCut(hideSecrets(realPath, text), { head: longestText * 0.75, tail: longestText * 0.25 })].join("\n");
}

async function relationsOf(folder: string, path: string, text: string): Promise<string[]> {
  const modules = (await listRepoFiles(folder)).filter((file) => moduleFile.test(file)).slice(0, mostModules);
  const imports = importsIn(text);
  const uses = modules.filter((file) => imports.some((name) => meansFile(name, path, file)));
  return [listOf("Uses", uses), listOf("Used by", await importersOf(folder, path, modules))].filter(Boolean);
}

/** None when the search takes too long: some of them would pass for all. */
async function importersOf(folder: string, path: string, modules: readonly string[]): Promise<string[]> {
  const importers: string[] = [];
  const deadline = performance.now() + longestSearchMs;
  for (let start = 0; start < modules.length; start += modulesAtOnce) {
    if (performance.now() > deadline) return [];
    const some = modules.slice(start, start + modulesAtOnce);
    const texts = await Promise.all(some.map((file) => readModule(join(folder, file))));
    importers.push(...some.filter((file, index) => importsIn(texts[index] ?? "").some((name) => meansFile(name, file, path))));
  }
  return importers;
}

async function readModule(path: string): Promise<string> {
  try {
    return (await stat(path)).size > largestModule ? "" : await readFile(path, "utf8");
  } catch {
    return "";
  }
}

function listOf(title: string, files: readonly string[]): string {
  return files.length > 0 ? `${title}: ${someNames(files, mostNames)}` : "";
}
