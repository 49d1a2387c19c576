import { readFileSync, statSync } from "node:fs";
import { isAbsolute } from "node:path";
import { readHostsCommands } from "#common/guards/programs/free-commands.ts";
import { hidden, hideSecrets, hideSecretsInDiff } from "#common/projects/secrets/hidden-secrets.ts";
import { readOrNull } from "../projects/project-files.ts";
import { readVersions } from "./file-versions.ts";

/** In more, the search would hold up everybody: there, it is what was printed that is searched, below the names of a table's columns. */
const longestSearched = 1_000_000;
/** "src/pay.js:12:", as grep names where a line stands, and a file in git's changes. */
const placesOfLines = [/^([^\n:]{1,300}):/gm, /^diff --git .* b\/(.+)$/gm];
/** Behind the numbers of the lines, git repeats the beginning of another one. */
const lineAbove = /^(@@ [^@]+ @@).+$/gm;

/** What a free command has printed, with each line as the project's files are shown to models. What changes lines gets none with secrets without a look. */
export async function withoutSecretsRead(printed: string, command = "", folder: string): Promise<string> {
  const parts = (readHostsCommands(command) ?? []).filter(({ showsText }) => showsText);
  const named = parts.flatMap(({ paths }) => paths);
  if (parts.some(({ program }) => program.startsWith("git "))) return withoutSecretsInDiff(printed, folder, named);
  const searched = parts.some(({ program }) => program === "grep") ? namedIn(printed) : [];
  return withLines(printed, [...named, ...searched].map((path) => [path, readWhole(folder, path)]));
}

/** Changes as git tells them, with each line as it is shown in its whole file: a list's heading may stand far above. */
export async function withoutSecretsInDiff(diff: string, folder: string, named: readonly string[] = []): Promise<string> {
  const now = [...named, ...namedIn(diff)].map((path): FileText => [path, readWhole(folder, path)]);
  const found = withLines(diff, [...now, ...(await readVersions(diff, folder))]);
  return hideSecretsInDiff(found === diff ? diff : found.replace(lineAbove, "$1"));
}

type FileText = readonly [path: string, text: string];

function namedIn(printed: string): string[] {
  return placesOfLines.flatMap((place) => Array.from(printed.matchAll(place), ([, path = ""]) => path));
}

function withLines(printed: string, files: readonly FileText[]): string {
  const shownAs = new Map([...new Map(files.map((file) => [file.join("\0"), file])).values()].flatMap(([path, text]) => (
    linesWithSecrets(path, text.length > longestSearched ? text.slice(0, text.indexOf("\n") + 1) + printed : text)
  )));
  if (shownAs.size === 0) return printed;
  return printed.split("\n").map((line) => {
    for (const [old, shown] of shownAs) if (line.includes(old)) return line.replace(old, () => shown);
    return line;
  }).join("\n");
}

function linesWithSecrets(path: string, text: string): [old: string, shown: string][] {
  const shown = hideSecrets(path, text).split("\n");
  return text.split("\n").flatMap((line, place) => (shown[place] === line || !shown[place]?.includes(hidden) ? [] : [[line.trim(), shown[place].trim()]]));
}

/** A command may have read a file that lies elsewhere, such as one that the owner has attached. "" for what is no file. */
function readWhole(folder: string, path: string): string {
  if (!isAbsolute(path)) return readOrNull(folder, path) ?? "";
  const file = statSync(path, { throwIfNoEntry: false });
  return file?.isFile() && file.size <= longestSearched * 10 ? readFileSync(path, "utf8") : "";
}
