import { inPlace, type PlainCommand } from "#common/guards/programs/commands-in.ts";
import { counted } from "#common/text/counted.ts";
import { shorten } from "#common/text/shorten.ts";
import { plainPath } from "./packed-files.ts";
import type { CommandReading } from "./read-command.ts";
import { runToRead } from "./run-to-read.ts";

/** In quotes, the condition means itself on any system. */
const changedRows = /^\s*(?:delete\s+from|update)\s+(\w+)\s+(?:set\s[^;]*?\s)?where\s+([\w\s%'=<>().,*+-]+);?\s*$/i;
const [mostRows, longestRow] = [20, 120];

/** "delete from customers where name like '%ann%'" also means Joanna, and "crontab -" all jobs that were there. */
export async function findReplacedRecords({ own, files }: CommandReading): Promise<string[]> {
  const told = own.map(async (command) => {
    const asking = command.standsIn ? null : askingFor(command);
    const run = asking && (await runToRead(asking.command, files.folder));
    const lines = run && run.exitCode === 0 ? run.stdout.split("\n").filter((line) => /^[^#]/.test(line)) : [];
    const shown = lines.slice(0, mostRows).map((line) => shorten(line, longestRow));
    return asking && lines.length > 0 ? [`${asking.what}: ${lines.length > mostRows ? `${mostRows} or more, such as` : counted(lines.length, "line")}\n${shown.join("\n")}`] : [];
  });
  return (await Promise.all(told)).flat();
}

function askingFor({ folder, words: [program, ...rest] }: PlainCommand): { what: string; command: string } | null {
  if (program === "crontab") return rest.some((word) => /^-[elu]/.test(word)) ? null : { what: "the jobs that stand there now, and go", command: "crontab -l" };
  const [database = "", order = ""] = rest.filter((word) => !word.startsWith("-"));
  const [, table = "", condition = ""] = changedRows.exec(order) ?? [];
  const path = inPlace(folder, database);
  if (program !== "sqlite3" || !table || !plainPath.test(path)) return null;
  // So it can write nothing, and reach no other file.
  return { what: `the rows of ${table} that it means`, command: `sqlite3 -safe -readonly "${path}" "select * from ${table} where ${condition.replace(/\s+/g, " ").trim()} limit ${mostRows + 1}"` };
}
