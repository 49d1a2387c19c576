/*
 * Searches the text of a command for known slips and gives back one sentence with a better way to
 * write it. The checks run in a fixed order and the first match ends the search, so a command with
 * two slips gets one hint. Most are patterns over the raw text. Two look at the parts between
 * quotes, and the last one has commandsIn take the line apart.
 */
import { commandsIn } from "./commands-in.ts";

/** The parts of a line, each with its quotation marks. */
const pieces = /'[^']*'|"(?:[^"\\]|\\[^])*"|\\[^]|[^'"\\]+/g;
/**
 * A name and "=" must follow the "&", so "?a=1 && ls" passes.
 */
const addressOfSeveral = /\w:\/\/[^\s;|<>]*\?[^\s&;|<>]*&(?=[\w%.[\]-]+=)/;
/**
 * "$0" has a value in any shell and is left out, as is a "$" behind a backslash.
 */
const missingValue = /(?<!\\)\$[1-9]/;
const setsValues = /\(\)\s*\{|\bset\s+--|\bfunction\s/;
/**
 * The "g" is needed by matchAll. The patterns used with test have none, since test would then go
 * on from where its last match ended.
 */
const printedAlone = /\bprintf\s+("(?:[^"\\]|\\[^])*"|'[^']*')\s*(?=$|[|;&>\n)])/g;
/**
 * A folder other than "." or a filter such as --include or -name lets the command pass.
 */
const editsAllFound = /(?:\bgrep\s+-\w*r\w*\s(?![^|]*(?:--include|--exclude-dir))[^|]*\s\.\/?\s*|\bfind\s+\.(?![^|]*\s-(?:i?name|i?path|i?regex)\s)[^|]*)(?:\||\s-exec).*\b(?:sed\s+(?:-\w+\s+)*-\w*i|perl\s+-\w*i)/;
const sendsAllRefs = /\bgit\s(?:[^;|&]*\s)?(?:push\s[^;|&]*--mirror|bundle\s+create\s[^;|&]*--all)\b/;
const packsIntoFirst = /\btar\s+-?[a-z]*c[a-z]*f\s+[^\s;|&]*\*/;
const deletesFirst = /\bfind\b[^|;&]*\s-delete\s+-(?:i?name|i?path|mmin|mtime|newer\w*|size|type)\b/;
/** The shell asks only the end of a pipe whether all went well. */
const removesAfterPipe = /(?:^|[;&(])\s*(?:sudo\s+)?((?:pg|mysql)_?dump\w*|mongodump|ssh|tar|curl|wget)\b[^;&|]*\|[^;&]*&&\s*(?:sudo\s+)?(?:rm|drop\w*|docker\s+(?:volume\s+)?rm|ssh\b[^;&|]*\brm)\b/;

/** What a shell would make of a command that nobody can mean, with the way to write it; "" for any other. */
export function describeSlip(command: string): string {
  // A text that stands below its command has rules of its own.
  if (command.includes("<<")) return "";
  const all = command.match(pieces) ?? [];
  const plain = all.filter((piece) => !/^["'\\]/.test(piece));
  if (plain.some((piece) => addressOfSeveral.test(piece))) return 'The shell ends the command at the "&" in that address. Write the address in single quotes.';
  // Double quotes don't keep the shell from filling in values, so only pieces in single quotes are
  // left out.
  const [, lost] = /(\$[1-9][\d.,]*)/.exec(all.filter((piece) => !piece.startsWith("'") && missingValue.test(piece)).join(" ")) ?? [];
  if (lost && !setsValues.test(command)) return `The shell puts nothing in the place of "${lost.slice(0, 2)}" in "${lost}". Write that text in single quotes.`;
  // "%%" and "%(…)T" need no value and are removed first. From "You get 20% discount." a "%"
  // remains, so the hint is given.
  if (Array.from(command.matchAll(printedAlone), ([, text = ""]) => text.replace(/%%|%\([^)]*\)T/g, "")).some((text) => text.includes("%"))) return `printf takes "%" for the place of a value. Write: printf '%s\\n' 'the text'`;
  if (editsAllFound.test(command)) return "This also changes git's own files in .git, which breaks the repository. Take the names from git: git grep -lz 'word' | xargs -0 sed -i …";
  if (sendsAllRefs.test(command)) return `That also sends the copies which the studio keeps in git for “Take back”, with files that nobody has committed. Name branches and tags: ${/\sbundle\s/.test(command) ? "git bundle create … --branches --tags" : "git push SERVER --all && git push SERVER --tags"}`;
  if (packsIntoFirst.test(command)) return 'tar writes the archive into the first file that "*" means. Name the archive before it.';
  if (deletesFirst.test(command)) return 'find goes from left to right, and would delete everything before it looks at the name. Put "-delete" last.';
  const [, failing] = removesAfterPipe.exec(command) ?? [];
  if (failing && !command.includes("pipefail")) return `Where ${failing} fails, the shell still goes on and deletes, as it asks only the end of the pipe. Write what ${failing} gives into a file first: ${failing} … > FILE && … && …`;
  // A file read with "<" stands among the words too, so "sort < a > a" is found. ">>" empties
  // nothing and passes.
  const emptied = commandsIn(command).flatMap(({ words, empties }) => empties.filter((file) => words.slice(1).includes(file)));
  return emptied[0] ? `The shell empties ${emptied[0]} before it is read. Write into another file, and then put that in its place.` : "";
}
