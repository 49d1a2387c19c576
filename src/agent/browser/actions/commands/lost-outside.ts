import { inPlace, isAway } from "#common/guards/programs/commands-in.ts";
import { factsOf } from "#common/guards/programs/known-programs.ts";
import { counted } from "#common/text/counted.ts";
import { someNames } from "#common/text/some-names.ts";
import { rarestFirst } from "./rarest-first.ts";
import type { CommandReading } from "./read-command.ts";
import { runToRead } from "./run-to-read.ts";

const mostShown = 30;
/** The shell takes nothing in it for an order, but may put names in the place of "*". */
const plainWay = /^[\w.~][\w./*-]*$|^\/[\w./*-]+$/;

/** Files outside of the project that a command deletes without naming them: "rm -rf ../archive/2024*". */
export async function findLostOutside({ own, files }: CommandReading): Promise<string[]> {
  const ways = own.flatMap(({ folder, words: [program = "", ...rest], standsIn }) => {
    const removes = factsOf(program).removes && program !== "mv" && standsIn !== "text" && !isAway(folder);
    return removes ? rest.filter((word) => plainWay.test(word) && (isAway(word) || inPlace(folder, word).startsWith(".."))).map((word) => (isAway(word) ? word : inPlace(folder, word))) : [];
  });
  const run = ways.length > 0 ? await runToRead(`find ${ways.join(" ")} -type f`, files.folder) : null;
  const found = run?.stdout.split("\n").filter(Boolean) ?? [];
  return found.length > 0 ? [`${counted(found.length, "file")} outside of the project, which go: ${someNames(rarestFirst(found), mostShown)}`] : [];
}
