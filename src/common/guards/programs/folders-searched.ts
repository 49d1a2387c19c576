import { commandsIn, inPlace, type PlainCommand } from "./commands-in.ts";
import { findsNoFiles, interpreters, takesSettings } from "./kinds-of-programs.ts";

/** "node --test", "python -m pytest", "bun test" */
const findsTests = /^(?:--test\b.*|-m|test)$/;
/** What they run stands in files that have been read, line by line. */
const saysWhatRuns = /^(?:g?make|just|npm|pnpm|yarn|bun)$/;
const startsOne = /^(?:bunx|npx|pnpx|pipx|uvx)$/;
const startsBehindWord = /^(?:bun|bundle|hatch|npm|pdm|pipenv|pnpm|poetry|rye|uv|yarn)$/;
const ownScripts = /^(?:bun|npm|pnpm|yarn)$/;

export interface SearchedFolder {
  path: string;
  /** By the command's own words. */
  isGiven: boolean;
}

/**
 * Where a command's program may look by itself for files to run: in the folders that it is given, or else where it starts. None for one that is
 * known to run only what it names. `files` are the project's, with the programs of its packages.
 */
export function foldersSearchedBy({ folder, words: [first = "", ...rest] }: PlainCommand, files: ReadonlySet<string>, folders: ReadonlySet<string>): SearchedFolder[] {
  const program = first.split(/[\\/]/).at(-1) ?? "";
  const started = startedBy(program, rest, (name) => files.has(inPlace(folder, `node_modules/.bin/${name}`)));
  if (started) return foldersSearchedBy({ folder, words: started }, files, folders);
  const inner = rest.filter((word) => /\s/.test(word)).flatMap(commandsIn).flatMap((one) => foldersSearchedBy({ ...one, folder: `${folder}/${one.folder}` }, files, folders));
  const isSearching = interpreters.test(program) ? rest.length === 0 || rest.some((word) => findsTests.test(word)) : !saysWhatRuns.test(program) && !findsNoFiles(program);
  if (!isSearching || !/^[\w.-]+$/.test(program)) return inner;
  const isNamed = (word: string, place: number) => !rest[place - 1]?.startsWith("-") && files.has(inPlace(folder, word));
  const given = rest.map((word) => inPlace(folder, word.replace(/^-[^=]*=/, ""))).filter((path) => folders.has(path));
  // "vitest run cart.test.ts"
  const places = given.length > 0 || rest.some(isNamed) ? given : [inPlace(folder)];
  return [...places.map((path) => ({ path, isGiven: given.length > 0 })), ...inner];
}

/** "npx vitest", "poetry run pytest", "yarn jest": the words of the program that really runs. */
function startedBy(program: string, rest: readonly string[], isOfPackage: (name: string) => boolean): readonly string[] | null {
  const next = rest.findIndex((word) => !word.startsWith("-"));
  if (next === -1) return null;
  if (startsOne.test(program)) return rest.slice(next);
  if (!startsBehindWord.test(program)) return null;
  const isStarting = (ownScripts.test(program) ? /^(?:dlx|exec|x)$/ : /^(?:exec|run)$/).test(rest[next] ?? "");
  const behind = rest.slice(next + 1);
  if (isStarting) return behind.slice(Math.max(0, behind.findIndex((word) => !word.startsWith("-"))));
  return ownScripts.test(program) && isOfPackage(rest[next] ?? "") ? rest.slice(next) : null;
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

/** What builds and tests go by, at the top of the folder in which they begin. */
export function settingsTakenBy({ folder, words: [program = ""] }: PlainCommand, files: readonly string[]): string[] {
  return takesSettings(program.split(/[\\/]/).at(-1) ?? "") ? files.filter((file) => setting.test(withinFolder(file, inPlace(folder)))) : [];
}

/** "" for what lies elsewhere. */
function withinFolder(file: string, folder: string): string {
  if (folder === "") return file.startsWith("../") ? "" : file;
  return file.startsWith(`${folder}/`) ? file.slice(folder.length + 1) : "";
}
