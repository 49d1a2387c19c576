import { readHostsCommands } from "#common/guards/programs/free-commands.ts";
import { hidden, hideSecrets, hideSecretsInDiff } from "#common/projects/secrets/hidden-secrets.ts";
import { readOrNull } from "../projects/project-files.ts";

/** In more, the search would hold up everybody: there, it is what was printed that is searched, below the names of a table's columns. */
const longestSearched = 1_000_000;
/** "src/pay.js:12:", as grep names where a line stands, and a file in git's changes. */
const placesOfLines = [/^([^\n:]{1,300}):/gm, /^diff --git .* b\/(.+)$/gm];

/** What a free command has printed, with each line as the project's files are shown to models. What changes lines gets none with secrets without a look. */
export function withoutSecretsRead(printed: string, command = "", folder: string): string {
  const parts = (readHostsCommands(command) ?? []).filter(({ showsText }) => showsText);
  const ofGit = parts.some(({ program }) => program.startsWith("git "));
  const named = parts.flatMap(({ program, paths }) => (program.startsWith("git ") ? [] : paths));
  const searched = ofGit || parts.some(({ program }) => program === "grep") ? placesOfLines.flatMap((place) => Array.from(printed.matchAll(place), ([, path = ""]) => path)) : [];
  const shownAs = new Map([...new Set([...named, ...searched])].flatMap((path) => {
    const text = readOrNull(folder, path) ?? "";
    return linesWithSecrets(path, text.length > longestSearched ? text.slice(0, text.indexOf("\n") + 1) + printed : text);
  }));
  return (ofGit ? hideSecretsInDiff(printed) : printed).split("\n").map((line) => {
    for (const [old, shown] of shownAs) if (line.includes(old)) return line.replace(old, () => shown);
    return line;
  }).join("\n");
}

function linesWithSecrets(path: string, text: string): [old: string, shown: string][] {
  const shown = hideSecrets(path, text).split("\n");
  return text.split("\n").flatMap((line, place) => (shown[place] === line || !shown[place]?.includes(hidden) ? [] : [[line.trim(), shown[place].trim()]]));
}
