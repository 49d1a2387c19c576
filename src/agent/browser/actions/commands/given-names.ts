import { inPlace, type PlainCommand } from "#common/guards/programs/commands-in.ts";
import { isFreeCommand } from "#common/guards/programs/free-commands.ts";
import { outputBefore, unknownPart } from "#common/guards/programs/shell-line.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { filesMeantBy, pattern } from "./meant-files.ts";
import { printingOf } from "./piped-texts.ts";
import type { ProjectFiles } from "./project-files.ts";

/** "for f in $(ls); do", "while read f; do": they only hand on. */
const handsOn = /^(?:for|read|done|\[\[?)$/;
const plainWord = /^[\w@.,:=/+-]+$/;
/** The host leaves out the middle of what is longer. */
const mostPrinted = 32_000;

/**
 * The project's files that a command gets from a list, or from what another one prints: "xargs rm < old.txt", "rm $(git ls-files -o)". Null where
 * nobody can tell without running more than what only reads.
 */
export async function filesGivenTo(commands: readonly PlainCommand[], place: number, files: ProjectFiles): Promise<string[] | null> {
  const command = commands[place];
  const before = commands.slice(0, place);
  const loop = before.findLast(({ words: [program = ""] }) => /^(?:done|for|read)$/.test(program));
  const isInLoop = loop && loop.words[0] !== "done" && command?.words.some((word) => /\$\{?\w/.test(word));
  if (!command || !(command.getsWords || isInLoop || command.words.some((word) => word.includes(unknownPart)))) return null;
  // "for file in *.png; do"
  if (isInLoop && loop.words[0] === "for" && !loop.words.join().includes("$")) return loop.words.slice(3).flatMap((word) => filesMeantBy(word, command.folder, files.names));
  const end = command.getsWords ? undefined : commands.slice(place).find(({ words }) => words[0] === "done")?.reads;
  const list = command.reads !== outputBefore ? command.reads ?? end : undefined;
  const text = list ? (await files.read([inPlace(command.folder, list)]))[0]?.text : await printedBefore(before, files);
  if (text === undefined) return null;
  const named = new Set(text.split(command.getsWords === "parted" ? /\s+/ : /[\n\0]/).filter(Boolean).map((name) => inPlace(command.folder, name)));
  return files.names.filter((file) => named.has(file) || file.split("/").some((_, depth, parts) => depth > 0 && named.has(parts.slice(0, depth).join("/"))));
}

async function printedBefore(before: readonly PlainCommand[], files: ProjectFiles): Promise<string | undefined> {
  const own = before.filter(({ standsIn }) => !standsIn);
  const end = own.findLastIndex(({ words: [program = ""] }) => !handsOn.test(program));
  const start = own.findLastIndex(({ reads }, place) => place <= end && reads !== outputBefore);
  const chain = own.slice(start, end + 1);
  const [first] = chain;
  if (!first) return undefined;
  const line = chain.map((command) => asLine(command, files)).join(" | ");
  const command = isFreeCommand(line) ? line : chain.length === 1 ? printingOf(first) : null;
  const run = command && (await getShellBridge()?.coderRunScript?.({ command, cwd: [files.folder, first.folder].filter(Boolean).join("/") }).catch(() => null));
  return run && (run.exitCode === 0 || run.stdout) && run.stdout.length <= mostPrinted ? run.stdout : undefined;
}

/** As a shell reads it. Whether it may run, its words decide. */
function asLine({ folder, words: [program = "", ...rest] }: PlainCommand, { names }: ProjectFiles): string {
  const isFilled = folder === "" && /^(?:cat|head|ls|tail|wc)$/.test(program);
  const words = rest.flatMap((word) => (isFilled && pattern.test(word) ? filesMeantBy(word, folder, names) : [word]));
  return [program, ...words.map((word) => (plainWord.test(word) ? word : `'${word}'`))].join(" ");
}
