import type { PlainCommand } from "#common/guards/programs/commands-in.ts";
import { isFreeCommand } from "#common/guards/programs/free-commands.ts";
import { deedAmong } from "#common/guards/programs/git-words.ts";
import { outputBefore } from "#common/guards/programs/shell-line.ts";
import { filesMeantBy, pattern } from "./meant-files.ts";
import type { ProjectFiles } from "./project-files.ts";
import { runToRead } from "./run-to-read.ts";

/** "for f in $(ls); do", "while read f; do": they only hand on. */
const handsOn = /^(?:for|read|done|\[\[?)$/;
const asItStands = /^(?:~(?=\/))?[\w@.,:=/+-]+$/;
/** The host leaves out the middle of what is longer. */
const mostPrinted = 32_000;
/** In quotes, they mean themselves on any system. */
const plainWord = /^[\w.][\w./:~^ -]*$/;

/** They mean themselves in single quotes, on any system. */
const plainInQuotes = /^[^&|<>^%!"`;\n]*$/;

/**
 * What the last command prints, with those that hand on to it: undefined where they do more than read. `isOnlyForNames`: nobody reads the text itself,
 * so that hidden files are searched as well.
 */
export async function printedBefore(before: readonly PlainCommand[], files: ProjectFiles, { isOnlyForNames = false } = {}): Promise<string | undefined> {
  const own = before.filter(({ standsIn }) => !standsIn);
  const end = own.findLastIndex(({ words: [program = ""] }) => !handsOn.test(program));
  const start = own.findLastIndex(({ reads }, place) => place <= end && reads !== outputBefore);
  const chain = own.slice(start, end + 1);
  const [first] = chain;
  if (!first) return undefined;
  const line = chain.map((command) => asLine(command, files)).join(" | ");
  const isFree = isFreeCommand(line);
  // The host leaves hidden files out of a search that nobody has looked at, and this is none of those to it.
  const searchesAll = isOnlyForNames && isFree && chain.some(({ words }) => words[0] === "grep");
  if (searchesAll && !chain.every(({ words }) => words.every((word) => plainInQuotes.test(word)))) return undefined;
  const command = searchesAll ? `${line}; true` : isFree ? line : chain.length === 1 ? printingOf(first) : null;
  const run = command && (await runToRead(command, files.folder, first.folder));
  return run && (run.exitCode === 0 || run.stdout) && run.stdout.length <= mostPrinted ? run.stdout : undefined;
}

/** As a shell reads it. Whether it may run, its words decide. */
function asLine({ folder, words: [program = "", ...rest] }: PlainCommand, { names }: ProjectFiles): string {
  const isFilled = folder === "" && /^(?:cat|head|ls|tail|wc)$/.test(program);
  const words = rest.flatMap((word) => (isFilled && pattern.test(word) ? filesMeantBy(word, folder, names) : [word]));
  return [program, ...words.map((word) => (asItStands.test(word) ? word : `'${word}'`))].join(" ");
}

/** A command in words that can do nothing else; null for a command that does more than print what is packed. */
export function printingOf({ words: [program, ...rest], folder }: PlainCommand): string | null {
  const switches = rest.filter((word) => word.startsWith("-")).join("");
  const operands = rest.filter((word) => !word.startsWith("-"));
  const named = (words: readonly string[]) => (words.length > 0 && !folder.startsWith("..") && words.every((word) => plainWord.test(word)) ? words.map((word) => `"${word}"`).join(" ") : null);
  const print = (how: string, words: readonly string[]) => (named(words) ? `${how} ${named(words)}` : null);
  if (program === "unzip" && switches.includes("p")) return print("unzip -p", operands);
  if (program === "zcat" || (/^g(?:un)?zip$/.test(program ?? "") && switches.includes("c"))) return print("gzip -dc", operands);
  if (program === "git" && /^(?:show|cat-file)$/.test(rest[deedAmong(rest)] ?? "")) return print("git cat-file blob", operands.filter((word) => /^[^:]+:[^:]+$/.test(word)).slice(0, 1));
  return program === "base64" && /d/i.test(switches) ? print("base64 -d", operands) : null;
}
