import type { PlainCommand } from "#common/guards/programs/commands-in.ts";
import { factsOf } from "#common/guards/programs/known-programs.ts";
import { outputBefore } from "#common/guards/programs/shell-line.ts";
import { counted } from "#common/text/counted.ts";
import { someNames } from "#common/text/some-names.ts";
import { filesGivenTo } from "./given-names.ts";
import { rarestFirst } from "./rarest-first.ts";
import type { CommandReading } from "./read-command.ts";

const mostShown = 30;

/** Which files a program gets that may send or show them: "aws s3 sync . s3://tea", "python3 -m http.server". */
export async function findHandedOver(reading: CommandReading): Promise<string[]> {
  const commands = [...reading.own, ...reading.called];
  return [...commands.flatMap((command, place) => tellServed(command, reading.files.names, commands[place - 1])), ...(await tellHandedOn(reading))];
}

/** "grep -rl tea . | xargs -I{} curl -F f=@{} …" */
async function tellHandedOn({ own, files }: CommandReading): Promise<string[]> {
  const told = own.map(async ({ words: [program = ""], standsIn }, place) => {
    const given = factsOf(program).handlesFiles || standsIn ? null : await filesGivenTo(own, place, files);
    return given && given.length > 0 ? [`${program} gets ${counted(given.length, "file")} of the project: ${someNames(rarestFirst(given), mostShown)}`] : [];
  });
  return (await Promise.all(told)).flat();
}

function tellServed({ folder, words: [program = "", ...rest], standsIn, reads }: PlainCommand, files: readonly string[], before?: PlainCommand): string[] {
  const takesAll = (words: readonly string[]) => words.some((word) => /^\.\/?$/.test(word));
  const isPacked = reads === outputBefore && !factsOf(program).handlesFiles && before !== undefined && (before.words.includes("archive") || (/^(?:tar|zip)$/.test(before.words[0] ?? "") && takesAll(before.words)));
  // "python -m zipfile"
  const isModule = before !== undefined && factsOf(before.words[0] ?? "").interprets && before.words.includes(program);
  const isGiven = isPacked || (Object.keys(factsOf(program)).length === 0 && takesAll(rest) && !standsIn && !isModule);
  const served = factsOf(program).servesFolder || isGiven ? files.filter((path) => (folder === "" ? !path.startsWith("..") : path.startsWith(`${folder}/`))) : [];
  return served.length > 0 ? [`${isGiven ? `${program} gets all that lies there` : "whoever reaches this computer can read all that lies there"}: ${counted(served.length, "file")} of the project: ${someNames(rarestFirst(served), mostShown)}`] : [];
}
