import { isSensitiveConsultFile } from "#common/projects/sensitive-files.ts";

/** A program with plain words behind it: the host starts it without a shell. */
export interface FreeCommand {
  /** For git, with its command: "git diff". */
  program: string;
  switches: string[];
  /** In their order. */
  operands: string[];
  /** Those of them that name files or folders; for git, perhaps a commit. */
  paths: string[];
}

interface Listed {
  /** Letters of switches, which may stand together behind one dash. */
  letters?: string;
  /** Letters that a number follows. */
  numbers?: string;
  /** Letters that a text follows. */
  texts?: string;
  /** The text may stand in the same word: "-d," */
  areJoined?: boolean;
  /** Long switches that need no value. */
  names?: string;
  /** Long switches with "=" and a value. */
  values?: string;
  /** Long switches with one dash, and those that a text follows: "-type f". */
  tests?: string;
  testsOf?: string;
  /** "-20" */
  takesCount?: boolean;
  firstIsPattern?: boolean;
  /** Whether the first operand may be this one. */
  allows?: (text: string) => boolean;
  /** The next one would be written into. */
  mostOperands?: number;
  readsNoFiles?: boolean;
}

/** Ways of awk to run, write or read more than it is given. */
export const reachingInAwk = /system|getline|extension|ENVIRON|ARG[CIV]|PROCINFO|SYMTAB|FUNCTAB|@|(?<!\|)\|(?!\|)|print[^]*>/;

const diffNames = "stat|shortstat|numstat|name-only|name-status|summary|patch|no-patch|word-diff";

/**
 * Switches are missing for a reason. Some follow links out of the folder (`ls -L`, `grep -R`, `tree -l`), write files (`tree -R`,
 * `git diff --output`) or start programs (`diff -l`, a format of `git log`).
 */
const listedPrograms = new Map<string, Listed>(Object.entries({
  ls: { letters: "1aAdFhlrRsSt" },
  dir: {},
  cat: { letters: "benstv" },
  type: {},
  head: { letters: "qv", numbers: "cn", takesCount: true },
  tail: { letters: "qv", numbers: "cn", takesCount: true },
  wc: { letters: "clmw" },
  pwd: {},
  du: { letters: "achkms", numbers: "d" },
  diff: { letters: "abBiqsuwy", numbers: "U", names: "brief|unified|side-by-side" },
  grep: {
    letters: "cEFGhHiIlLnoqrsvwx", numbers: "ABCm", takesCount: true, firstIsPattern: true,
    names: "color|count|ignore-case|line-number|recursive", values: "exclude|exclude-dir|include",
  },
  // What stands in brackets would lose its place.
  find: { tests: "-(?:a|and|empty|ls|not|o|or|print|prune)", testsOf: "-(?:i?name|i?path|maxdepth|mindepth|mmin|mtime|newermt|printf|size|type)", allows: (text) => text !== "(" },
  sort: { letters: "bcdfghimnrRsuV", texts: "kt", areJoined: true },
  uniq: { letters: "cdiu", numbers: "fsw", mostOperands: 1 },
  cut: { letters: "s", texts: "bcdf", areJoined: true, names: "complement", values: "output-delimiter" },
  tr: { letters: "cds", readsNoFiles: true },
  awk: { texts: "F", areJoined: true, firstIsPattern: true, allows: (text) => !reachingInAwk.test(text) },
  sed: { letters: "nE", firstIsPattern: true, allows: (text) => /^(?:\d+|\$)(?:,(?:\d+|\$))?p$/.test(text) },
  tree: { letters: "adDfFhps", numbers: "L", texts: "IP", names: "dirsfirst|noreport|prune" },
  "git status": { letters: "bs", names: "branch|long|porcelain|short|untracked-files" },
  "git ls-files": { letters: "cdimo", names: "cached|deleted|exclude-standard|ignored|modified|others" },
  "git diff": { letters: "bpuw", numbers: "U", names: `${diffNames}|cached|staged` },
  "git show": { letters: "pu", numbers: "U", names: `${diffNames}|oneline` },
  "git log": {
    letters: "pu", numbers: "nU", takesCount: true, names: `${diffNames}|all|decorate|graph|merges|no-decorate|no-merges|oneline|reverse`,
    values: "after|author|before|max-count|since|until",
  },
}));

/** "wc -l < customers.csv": it could as well name it. */
const readFile = / *<(?= *[^\s<>&('"]+ *$)/;
const longestCommand = 1000;
const mostCommands = 10;
/** In double quotes, some signs keep a meaning for one shell or another. */
const word = / *(?:(--[a-z-]+=|-[a-zA-Z])?(?:'([^']*)'|"([^"\\$`!%]*)")|([\p{L}\p{N}_@.,:=/\\^~+*-]+))(?= |$)/guy;
const unseen = /[\p{C}\p{Default_Ignorable_Code_Point}]|(?! )\p{Z}/u;
const plainPath = /^(?![\\/ -]|[a-z]:)[\p{L}\p{N}_@()[\] ./\\-]+$/iu;

/**
 * Whether a command only shows something of the task's project. Asked about the command and its folder exactly as the step names
 * them: the host reads the command by the same rules.
 */
export function isFreeCommand(command: string, cwd = ""): boolean {
  return readFreeCommands(command) !== null && (cwd.trim() === "" || isPlainPath(cwd));
}

export interface FreePart extends FreeCommand {
  /** What it prints goes into the next one. */
  isPiped: boolean;
  /** The next one runs even if this one has failed. */
  goesOn: boolean;
}

/** "git status && git diff", "sort a.csv | uniq -c": as free as each of them. */
export function readFreeCommands(line: string): FreePart[] | null {
  if (line.length > longestCommand) return null;
  const parts = line.split(/((?:'[^']*'|"[^"]*"|[^'"&|;])+)/);
  // Before, between and behind the commands.
  const signs = parts.filter((_, place) => place % 2 === 0);
  const commands = parts.filter((_, place) => place % 2 === 1).map(readFreeCommand);
  if (commands.length === 0 || commands.length > mostCommands || signs[0] !== "" || signs.at(-1) !== "" || !signs.slice(1, -1).every((sign) => /^(?:&&|[;|])$/.test(sign))) return null;
  const found = commands.flatMap((command, place) => (command ? { ...command, isPiped: signs[place + 1] === "|", goesOn: signs[place + 1] === ";" } : []));
  return found.length === commands.length ? found : null;
}

/** Null for a command that isn't free. */
export function readFreeCommand(command: string): FreeCommand | null {
  const words = plainWordsOf(command.trim().replace(readFile, " "));
  const isGit = words[0] === "git";
  const program = words.splice(0, isGit ? 2 : 1).join(" ");
  const listed = listedPrograms.get(program);
  if (!listed || (listed.readsNoFiles && readFile.test(command))) return null;

  const switches: string[] = [];
  const operands: string[] = [];
  while (words[0] !== undefined) {
    const isSwitch = words[0].startsWith("-") && !(isGit && words[0] === "--");
    const length = isSwitch ? lengthOfSwitch(words, listed) : 1;
    // What looks like a switch behind "--" is a name.
    if (length === 0 || (isSwitch && operands.includes("--"))) return null;
    (isSwitch ? switches : operands).push(...words.splice(0, length));
  }
  if ((listed.allows && !listed.allows(operands[0] ?? "")) || operands.length > (listed.mostOperands ?? operands.length)) return null;
  const paths = listed.readsNoFiles ? [] : operands.slice(listed.firstIsPattern ? 1 : 0).filter((operand) => operand !== "--");
  return paths.every((path) => isPlainPath(path) || (isGit && isRevision(path))) ? { program, switches, operands, paths } : null;
}

/** A file or folder that isn't shown without a look: a hidden one, or one with keys. */
export function isHiddenPath(path: string): boolean {
  return path.split(/[\\/]/).some((name) => name.startsWith(".") && name !== ".") || isSensitiveConsultFile(path);
}

/** None where a sign could mean more than itself, or isn't what it looks like. */
export function plainWordsOf(command: string): string[] {
  if (command.length > longestCommand || unseen.test(command) || command !== command.normalize("NFKC")) return [];
  const found = [...command.matchAll(word)];
  if (found.map(([text]) => text).join("") !== command) return [];
  return found.map(([, name = "", single, double, plain]) => plain ?? name + (single ?? double));
}

/** How many words a switch takes with what belongs to it; 0 for one that isn't listed. */
function lengthOfSwitch([first = "", next = ""]: readonly string[], { letters = "", numbers = "", texts = "", areJoined, tests, testsOf, names, values, takesCount }: Listed): number {
  const isAny = (pattern: string) => new RegExp(`^(?:${pattern})$`).test(first);
  if (isAny(`-[${letters}]+|-[${letters}]*[${numbers}]\\+?\\d+`) || (takesCount && isAny("-\\d+"))) return 1;
  if (isAny(`--(?:${names ?? "(?!)"})(?:=.*)?|--(?:${values ?? "(?!)"})=.*`)) return 1;
  if (isAny(tests ?? "(?!)") || (areJoined && isAny(`-[${letters}]*[${texts}].+`))) return 1;
  if (isAny(testsOf ?? "(?!)")) return /^(?:[^-]|-\d)/.test(next) ? 2 : 0;
  const takesNext = (isAny(`-[${letters}]*[${numbers}]`) && /^\+?\d+$/.test(next)) || (isAny(`-[${letters}]*[${texts}]`) && /^[^-]/.test(next));
  return takesNext ? 2 : 0;
}

function isPlainPath(path: string): boolean {
  return plainPath.test(path) && !isHiddenPath(path);
}

/** A commit, or where two of them part: "HEAD~2", "main..prices". */
function isRevision(text: string): boolean {
  const ends = text.split(/\.{2,3}/);
  return ends.length <= 2 && !text.includes("/.") && ends.every((end) => isPlainPath(end.replace(/[~^\d]+$/, "") || end));
}
