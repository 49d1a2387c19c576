import { inPlace } from "#common/guards/programs/commands-in.ts";
import { counted } from "#common/text/counted.ts";
import { shorten } from "#common/text/shorten.ts";
import { filesGivenTo } from "./given-names.ts";
import type { CommandReading } from "./read-command.ts";
import { filesMeantBy } from "./meant-files.ts";

const database = /\.(?:db\d?|sqlite\d?)$/i;
/** In the file of a database, they stand as plain text. */
const ownRules = /CREATE\s+TRIGGER[^\0]{0,2000}?\bEND\b|CREATE\s+TABLE[^\0]{0,2000}?ON\s+DELETE\s+(?:CASCADE|SET)/gi;
const longestRule = 300;
const plainSearch = /^s([/|#,])([\w .:€$-]+)\1/;
const [mostFiles, mostLines] = [100, 30];

/** What a database does beyond the order that it gets. */
export async function findDatabaseRules({ own, called, files }: CommandReading): Promise<string[]> {
  const named = [...own, ...called].flatMap(({ folder, words }) => words.map((word) => inPlace(folder, word))).filter((path) => database.test(path) && files.has(path));
  return (await files.readWhole(named)).flatMap(({ path, text }) => (text?.match(ownRules) ?? []).map((rule) => `${path} does by itself: ${shorten(rule, longestRule)}`));
}

/** "sed -i s/6/7/g *.html" changes other sums as well. */
export async function findReplacedLines({ own, files }: CommandReading): Promise<string[]> {
  const told = own.map(async ({ folder, words: [program, ...rest] }, place) => {
    if (program !== "sed" || !rest.some((word) => /^(?:-\w*i|--in-place)/.test(word))) return [];
    const given = await filesGivenTo(own, place, files);
    const searched = rest.flatMap((word) => plainSearch.exec(word)?.[2] ?? []);
    const found = await files.read([...(given ?? []), ...rest.flatMap((word) => filesMeantBy(word, folder, files.names))].slice(0, mostFiles));
    const lines = found.flatMap(({ path, text }) => text.split("\n").filter((line) => searched.some((part) => line.includes(part))).map((line) => `${path}: ${shorten(line.trim(), longestRule)}`));
    return lines.length > 0 ? [`${counted(lines.length, "line")} that it changes:`, ...lines.slice(0, mostLines)].join("\n") : [];
  });
  return (await Promise.all(told)).flat();
}
