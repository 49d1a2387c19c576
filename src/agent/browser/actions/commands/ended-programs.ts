import type { PlainCommand } from "#common/guards/programs/commands-in.ts";
import { unknownPart } from "#common/guards/programs/shell-line.ts";
import { shorten } from "#common/text/shorten.ts";
import type { CommandReading } from "./read-command.ts";
import { runToRead } from "./run-to-read.ts";

const longestProgram = 200;
const port = /^(?:(?:tcp|udp)?:?\d{2,5}|\d{2,5}\/(?:tcp|udp))$/i;

/** Which programs a number means: "kill 2602", "kill $(lsof -ti tcp:8000)", "fuser -k 8000/tcp". */
export async function findEndedPrograms({ own, files }: CommandReading): Promise<string[]> {
  const numbers = (await Promise.all(own.map(async (command, place) => numbersFor(command, own.slice(0, place), files.folder)))).flat();
  if (numbers.length === 0) return [];
  const run = await runToRead(`ps -o pid=,args= -p ${[...new Set(numbers)].join(",")}`, files.folder);
  const programs = run?.exitCode === 0 ? run.stdout.split("\n").map((line) => shorten(line.trim(), longestProgram)).filter(Boolean) : [];
  return programs.length > 0 ? [`the program that runs there, which ends:\n${programs.join("\n")}`] : [];
}

async function numbersFor({ words: [program, ...rest], getsWords, standsIn }: PlainCommand, before: readonly PlainCommand[], cwd: string): Promise<string[]> {
  if (standsIn) return [];
  if (program === "fuser") return rest.some((word) => /^-\w*k/.test(word)) ? listeningAt(rest, cwd) : [];
  if (program !== "kill") return [];
  const isAsked = getsWords !== undefined || rest.some((word) => word.includes(unknownPart));
  const asked = isAsked ? before.findLast(({ words }) => words[0] === "lsof" || words[0] === "fuser") : undefined;
  return asked ? listeningAt(asked.words.slice(1), cwd) : rest.filter((word) => /^\d+$/.test(word));
}

async function listeningAt(words: readonly string[], cwd: string): Promise<string[]> {
  const numbers = words.map((word) => word.replace(/^-\w*i/, "")).filter((word) => port.test(word)).flatMap((word) => /\d+/.exec(word) ?? []);
  const run = numbers[0] ? await runToRead(`lsof -ti tcp:${numbers[0]} -s tcp:listen`, cwd) : null;
  return run?.stdout.match(/\d+/g) ?? [];
}
