/*
 * Compares the old text of a section with its new one and puts back what went missing. Files are
 * restored first, then tables, then Prisma models, each step working on the body the one before it
 * returned. Tables need the most care, since a row may have been reworded, moved to another time
 * or placed under new columns without being lost. Rows, heads and cells are therefore compared by
 * normalized keys, while the raw lines are what gets written back.
 */
import { wordsIn } from "#common/text/words-in.ts";
import { findFileMentions } from "../file-paths.ts";
import { cellsOf, linesOf, readPlanLines } from "../plan-lines.ts";

interface MarkdownTableBlock {
  headerLine: string;
  dividerLine: string;
  rows: { key: string; rawLine: string }[];
  /** The table as it stands in the text. */
  rawBlock: string;
}

const divider = /^\|\s*:?-{2,}/;
/**
 * A model ends at the first line that begins with a closing brace, so braces further along a line
 * don't cut it short.
 */
const prismaModel = /^[ \t]*model\s+(\w+)\s*\{[\s\S]*?^[ \t]*\}/gm;
/** Matches each, up to its last mark. */
export const prismaFence = /^[ \t]*```prisma[^\n]*\n[\s\S]*?^[ \t]*```/gm;

function extractMarkdownTables(text: string): MarkdownTableBlock[] {
  const lines = linesOf(text);
  // Tables inside code blocks are left out, because their lines are not of the kind "text".
  const isRow = readPlanLines(lines).map(({ kind, line }) => kind === "text" && line.trim().startsWith("|"));
  const tables: MarkdownTableBlock[] = [];
  for (let index = 0; index < lines.length; index++) {
    if (!isRow[index] || !isRow[index + 1] || !divider.test(lines[index + 1]?.trim() ?? "")) continue;
    const start = index;
    // Leaves the index on the table's last row, so the outer loop goes on behind it.
    while (isRow[index + 1]) index++;
    const [headerLine = "", dividerLine = "", ...rows] = lines.slice(start, index + 1);
    const rawBlock = [headerLine, dividerLine, ...rows].join("\n");
    tables.push({ headerLine, dividerLine, rows: rows.map((rawLine) => ({ key: rowKey(rawLine), rawLine })), rawBlock });
  }
  return tables;
}

/** Gives a section back what its new text has dropped: files, rows of tables and data models. */
export function restoreLostSectionDetails(request: { originalBody: string; stagedBody: string; allowRemovals?: boolean }): {
  mergedBody: string;
  restoredDetailsCount: number;
} {
  const { originalBody, stagedBody, allowRemovals } = request;
  // This way out returns the new text untouched, whereas the normal way trims it.
  if (allowRemovals || originalBody === stagedBody) return { mergedBody: stagedBody, restoredDetailsCount: 0 };
  const withFiles = restoreFiles(originalBody, stagedBody);
  const withTables = restoreTables(originalBody, withFiles.body);
  const withModels = restoreModels(originalBody, withTables.body);
  return { mergedBody: withModels.body.trim(), restoredDetailsCount: withFiles.count + withTables.count + withModels.count };
}

interface Restored {
  body: string;
  count: number;
}

function restoreFiles(original: string, staged: string): Restored {
  // A mention anywhere in the new text counts, even in code or a table.
  const known = new Set(linesOf(staged).flatMap(filesIn));
  const lost = readPlanLines(linesOf(original)).filter(({ kind, line }) => {
    // Rows come back with their table; a line of code says nothing without the lines around it.
    if ((kind !== "text" && kind !== "step") || line.trim().startsWith("|")) return false;
    // One missing file brings the whole line back, along with files the new text still names. The
    // count is of lines, not of files.
    return filesIn(line).some((path) => !known.has(path));
  });
  // Indented, they would belong to whatever the new text ends with.
  return { body: [staged, ...lost.map(({ line }) => line.trim())].join("\n"), count: lost.length };
}

function restoreTables(original: string, staged: string): Restored {
  const [tables, stagedTables] = [extractMarkdownTables(original), extractMarkdownTables(staged)];
  // Head lines are compared whole, with marks such as asterisks. Tables that differ only in those
  // go through isRewritten, which strips them.
  const haveSameHeads = (one: MarkdownTableBlock, other: MarkdownTableBlock) => headerKey(one.headerLine) === headerKey(other.headerLine);
  const withNewHeads = stagedTables.filter((other) => !tables.some((table) => haveSameHeads(table, other)));
  const lostTables: string[] = [];
  let body = staged;
  let count = 0;
  for (const table of tables) {
    // A section may hold several tables of one kind, such as the files of each part.
    const unchanged = stagedTables.filter((other) => haveSameHeads(table, other));
    const isChanged = unchanged.length === 0;
    // Only staged tables whose heads match no old table may be a rewritten one; the others already
    // belong to a table of their own.
    const alike = isChanged ? withNewHeads.filter((other) => isRewritten(table, other)) : unchanged;
    // In a rewritten table the key may have moved to another column, so each cell is searched, not
    // just the first filled one.
    const keysIn = isChanged ? cellKeysOf : keysOf;
    const keys = new Set(alike.flatMap(keysIn));
    const newRows = alike.flatMap(({ rows }) => rows).filter(({ key }) => !keysOf(table).includes(key));
    // A row is missing when its key is gone and no new row looks like a rewording of it.
    const missing = table.rows.filter((row) => !keys.has(row.key) && !newRows.some((other) => isNewFormOf(other, row)));
    const changed = alike.flatMap(({ rows }) => rows).filter(({ rawLine }) => !table.rows.some((row) => row.rawLine === rawLine));
    const lostRows = areAtOtherTimes(missing, changed) ? [] : missing.map(({ rawLine }) => rawLine);
    // Among several tables of one kind, the lost rows go to the first that shares a key with the
    // old table, or else to the first of them.
    const same = alike.find((other) => keysIn(other).some((key) => keysOf(table).includes(key))) ?? alike[0];
    count += lostRows.length;
    // With no table alike, all rows count as lost and the whole block goes above the body.
    if (!same) lostTables.push(table.rawBlock);
    else if (lostRows.length > 0) {
      const rows = isChanged ? lostRows.map((row) => inColumnsOf(same, table, row)) : lostRows;
      // The replacement is a function so that a dollar sign in a cell, as in "$&", is not read as
      // a pattern. The block stays in front of the added rows, so a later table can still find it.
      body = body.replace(same.rawBlock, () => [same.rawBlock, ...rows].join("\n"));
    }
  }
  return { body: [...lostTables, body].join("\n\n"), count };
}

/** A timetable that begins an hour later: each row stands there again, behind another time. */
function areAtOtherTimes(rows: MarkdownTableBlock["rows"], changed: MarkdownTableBlock["rows"]): boolean {
  const wordsBehindKey = ({ key, rawLine }: MarkdownTableBlock["rows"][number]) => cellsOf(rawLine).map(cellKey).filter((cell) => cell !== key).join("|");
  const free = changed.map(wordsBehindKey);
  return rows.every((row) => {
    const words = wordsBehindKey(row);
    // "9:00 | Breakfast" finds "10:00 | Breakfast": the key has a digit and no telling word, and
    // the rest is equal. A key with words in it gets -1.
    const place = /\d/.test(row.key) && /\p{L}/u.test(words) && tellingWords(row.key).length === 0 ? free.indexOf(words) : -1;
    // Taking the match out lets each changed row stand for one old row only. If a single row finds
    // none, all the missing rows come back.
    return place >= 0 && free.splice(place, 1).length > 0;
  });
}

function tellingWords(text: string): string[] {
  return wordsIn(text).filter((word) => /\p{L}{3}/u.test(word));
}

/** "Stand, 4 weekends" takes the place of "Stand, 3 weekends". Two files are never one. */
function isNewFormOf({ key }: MarkdownTableBlock["rows"][number], { key: old, rawLine }: MarkdownTableBlock["rows"][number]): boolean {
  const words = tellingWords(old);
  const kept = tellingWords(key).filter((word) => words.includes(word));
  // More than half of the old words must remain: two of two gives 4 > 2, while one of two gives 2
  // > 2 and fails.
  return words.length > 0 && filesIn(rawLine).length === 0 && kept.length * 2 > words.length;
}

/** The same table with further columns, or with heads in other words. */
function isRewritten(table: MarkdownTableBlock, other: MarkdownTableBlock): boolean {
  const [heads, otherHeads] = [headsOf(table), headsOf(other)];
  // Numbers stand in many tables.
  const names = keysOf(table).filter((key) => /\p{L}/u.test(key));
  const kept = names.filter((name) => cellKeysOf(other).includes(name));
  // A table with fewer columns is never a rewriting. Otherwise all old heads must be there, or
  // more than half of the named keys: two of three gives 4 > 3.
  return otherHeads.length >= heads.length && (heads.every((head) => otherHeads.includes(head)) || kept.length * 2 > names.length);
}

function inColumnsOf(other: MarkdownTableBlock, table: MarkdownTableBlock, row: string): string {
  const [heads, otherHeads, cells] = [headsOf(table), headsOf(other), cellsOf(row)];
  if (!heads.every((head) => otherHeads.includes(head))) return row;
  // Under the heads Role, File, Owner, an old File and Role row "| a.ts | parser |" becomes "|
  // parser | a.ts |  |". A head the old table lacks has index -1 and gives an empty cell.
  return `| ${otherHeads.map((head) => cells[heads.indexOf(head)] ?? "").join(" | ")} |`;
}

function restoreModels(original: string, staged: string): Restored {
  const known = extractPrismaModels(staged);
  // Only the name decides, so a model whose fields have changed stays as the new text has it.
  const lost = [...extractPrismaModels(original)].filter(([name]) => !known.has(name)).map(([, model]) => model);
  if (lost.length === 0) return { body: staged, count: 0 };
  const models = lost.join("\n\n");
  const [fence = ""] = staged.match(prismaFence) ?? [];
  // Models go in just before the closing marks of the first Prisma block, or into a new block at
  // the end when there is none.
  const body = fence
    ? staged.replace(fence, () => fence.replace(/\n(?=[ \t]*```$)/, () => `\n\n${models}\n`))
    : `${staged}\n\n\`\`\`prisma\n${models}\n\`\`\``;
  return { body, count: lost.length };
}

function extractPrismaModels(text: string): Map<string, string> {
  return new Map([...text.matchAll(prismaModel)].map(([model, name = ""]) => [name, model]));
}

function filesIn(line: string): string[] {
  return findFileMentions(line).map(({ path }) => path);
}

function keysOf({ rows }: MarkdownTableBlock): string[] {
  return rows.map(({ key }) => key);
}

function headsOf({ headerLine }: MarkdownTableBlock): string[] {
  return cellsOf(headerLine).map(cellKey);
}

function cellKeysOf({ rows }: MarkdownTableBlock): string[] {
  return rows.flatMap(({ rawLine }) => cellsOf(rawLine).map(cellKey));
}

function rowKey(row: string): string {
  // An empty first cell passes the role of key to the next filled one; a row of empty cells is its
  // own key.
  return cellKey(cellsOf(row).find(Boolean) ?? row);
}

function cellKey(cell: string): string {
  return headerKey(cell.replace(/[*`]/g, ""));
}

function headerKey(line: string): string {
  return line.replace(/\s+/g, " ").trim().toLowerCase();
}
