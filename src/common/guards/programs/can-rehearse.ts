import { commandsIn, inPlace, isAway, type PlainCommand } from "./commands-in.ts";
import { reachingInAwk } from "./known/file-programs.ts";
import { tameWordsOf } from "./known-programs.ts";
import { outputBefore, unknownPart } from "./shell-line.ts";

const onlyLists = /^(?:find|grep|ls)$/;
const handsOnWhole = /^(?:grep|head|sort|tail|uniq)$/;
const place = String.raw`(?:\d+|\$|\/(?:[^/\\]|\\.)*\/)`;
/** It can also write any file, and start a program. */
const plainSed = new RegExp(String.raw`^(?:${place}(?:,${place})?!?)?\s*(?:[dpq]|s([/|#,:@])(?:(?!\1)[^\\]|\\.)*\1(?:(?!\1)[^\\]|\\.)*\1[giIp\d]*|[aic]\\?[^\n]*)$`);

/**
 * Whether a line can be tried out in a copy of the project: whatever the files hold, it only handles those of that folder. What comes out of a file
 * or another program may be any path, so it names nothing that is written; names in the folder itself are relative.
 */
export function canRehearse(line: string, start = ""): boolean {
  // "${file%.png}.jpg" begins as the name does.
  const all = commandsIn(line.replace(/\$\{(\w+)%[^}]*\}/g, "${$1}"), start);
  const commands = all.filter(({ standsIn }, place) => !standsIn || (standsIn === "order" && all.slice(0, place).findLast((one) => !one.standsIn)?.words[0] === "find"));
  const loops = commands.filter(({ words }) => words[0] === "for" && words.slice(3).every((word) => isWithin(word)));
  const names = new Set(loops.map(({ words }) => words[1] ?? ""));
  return commands.length > 0 && commands.every((command, place) => {
    const { words: [program = "", ...rest], folder, into, reads, getsWords } = command;
    const isPlain = (word: string) => isWithin(withoutNames(word, names), folder);
    if ((program !== "" && !tameWordsOf(program).rehearsed) || isAway(folder) || folder.startsWith("..") || !into.every(isPlain)) return false;
    if (reads && reads !== outputBefore && !isPlain(reads)) return false;
    if (getsWords && !getsNames(commands.slice(0, place), reads)) return false;
    // What is only printed may say anything.
    if (/^(?:echo|printf)$/.test(program)) return !rest.some((word) => word.includes(unknownPart));
    // The text behind "cat <<END" stands there as its word.
    if (program === "cat" && rest[0] === "-c") return true;
    return operandsOf(program, rest)?.every(isPlain) === true;
  });
}

const signs = /'[^']*'|"(?:[^"\\]|\\.)*"|\\.|(&&|;|\n)|[^]/g;
/** These reach over several commands. */
const holdsTogether = /<<|[({]|\b(?:for|if|while|until|case)\b/;

/** As much of a line's beginning as can be tried out: of "grep -v 2025 a > b && mv b a && git commit -a", all up to git. */
export function rehearsable(line: string, start = ""): string {
  if (canRehearse(line, start)) return line;
  const ends = holdsTogether.test(line) ? [] : Array.from(line.matchAll(signs)).flatMap(({ 1: sign, index }) => (sign ? [index] : []));
  const end = ends.findLast((place) => canRehearse(line.slice(0, place), start));
  return end === undefined ? "" : line.slice(0, end).trim();
}

/** Without what names no file; null for an order that reaches further. */
function operandsOf(program: string, words: readonly string[]): readonly string[] | null {
  if (program === "sqlite3") return words.filter((word) => !word.startsWith("-")).slice(0, 1);
  const { rehearsed } = tameWordsOf(program);
  if (rehearsed !== true && words.some((word) => rehearsed?.test(word))) return null;
  if (!/^(?:awk|grep|jq|sed|tr)$/.test(program)) return words;
  const isNamed = (word: string, at: number) => /^-\w*e$/.test(words[at - 1] ?? "") && program !== "awk" && !word.startsWith("-");
  const scripts = words.filter(isNamed);
  const operands = words.filter((word, at) => !word.startsWith("-") && !isNamed(word, at) && !(program === "awk" && /^-[Fv]$/.test(words[at - 1] ?? "")));
  const script = scripts.length > 0 ? scripts : operands.splice(0, 1);
  if (program === "tr") return [];
  if (program === "sed" && !script.every((text) => text.split(/;\s*/).every((part) => plainSed.test(part)) || plainSed.test(text))) return null;
  return program === "awk" && script.some((text) => reachingInAwk.test(text)) ? null : operands;
}

function isWithin(word: string, folder = ""): boolean {
  if (word === "/dev/null") return true;
  if (/[$`]/.test(word) || word.includes(unknownPart)) return false;
  // "-o/tmp/x", "--target-directory=.."
  return word.startsWith("-") ? !/[/\\]|\.\./.test(word) : !isAway(word) && !inPlace(folder, word).startsWith("..");
}

function withoutNames(word: string, names: ReadonlySet<string>): string {
  return word.replace(/\$(?:\{(\w+)\}|(\w+))/g, (whole, one?: string, other?: string) => (names.has(one ?? other ?? "") ? "name" : whole));
}

/** "find . -size 0 | head | xargs rm" */
function getsNames(before: readonly PlainCommand[], reads: string | undefined): boolean {
  const last = before.at(-1);
  if (reads !== outputBefore || !last) return false;
  if (last.reads === outputBefore) return handsOnWhole.test(last.words[0] ?? "") && getsNames(before.slice(0, -1), last.reads);
  return onlyLists.test(last.words[0] ?? "") && !last.standsIn;
}
