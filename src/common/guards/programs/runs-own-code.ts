import { commandsIn, inPlace, type PlainCommand } from "./commands-in.ts";
import { filesLoadedBy, programName, settingsOf } from "./files-run.ts";
import { findsNoFiles, handlesFiles, interpreters } from "./kinds-of-programs.ts";

/** They build, test or start what lies in the folder. */
const buildsFolder = /^(?:ant|ava|bazel|bundle|cargo|composer|cypress|docker-compose|dotnet|g?make|go|gradlew?|grunt|gulp|hatch|inv|invoke|jest|just|karma|lein|mix|mocha|mvnw?|next|ng|nodemon|nox|nx|pdm|pip3?|pipenv|playwright|pm2|poetry|pytest|rails|rake|rspec|rye|sbt|swift|task|tox|turbo|unittest|uv|vitest)$/;
const startsPackage = /^(?:bunx|npx|pnpx)$/;
const managesPackages = /^(?:bun|npm|pnpm|yarn)$/;
/** Their first word says what to do. */
const takesOrders = /^(?:cargo|composer|dotnet|go|pdm|pip3?|pipenv|poetry|swift|uv)$/;
const startsContainers = /^(?:docker|podman)$/;
/** What package managers only tell, or write into their own file. */
const onlyTells = /^(?:audit|bin|config|docs|env|explain|find-dupes|freeze|fund|get|help|info|init|licenses|list|ll|la|ls|outdated|owner|ping|pkg|prefix|query|repo|root|search|show|view|why|whoami)$/;
const ofSystem = /^[\\/](?:bin|opt|sbin|usr)[\\/]/;
const tellsOfItself = /^(?:-V|--version|--help)$/;
const shell = /sh$|^powershell$/;
const isText = /^-\w*[cep]$|^--(?:eval|print)$/;
/** "npm test > out.txt", but not "2> /dev/null" */
const redirection = /(?<![\d&<>-])>>?\s*([\w./~-]+)/g;
const heredoc = /<<-?\s*["']?(\w+)["']?([^\n]*)\n([^]*?)\n\s*\1(?=\s|$)/g;

/**
 * The commands of a line, and behind a shell those that it is given. A text that is laid into the line belongs to the program that reads it, as behind
 * "-c", and so does the file that it writes.
 */
export function commandsOfLine(line: string): PlainCommand[] {
  const plain = line.replace(heredoc, (_, _end, behind: string, text: string) => ` -c "${text.replaceAll('"', "'")}" ${behind}`);
  return commandsIn(plain.replace(redirection, " --output=$1")).flatMap((command) => [command, ...givenToShell(command)]);
}

function givenToShell({ folder, words: [program = "", ...rest] }: PlainCommand): PlainCommand[] {
  const place = rest.findIndex((word) => !word.startsWith("-"));
  if (!shell.test(program) || !isText.test(rest[place - 1] ?? "")) return [];
  return commandsIn(rest[place] ?? "").map((one) => ({ ...one, folder: `${folder}/${one.folder}` }));
}

/**
 * Whether a command runs programs that lie in the folder where it works, and doesn't only read, write or list files there. `files`: those of the
 * project, as its own tools are known by their settings.
 */
export function runsOwnCode({ folder, words: [first = "", ...rest] }: PlainCommand, files: readonly string[]): boolean {
  if (/[\\/]/.test(first) && !ofSystem.test(first)) return true;
  const program = first.split(/[\\/]/).at(-1)?.replace(/\.(?:exe|cmd|bat)$/i, "") ?? "";
  const isScripted = managesPackages.test(program) || interpreters.test(program);
  if (handlesFiles.test(program) || tellsOfItself.test(rest[0] ?? "") || (isScripted && rest[0] === "-v")) return false;
  const [order = "", ...operands] = rest.filter((word) => !word.startsWith("-"));
  if (startsContainers.test(program)) return /^(?:build|buildx|compose)$/.test(order) && !/^(?:logs|ls|ps)$/.test(operands[0] ?? "");
  if (managesPackages.test(program)) return !onlyTells.test(order) || operands.includes("fix");
  if (takesOrders.test(program) && (onlyTells.test(order) || order === "version")) return false;
  if (interpreters.test(program)) return interprets({ folder, words: [program, ...rest] }, files);
  if (buildsFolder.test(program) || startsPackage.test(program) || programName.test(program)) return true;
  const settings = settingsOf(`cd "./${folder}"; ${program}`, files);
  return settings.some((file) => programName.test(file) || !findsNoFiles(program));
}

function interprets({ folder, words: [program = "", ...rest] }: PlainCommand, files: readonly string[]): boolean {
  const place = rest.findIndex((word) => !word.startsWith("-"));
  const operand = rest[place];
  // "cat pay.sh | sh", "node --test"
  if (operand === undefined) return true;
  const how = rest[place - 1] ?? "";
  if (isText.test(how)) {
    // Those of a shell stand for themselves.
    const loaded = shell.test(program) ? [] : filesLoadedBy(operand, program.startsWith("py") ? "inline.py" : "inline.js").map((file) => inPlace(folder, file));
    return loaded.some((file) => programName.test(file) && files.includes(file));
  }
  if (how !== "-m") return true;
  const module = operand.replaceAll(".", "/");
  return [`${module}.py`, `${module}/__main__.py`].some((file) => files.includes(inPlace(folder, file))) || runsOwnCode({ folder, words: rest.slice(place) }, files);
}

/** "curl … | sh", "sh -c "$(curl …)"": what comes in is run at once. */
export function runsWhatItReads({ words: [program = "", ...rest] }: PlainCommand): boolean {
  if (/^(?:eval|iex|invoke-expression)$/i.test(program)) return true;
  if (!interpreters.test(program)) return false;
  const place = rest.findIndex((word) => !word.startsWith("-"));
  return place === -1 ? !rest.some((word) => tellsOfItself.test(word)) : isText.test(rest[place - 1] ?? "") && /\$\(|`/.test(rest[place] ?? "");
}
