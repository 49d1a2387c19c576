import { commandsIn, inPlace, type PlainCommand } from "./commands-in.ts";
import { programName } from "./files-run.ts";
import { findsNoFiles, interpreters } from "./kinds-of-programs.ts";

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

const order = /\.(?:hcl|mk|sql|tf|toml|ya?ml)$/i;
/** "terraform apply" takes all of them that stand where it starts. */
const standsTogether = /\.(?:hcl|nix|tf)$/i;

/** Whether a program that looks through a folder may run a file there, or go by it. */
export function mayRun(file: string, { path, isGiven }: SearchedFolder): boolean {
  const within = inPlace(path) === "" ? file : file.startsWith(`${path}/`) ? file.slice(path.length + 1) : "";
  return within !== "" && (programName.test(file) || (isGiven && order.test(file)) || (standsTogether.test(file) && !within.includes("/")));
}
