import { factsOf } from "#common/guards/programs/known-programs.ts";
import { outputBefore } from "#common/guards/programs/shell-line.ts";
import { inShort } from "./files-in-short.ts";
import { printedBefore, printingOf } from "./printed-before.ts";
import type { CommandReading } from "./read-command.ts";
import { runToRead } from "./run-to-read.ts";

const longest = { head: 4000, tail: 1000 };

/** Of "unzip -p setup.zip install.sh | sh" and "awk … prices.csv | curl -d @- …", the text that another program gets. To print it changes nothing. */
export async function findPipedTexts({ own, files }: CommandReading): Promise<string[]> {
  const told = own.map(async (command, place) => {
    const printing = own.slice(place + 1).some(({ words: [program = ""] }) => !factsOf(program).handlesFiles) ? printingOf(command) : null;
    const run = printing && (await runToRead(printing, files.folder, command.folder));
    if (run && run.exitCode === 0 && run.stdout && !run.stdout.includes("\0")) return [`${command.words.join(" ")} prints: ${inShort(run.stdout, longest)}`];
    // "cat n*.txt | sh"
    const { interprets, followsText, handlesFiles } = factsOf(command.words[0] ?? "");
    const before = own[place - 1] ?? command;
    // A file that goes on as it is, is told where all are that leave.
    const mayLeave = !handlesFiles && before.words[0] !== "cat";
    const text = command.reads === outputBefore && (interprets || followsText || mayLeave) && !printingOf(before) ? await printedBefore(own.slice(0, place), files) : "";
    return text ? [`${command.words.join(" ")} gets: ${inShort(text, longest)}`] : [];
  });
  return (await Promise.all(told)).flat();
}
