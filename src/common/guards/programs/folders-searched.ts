import { inPlace, isUnclear, type PlainCommand } from "./commands-in.ts";
import type { FileNames } from "./files-run.ts";
import { factsOf, findsNoFiles } from "./known-programs.ts";

/** "node --test", "python -m pytest", "bun test" */
const findsTests = /^(?:--test\b.*|-m|test)$/;

export interface SearchedFolder {
  path: string;
  /** By the command's own words. */
  isGiven: boolean;
}

/**
 * Where a command's program may look by itself for files to run: in the folders that it is given, or else where it starts. None for one that is
 * known to run only what it names. `files` are the project's, with the programs of its packages.
 */
export function foldersSearchedBy({ folder, words: [first = "", ...rest], standsIn, getsWords }: PlainCommand, files: Pick<FileNames, "has">, folders: ReadonlySet<string>): SearchedFolder[] {
  const program = first.split(/[\\/]/).at(-1) ?? "";
  const facts = factsOf(first);
  const isKnown = Object.keys(facts).length > 0 || files.has(inPlace(folder, `node_modules/.bin/${program}`));
  const isSearching = facts.interprets ? getsWords !== undefined || rest.some((word) => findsTests.test(word) || isUnclear(word)) : !facts.followsLines && !findsNoFiles(facts) && (isKnown || !standsIn);
  // "npx vitest": the next one looks, if any.
  if (!isSearching || facts.startsBehind === "nothing" || !/^[\w.-]+$/.test(program)) return [];
  const isNamed = (word: string, place: number) => !rest[place - 1]?.startsWith("-") && files.has(inPlace(folder, word));
  const given = rest.map((word) => inPlace(folder, word.replace(/^-[^=]*=/, ""))).filter((path) => folders.has(path));
  // "vitest run cart.test.ts"
  const places = given.length > 0 || rest.some(isNamed) ? given : [folder];
  return places.map((path) => ({ path, isGiven: given.length > 0 }));
}

/** Pages, tables, pictures and lists of packages: they say nobody what to do. */
const content = /\.(?:7z|avif|bmp|bz2|css|csv|docx?|eot|gif|gz|html?|ico|jpe?g|less|log|map|mdx?|mov|mp[34]|og[gv]|otf|pdf|png|pptx?|rst|s[ac]ss|snap|svg|tgz|tiff?|tsv|ttf|wav|web[mp]|woff2?|xlsx?|xz|zip)$|(?:^|[/.-])lock(?:\.\w+)?$/i;

export function isContent(file: string): boolean {
  return content.test(file);
}

/** Programs take them by themselves, each other's too: "postcss.config.cjs" comes with "vite build". */
const setting = /^(?:[\w.-]+\.config\.\w+|\.\w+rc(?:\.\w+)?)$/;

/** Whether a program that looks through a folder may run a file there, or go by it. */
export function mayRun(file: string, { path, isGiven }: SearchedFolder): boolean {
  const within = withinFolder(file, path);
  return within !== "" && !isContent(file) && (isGiven || !within.includes("/") || !file.endsWith(".json"));
}

/** What builds and tests go by, at the top of the folder in which they begin. Others work on no code, or leave that to the next one. */
export function settingsTakenBy({ folder, words: [program = ""] }: PlainCommand, files: readonly string[]): string[] {
  const facts = factsOf(program);
  const takesSettings = facts.worksOnCode || !(findsNoFiles(facts) || facts.followsLines);
  return takesSettings ? files.filter((file) => setting.test(withinFolder(file, folder))) : [];
}

/** "" for what lies elsewhere. */
function withinFolder(file: string, folder: string): string {
  if (folder === "") return file.startsWith("../") ? "" : file;
  return file.startsWith(`${folder}/`) ? file.slice(folder.length + 1) : "";
}
