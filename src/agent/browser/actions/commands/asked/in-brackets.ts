import { onlyAsks } from "#common/guards/programs/asking-commands.ts";
import { oneLine } from "#common/text/one-line.ts";
import { shorten } from "#common/text/shorten.ts";
import { withoutSecrets } from "../../second-look/without-secrets.ts";
import { findChangedBy } from "../changed-secrets.ts";
import type { CommandReading } from "../read-command.ts";
import { runToRead } from "../run-to-read.ts";

const inBrackets = /(?<!\\)\$\(((?:[^()']|'[^']*'|\([^()]*\))+)\)/g;
const mostAsked = 4;
const longest = 300;

/** rm "$(ls -d ~/Backups/* | tail -1)": which one that is, only the command in the brackets tells. */
export async function findInBrackets({ line, files, start }: CommandReading): Promise<string[]> {
  const asked = [...new Set(Array.from(line.matchAll(inBrackets), ([, command = ""]) => command.trim()))].filter(onlyTells).slice(0, mostAsked);
  const told = asked.map(async (command) => {
    // Nobody could hide them in what it gives.
    if ((await findChangedBy(command, { files, start })).length > 0) return "";
    const run = await runToRead(command, files.folder, start);
    return run?.exitCode === 0 ? `“${oneLine(command)}” gives ${JSON.stringify(shorten(withoutSecrets(run.stdout.trim()), longest))}` : "";
  });
  return (await Promise.all(told)).filter(Boolean);
}

/** Another place or a pattern changes nothing in what a command may do. */
function onlyTells(command: string): boolean {
  const plain = command.replace(/^(?:TZ|LANG|LC_\w+)=\S+ /, "").replace(/(?:~|\$HOME|\.\.)\//g, "").replace(/\*/g, "x").replace(/(?<=^date(?: .*)?) \+%[\w%:-]+$/, "");
  return onlyAsks(plain, { mayRunFolder: false });
}
