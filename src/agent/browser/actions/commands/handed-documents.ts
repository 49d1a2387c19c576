import { inPlace } from "#common/guards/programs/commands-in.ts";
import { factsOf } from "#common/guards/programs/known-programs.ts";
import { counted } from "#common/text/counted.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { readDocument } from "#platform/documents/read-document.ts";
import { filesMeantBy, pattern } from "./meant-files.ts";
import { plainPath } from "./packed-files.ts";
import type { CommandReading } from "./read-command.ts";
import { runToRead } from "./run-to-read.ts";

const [mostRead, longestText] = [4, { head: 1500, tail: 500 }];
const openDocument = "content.xml";
/** A document is an archive, and these of its parts hold what people have written into it, or hidden there. */
const partsOf: Readonly<Record<string, readonly string[]>> = {
  docx: ["word/document.xml", "word/comments.xml", "word/footnotes.xml", "word/header*.xml", "word/footer*.xml"],
  xlsx: ["xl/workbook.xml", "xl/sharedStrings.xml", "xl/comments1.xml"],
  pptx: ["ppt/slides/slide*.xml", "ppt/notesSlides/notesSlide*.xml"],
  odt: [openDocument], ods: [openDocument], odp: [openDocument],
};
const database = /\.(?:db\d?|sqlite\d?)$/i;

/** What stands in the documents and databases that a program gets which may send them: "mail -A prices.xlsx" also sends the sheet "Wages". */
export async function findHandedDocuments(reading: CommandReading): Promise<string[]> {
  const { files } = reading;
  const told = filesHandedBy(reading).filter((path) => plainPath.test(path)).slice(0, mostRead).map((path) => (database.test(path) ? tellTables(path, files.folder) : tellText(path, files.folder)));
  return (await Promise.all(told)).filter(Boolean);
}

/** Those that it names for a program which may send them. */
export function filesHandedBy({ own, files }: CommandReading): string[] {
  const handed = own.filter(({ words: [program = ""], standsIn }) => !standsIn && !factsOf(program).handlesFiles && !factsOf(program).followsText);
  const paths = handed.flatMap(({ folder, words }) => words.slice(1).map((word) => inPlace(folder, word.replace(/^.*[@=]/, ""))));
  return [...new Set(paths)].flatMap((path) => (files.has(path) ? path : pattern.test(path) ? filesMeantBy(path, "", files.names) : []));
}

async function tellTables(path: string, cwd: string): Promise<string> {
  const run = await runToRead(`sqlite3 -safe -readonly "${path}" ".tables"`, cwd);
  const tables = run?.exitCode === 0 ? run.stdout.split(/\s+/).filter(Boolean) : [];
  return tables.length > 0 ? `${path} holds ${counted(tables.length, "table")}: ${tables.join(", ")}` : "";
}

async function tellText(path: string, cwd: string): Promise<string> {
  const shown = await readDocument(`${cwd}/${path}`).catch(() => null);
  if (/\.pdf$/i.test(path)) return shown === "" ? `${path} holds no text, as a scanned paper does: nobody has read it here` : tell(path, "says", shown ?? "");
  const parts = partsOf[path.toLowerCase().split(".").at(-1) ?? ""];
  const run = parts && (await runToRead(`unzip -p "${path}" ${parts.map((part) => `"${part}"`).join(" ")}`, cwd));
  // With what is hidden there.
  return [tell(path, "says", shown ?? ""), tell(path, shown ? "also holds, perhaps hidden" : "says", run?.stdout ? wordsOf(run.stdout) : "")].filter(Boolean).join("\n");
}

function tell(path: string, how: string, text: string): string {
  return text.trim() ? `${path} ${how}: ${middleCut(text.trim(), longestText)}` : "";
}

/** A sheet's name stands in its tag, beside the word that it is hidden. */
function wordsOf(xml: string): string {
  const sheets = Array.from(xml.matchAll(/<sheet\b[^>]*\bname="([^"]*)"[^>]*/g), ([tag, name]) => `[sheet "${name}"${/state="\w*hidden"/i.test(tag) ? ", which is hidden" : ""}]`);
  return [...sheets, xml.replace(/<\/(?:w:p|si|a:p|text:p)>/g, "\n").replace(/<[^>]+>/g, " ")].join(" ").replace(/[^\S\n]+/g, " ").replace(/\s*\n\s*/g, "\n").trim();
}
