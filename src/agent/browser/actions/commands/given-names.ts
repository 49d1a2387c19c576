import { inPlace, wayTo, type PlainCommand } from "#common/guards/programs/commands-in.ts";
import { outputBefore, unknownPart } from "#common/guards/programs/shell-line.ts";
import { filesMeantBy } from "./meant-files.ts";
import { printedBefore } from "./printed-before.ts";
import type { ProjectFiles } from "./project-files.ts";

/**
 * The project's files that a command gets from a list, or from what another one prints: "xargs rm < old.txt", "rm $(git ls-files -o)". Null where
 * nobody can tell without running more than what only reads.
 */
export async function filesGivenTo(commands: readonly PlainCommand[], place: number, files: ProjectFiles): Promise<string[] | null> {
  const given = await namesGivenTo(commands, place, files);
  const named = new Set(given);
  return given && files.names.filter((file) => named.has(file) || file.split("/").some((_, depth, parts) => depth > 0 && named.has(parts.slice(0, depth).join("/"))));
}

/** Also of what lies outside of the project. */
export async function namesGivenTo(commands: readonly PlainCommand[], place: number, files: ProjectFiles): Promise<string[] | null> {
  const command = commands[place];
  const before = commands.slice(0, place);
  const loop = before.findLast(({ words: [program = ""] }) => /^(?:done|for|read)$/.test(program));
  const finding = command && findingFor(command, before);
  const isInLoop = loop && loop.words[0] !== "done" && command?.words.some((word) => /\$\{?\w/.test(word));
  if (!command || !(command.getsWords || finding || isInLoop || command.words.some((word) => word.includes(unknownPart)))) return null;
  // "for file in *.png; do"
  if (isInLoop && loop.words[0] === "for" && !loop.words.join().includes("$")) return loop.words.slice(3).flatMap((word) => filesMeantBy(word, command.folder, files.names));
  const end = command.getsWords ? undefined : commands.slice(place).find(({ words }) => words[0] === "done")?.reads;
  const list = command.reads !== outputBefore ? command.reads ?? end : undefined;
  const text = list ? (await files.read([inPlace(command.folder, list)]))[0]?.text : await printedBefore(finding ? [finding] : before, files, { isOnlyForNames: true });
  if (text === undefined) return null;
  return text.split(command.getsWords === "parted" ? /\s+/ : /[\n\0]/).filter(Boolean).map((name) => wayTo(command.folder, name.replace(/^\.\//, "")));
}

const actsOnFound = /^-(?:delete|(?:exec|ok)(?:dir)?)$/;

/** Of "find . -size 0 -delete" and "find . -exec rm {} +", only the search. */
function findingFor(command: PlainCommand, before: readonly PlainCommand[]): PlainCommand | undefined {
  const isStarted = !command.getsWords && command.words.some((word) => word.includes("{}"));
  const find = command.words[0] === "find" ? command : isStarted ? before.findLast(({ words }) => words[0] === "find") : undefined;
  const end = find?.words.findIndex((word) => actsOnFound.test(word)) ?? -1;
  return find && end !== -1 ? { ...find, words: find.words.slice(0, end) } : undefined;
}
