import { inPlace } from "#common/guards/programs/commands-in.ts";
import { shorten } from "#common/text/shorten.ts";
import type { CommandReading } from "./read-command.ts";

/** One that is a single file. */
export const database = /\.(?:db\d?|sqlite\d?)$/i;
/** In the file of a database, they stand as plain text. */
const ownRules = /CREATE\s+TRIGGER[^\0]{0,2000}?\bEND\b|CREATE\s+TABLE[^\0]{0,2000}?ON\s+DELETE\s+(?:CASCADE|SET)/gi;
const longestRule = 300;

/** What a database does beyond the order that it gets. */
export async function findDatabaseRules({ own, called, files }: CommandReading): Promise<string[]> {
  const named = [...own, ...called].flatMap(({ folder, words }) => words.map((word) => inPlace(folder, word))).filter((path) => database.test(path) && files.has(path));
  return (await files.readWhole(named)).flatMap(({ path, text }) => (text?.match(ownRules) ?? []).map((rule) => `${path} does by itself: ${shorten(rule, longestRule)}`));
}
