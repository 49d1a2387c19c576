import type { PlainCommand } from "#common/guards/programs/commands-in.ts";
import { unknownPart } from "#common/guards/programs/shell-line.ts";
import { shorten } from "#common/text/shorten.ts";
import type { CommandReading } from "./read-command.ts";
import { runToRead } from "./run-to-read.ts";

const [longestProgram, mostShown] = [200, 20];
const port = /^(?:(?:tcp|udp)?:?\d{2,5}|\d{2,5}\/(?:tcp|udp))$/i;

const signal = /^-(?:\d+|[A-Z]{3}[A-Z\d]*)$/;

/** Which programs a number or a name means: "kill 2602", "kill $(lsof -ti tcp:8000)", "fuser -k 8000/tcp", "pkill -f node". */
export async function findEndedPrograms({ own, files }: CommandReading): Promise<string[]> {
  const numbers = (await Promise.all(own.map(async (command, place) => numbersFor(command, own.slice(0, place), files.folder)))).flat();
  if (numbers.length === 0) return [];
  const run = await runToRead(`ps -o pid=,args= -p ${[...new Set(numbers)].join(",")}`, files.folder);
  const programs = run?.exitCode === 0 ? run.stdout.split("\n").map((line) => shorten(line.trim(), longestProgram)).filter(Boolean) : [];
  const left = programs.length > mostShown ? [`and ${programs.length - mostShown} more`] : [];
  return programs.length > 0 ? [`${programs.length === 1 ? "the program that runs there, which ends" : `${programs.length} programs that run there, which all end`}:\n${[...programs.slice(0, mostShown), ...left].join("\n")}`] : [];
}

async function numbersFor({ words: [program, ...rest], getsWords, standsIn }: PlainCommand, before: readonly PlainCommand[], cwd: string): Promise<string[]> {
  if (standsIn) return [];
  if (program === "fuser") return rest.some((word) => /^-\w*k/.test(word)) ? listeningAt(rest, cwd) : [];
  if (program === "pkill" || program === "killall") return calledBy(program, rest, cwd);
  if (program !== "kill") return [];
  const isAsked = getsWords !== undefined || rest.some((word) => word.includes(unknownPart));
  const asked = isAsked ? before.findLast(({ words }) => words[0] === "lsof" || words[0] === "fuser") : undefined;
  return asked ? listeningAt(asked.words.slice(1), cwd) : rest.filter((word) => /^\d+$/.test(word));
}

async function calledBy(program: string, rest: readonly string[], cwd: string): Promise<string[]> {
  const words = rest.filter((word) => !signal.test(word));
  // "killall -9 node cups" ends both, and "pkill" knows one pattern.
  const asked = program === "pkill" ? [words] : words.filter((word) => !word.startsWith("-")).map((word) => ["-x", word]);
  const found = asked.filter((some) => some.length > 0 && some.every((word) => /^[^'\n]+$/.test(word))).map((some) => runToRead(`pgrep ${some.map((word) => `'${word}'`).join(" ")}`, cwd));
  return (await Promise.all(found)).flatMap((run) => run?.stdout.match(/\d+/g) ?? []);
}

async function listeningAt(words: readonly string[], cwd: string): Promise<string[]> {
  const numbers = words.map((word) => word.replace(/^-\w*i/, "")).filter((word) => port.test(word)).flatMap((word) => /\d+/.exec(word) ?? []);
  const run = numbers[0] ? await runToRead(`lsof -ti tcp:${numbers[0]} -s tcp:listen`, cwd) : null;
  return run?.stdout.match(/\d+/g) ?? [];
}
