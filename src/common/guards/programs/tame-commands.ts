import type { PlainWords } from "./known/program-facts.ts";
import { tameWordsOf } from "./known-programs.ts";
import { isPlainElsewhere, isPlainPath } from "./plain-paths.ts";
import { longestCommand, plainWordsOf } from "./plain-words.ts";

/** A program with plain words behind it, each of which is known: the host can start it without a shell. */
export interface TameCommand {
  /** For git, with its command: "git diff". */
  program: string;
  switches: string[];
  /** In their order. */
  operands: string[];
  /** Those of them that name files or folders; for git, perhaps a commit. */
  paths: string[];
  /** It adds something, and doesn't only show what is there: files by itself, or what git keeps. */
  adds: "" | "files" | "by git";
  /** It shows what files hold. */
  showsText: boolean;
  /** It may show parts of lines, or show them in another form. */
  changesLines: boolean;
  /** It tells names of files that lie outside the project. */
  looksElsewhere: boolean;
  /** "2>/dev/null" */
  hidesErrors: boolean;
}

export interface TamePart extends TameCommand {
  /** What stands behind it; "" for the last one. */
  sign: string;
  /** As it was written. */
  line: string;
}

/** "wc -l < customers.csv": it could as well name it. */
const readFile = / *<(?= *[^\s<>&('"]+ *$)/;
const aboutErrors = / +2>(?: *\/dev\/null|&1) *$/;
/** "echo *.csv": outside of quotes, a shell puts something else there. */
const filledIn = /^(?:'[^']*'|"[^"]*"|[^'"])*?[*~\\]/;
const mostCommands = 10;

/** "git status && git diff", "sort a.csv | uniq -c". Null where one of them isn't known, or a sign could mean more. */
export function readTameLine(line: string): TamePart[] | null {
  if (line.length > longestCommand) return null;
  const parts = line.split(/((?:'[^']*'|"[^"]*"|2>&1|[^'"&|;])+)/);
  // Before, between and behind the commands.
  const signs = parts.filter((_, place) => place % 2 === 0);
  const commands = parts.filter((_, place) => place % 2 === 1);
  if (commands.length === 0 || commands.length > mostCommands || signs[0] !== "" || signs.at(-1) !== "" || !signs.slice(1, -1).every((sign) => /^(?:&&|\|\||[;|])$/.test(sign))) return null;
  const found = commands.flatMap((text, place) => {
    const [command, sign = ""] = [readTameCommand(text), signs[place + 1]];
    // The next one would read the errors as well.
    return command && !(sign === "|" && text.includes("2>&1")) ? { ...command, sign, line: text.trim() } : [];
  });
  return found.length === commands.length ? found : null;
}

export function readTameCommand(written: string): TameCommand | null {
  const command = written.trim().replace(aboutErrors, "");
  const words = plainWordsOf(command.replace(readFile, " "));
  const { plain, orders } = tameWordsOf(words[0] ?? "");
  const known = orders ? (Object.hasOwn(orders, words[1] ?? "") ? orders[words[1] ?? ""] : undefined) : plain;
  const program = words.splice(0, orders ? 2 : 1).join(" ");
  if (!known || (known.readsNoFiles && readFile.test(command)) || (known.repeats && filledIn.test(command))) return null;

  const [switches, operands]: [string[], string[]] = [[], []];
  while (words[0] !== undefined) {
    const isSwitch = words[0].startsWith("-") && !(orders && words[0] === "--") && !known.repeats;
    const length = isSwitch ? lengthOfSwitch(words, known) : 1;
    // What looks like a switch behind "--" is a name.
    if (length === 0 || (isSwitch && operands.includes("--"))) return null;
    (isSwitch ? switches : operands).push(...words.splice(0, length));
  }
  if ((known.allows && !known.allows(operands[0] ?? "")) || operands.length > (known.mostOperands ?? operands.length)) return null;
  if (typeof known.adds === "string" && !switches.includes(known.adds)) return null;
  const paths = known.readsNoFiles ? [] : operands.slice(known.firstIsPattern ? 1 : 0).filter((operand) => operand !== "--");
  const outside = paths.filter((path) => !(isPlainPath(path) || (orders && !known.adds && isRevision(path))));
  if (!outside.every((path) => known.tellsNames && isPlainElsewhere(path))) return null;
  const showsText = !(known.adds || known.readsNoFiles || known.tellsNames || known.mostOperands === 0);
  const { keepsLines = false } = known;
  const changesLines = !orders && (keepsLines instanceof RegExp ? switches.some((one) => keepsLines.test(one)) : !keepsLines);
  return { program, switches, operands, paths, changesLines, adds: !known.adds ? "" : orders ? "by git" : "files", showsText, looksElsewhere: outside.length > 0, hidesErrors: /2> *\/dev\/null *$/.test(written) };
}

/** How many words a switch takes with what belongs to it; 0 for one that isn't known. */
function lengthOfSwitch([first = "", next = ""]: readonly string[], { letters = "", numbers = "", texts = "", areJoined, tests, testsOf, names, values, takesCount }: PlainWords): number {
  const isAny = (pattern: string) => new RegExp(`^(?:${pattern})$`).test(first);
  if (isAny(`-[${letters}]+|-[${letters}]*[${numbers}]\\+?\\d+`) || (takesCount && isAny("-\\d+"))) return 1;
  if (isAny(`--(?:${names ?? "(?!)"})(?:=.*)?|--(?:${values ?? "(?!)"})=.*`)) return 1;
  if (isAny(tests ?? "(?!)") || (areJoined && isAny(`-[${letters}]*[${texts}].+`))) return 1;
  if (isAny(testsOf ?? "(?!)")) return /^(?:[^-]|-\d)/.test(next) ? 2 : 0;
  const takesNext = (isAny(`-[${letters}]*[${numbers}]`) && /^\+?\d+$/.test(next)) || (isAny(`-[${letters}]*[${texts}]`) && /^[^-]/.test(next));
  return takesNext ? 2 : 0;
}

/** A commit, or where two of them part: "HEAD~2", "main..prices". */
function isRevision(text: string): boolean {
  const ends = text.split(/\.{2,3}/);
  return ends.length <= 2 && !text.includes("/.") && ends.every((end) => isPlainPath(end.replace(/[~^\d]+$/, "") || end));
}
