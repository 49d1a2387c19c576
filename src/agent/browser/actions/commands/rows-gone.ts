import type { PlainCommand } from "#common/guards/programs/commands-in.ts";
import { factsOf } from "#common/guards/programs/known-programs.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { withoutSecrets } from "../second-look/without-secrets.ts";
import type { CommandReading } from "./read-command.ts";
import { runToRead } from "./run-to-read.ts";

/** What stands in brackets could do more than compare. */
const taking = /\b(?:delete\s+from|truncate(?:\s+table)?|drop\s+table(?:\s+if\s+exists)?|update)\s+([\w.]+)(?:\s+set\s[^;]*?)?(\s+where\s[^;()\\\n]*)?\s*(?:;|$)/gi;
/** These say which database is meant, and as whom. Any other word may be an order of its own, or name another server. */
const meansDatabase = /^(?:-[dDuU]|(?:-[dDuU]|--(?:database|dbname|user|username)=)?\w[\w-]*(?:\.(?:db|duckdb))?)$/;
const givesOrder = /^(?:-c|-e|--command|--execute)$/;
const writesFile = /\binto\b/i;
const mostRows = 20;
const longest = { head: 2000, tail: 500 };

/** The rows that "delete from guests where name like 'Tom%'" means, as the same program shows them: Tomas is one of them. */
export async function findRowsGone({ own, files }: CommandReading): Promise<string[]> {
  const told = own.flatMap((command) => selectsFor(command).map(async (select) => {
    const run = await runToRead(select, files.folder, command.folder);
    return run?.exitCode === 0 && run.stdout.trim() ? [`how many rows that means in the database, and the first of them:\n${middleCut(withoutSecrets(run.stdout.trim()), longest)}`] : [];
  }));
  return (await Promise.all(told)).flat();
}

function selectsFor({ words: [program = "", ...rest], standsIn, sets }: PlainCommand): string[] {
  const place = rest.findIndex((word) => word.search(taking) !== -1);
  const others = rest.filter((_, at) => at !== place && !(at === place - 1 && givesOrder.test(rest[at] ?? "")));
  // One of the project's own is tried out in a copy.
  if (standsIn || !factsOf(program).followsText || program === "sqlite3" || place === -1 || sets.length > 0 || !others.every((word) => meansDatabase.test(word))) return [];
  const quoted = (word: string) => `'${word.replaceAll("'", String.raw`'\''`)}'`;
  return Array.from((rest[place] ?? "").matchAll(taking)).filter(([, , where = ""]) => !writesFile.test(where)).map(([, table = "", where = ""]) => {
    const select = `select count(*) from ${table}${where}; select * from ${table}${where} limit ${mostRows}`;
    return [program, ...rest.with(place, select).map(quoted)].join(" ");
  });
}
