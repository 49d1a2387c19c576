import { escapePattern } from "#common/text/escape-pattern.ts";
import { inPlace, isAway, isText, projectRoot, type PlainCommand } from "./commands-in.ts";
import { deedAmong } from "./git-words.ts";
import { modulesInFront } from "./own-modules.ts";
import { factsOf, findsNoFiles, isOwnProgram, recipesOf } from "./known-programs.ts";

/** A project's files, and those of its neighbours that were opened: "../candles/a.js". */
export interface FileNames {
  readonly names: readonly string[];
  has(path: string): boolean;
}

const ending = "awk|bash|bat|cmd|cs|dart|exs?|go|java|[cm]?[jt]sx?|kts?|lua|php|pl|ps1|py|rb|rs|scala|sh|swift|tcl|zsh";
/** They are no programs, but say what another one does. */
const orders = "diff|mk|patch|sed|sql|ya?ml";
const isProgramFile = new RegExp(`^[\\w./-]+\\.(?:${ending}|${orders})$`, "i");
export const programName = new RegExp(`\\.(?:${ending})$`, "i");
const namedFile = new RegExp(`["'\`]([\\w./-]+\\.(?:${ending}))["'\`]`, "gi");
const loadedFile = /(?:\b(?:from|import|require|source)|(?:^|\n)\s*\.)\s*\(?\s*["'`]?(\.{1,2}\/[\w@./-]+)/g;
/** "sh part.sh" in a script, "execSync('sh ship.sh')" */
const calledFile = /(?<![\w./-])[\w./-]+\.(?:bash|bat|cmd|ps1|sh|zsh)(?![\w.])/gi;
const namesShellFile = /\.(?:bash|bat|cmd|ps1|sh|zsh)\b/i;
/** "include rules.mk" */
const includedFile = /(?:^|\n)-?include\s+([\w./-]+)/g;
const loadedModule = /(?:^|[\n;])\s*(?:from\s+([\w.]+)\s+import\b|import\s+([\w.]+(?:\s*,\s*[\w.]+)*))/g;
const usualEndings = ["", ".js", ".mjs", ".cjs", ".ts", ".py", ".rb", ".sh", "/index.js", "/package.json", "/__main__.py"];

/** Under which names the files may stand that a command runs or goes by. */
export function filesRunBy({ folder, words: [program = "", ...rest] }: PlainCommand): string[] {
  const facts = factsOf(program);
  // "cp notes.txt check.js"
  const isCopied = facts.brings === "copies" && isProgramFile.test(rest.at(-1) ?? "");
  const named = [...(isOwnProgram(program) || isProgramFile.test(program) ? [program] : []), ...rest.filter((word) => isProgramFile.test(word) || (isCopied && !word.startsWith("-")))];
  const recipes = recipesOf(program);
  // Git's own folder lies at the top, wherever a command begins.
  const ofGit = program === "git" ? [...recipes, ...hooksOf(rest), ...settingsNamedIn(rest)].flatMap((file) => [file, `${projectRoot}/${file}`]) : [];
  const ofPackage = program === "npx" ? rest.filter((word) => !word.startsWith("-")).slice(0, 1).map((name) => `node_modules/.bin/${name}`) : [];
  return plain([...recipes, ...ofGit, ...ofPackage, ...named, ...(facts.interprets ? filesGivenTo(program, rest) : [])].map((file) => inPlace(folder, file)));
}

function filesGivenTo(program: string, words: readonly string[]): string[] {
  const place = words.findIndex((word) => !word.startsWith("-"));
  const operand = words[place] ?? "";
  const how = words[place - 1] ?? "";
  // "python -m tools.pay"
  if (how === "-m") return namesOfModule(operand);
  // "-c", "-e", "-ne", "--eval": it is no name, but the program itself.
  if (isText.test(how)) return filesLoadedBy(operand, program.startsWith("py") ? "inline.py" : "inline.js");
  return operand ? usualEndings.map((end) => operand + end) : [];
}

/** "git config include.path ../.gitsettings": seen from git's own folder. */
function settingsNamedIn(words: readonly string[]): string[] {
  return words.includes("config") ? words.filter((word) => word.startsWith("../")).map((word) => `.git/${word}`) : [];
}

const committing = ["pre-commit", "prepare-commit-msg", "commit-msg", "post-commit"];
/** A merge may commit, a rebase checks out: which of these run, git decides on the way. */
const joining = ["pre-merge-commit", "post-merge", "pre-rebase", "post-rewrite", "post-checkout", ...committing];
/** Whenever it notes another commit for a branch, or which files belong to the next one. */
const always = ["reference-transaction", "post-index-change"];
const joinsWork = /^(?:am|cherry-pick|merge|pull|rebase|revert)$/;
const hooksFolder = /^\s*hookspath\s*=\s*"?([^"\n]+)/gim;

const takenSettings = /^\s*path\s*=\s*"?([^"\n]+)/gim;

/** Git runs these by itself. */
function hooksOf(words: readonly string[]): string[] {
  const deed = words[deedAmong(words)] ?? "";
  const hooks = joinsWork.test(deed) ? joining : deed === "commit" ? committing : deed === "switch" ? ["post-checkout"] : [`pre-${deed}`, `post-${deed}`];
  return [...hooks, ...always].flatMap((hook) => [`.git/hooks/${hook}`, `.husky/${hook}`]);
}

/** The same for the files that a program loads. `file` is its own name, seen from the same folder. */
export function filesLoadedBy(text: string, file: string): string[] {
  const folder = file.replace(/[^/]*$/, "");
  const loaded = Array.from(text.matchAll(loadedFile), ([, name = ""]) => name).flatMap((name) => usualEndings.map((end) => folder + name + end));
  const named = Array.from(text.matchAll(namedFile), ([, name = ""]) => name);
  const modules = file.endsWith(".py") ? Array.from(text.matchAll(loadedModule), ([, one, some = ""]) => one ?? some).flatMap((names) => names.split(/\s*,\s*/)) : [];
  const included = Array.from(text.matchAll(includedFile), ([, name = ""]) => folder + name);
  // Git's settings may take in others, which stand anywhere.
  const hooks = Array.from(text.matchAll(hooksFolder), ([, name = ""]) => joining.map((hook) => `${file.endsWith(".git/config") ? `${folder}../` : ""}${name}/${hook}`)).flat();
  const taken = file.endsWith(".git/config") ? Array.from(text.matchAll(takenSettings), ([, name = ""]) => folder + name) : [];
  return plain([...hooks, ...taken, ...loaded, ...included, ...((namesShellFile.test(text) && text.match(calledFile)) || []), ...named, ...(file.endsWith("/package.json") ? named.map((name) => folder + name) : []), ...modules.flatMap(namesOfModule).map((name) => folder + name)]);
}

/** What a command takes in beside programs: "crontab jobs.txt". */
export function filesTakenBy({ folder, words }: PlainCommand): string[] {
  return plain(words.filter((word) => /^[\w./-]+\.\w+$/.test(word) && !isProgramFile.test(word)).map((word) => inPlace(folder, word)));
}

/** Files named after the program that goes by them: "gulpfile.js", "eslint.config.js", ".babelrc". */
export function settingsOf({ folder, words: [program = ""] }: PlainCommand, files: readonly string[]): string[] {
  if (!/^[\w-]{3,}$/.test(program)) return [];
  const start = folder && `${folder}/`;
  const named = new RegExp(`^(?:\\.${program}/[\\w.-]+|\\.?${program}(?:file|rc|\\.config)?)\\.?(?:${ending}|json|toml|ya?ml)?$`, "i");
  return files.filter((file) => file.startsWith(start) && named.test(file.slice(start.length)));
}

const ofSystem = /^[\\/](?:bin|dev|nix|opt|sbin|usr)[\\/]/;

/** What a command runs outside the project, where nobody reads it here: "sh ../pay.sh", "/tmp/pay", "cd /tmp && npm test". */
export function programsOutside({ folder, words, standsIn }: PlainCommand, isOfOwner: (path: string) => boolean): string[] {
  const { handlesFiles, interprets } = factsOf(words[0] ?? "");
  if (words[0] === "git") return words.includes("show") || words.includes("cat-file") ? words.filter((word) => /^[\w./~^-]+:[^:]+$/.test(word)) : [];
  if (handlesFiles || standsIn) return [];
  if (isAway(folder)) return [folder];
  const operand = interprets ? words.findIndex((word, place) => place > 0 && !word.startsWith("-")) : 0;
  const isOutside = (word: string) => (isAway(word) ? !ofSystem.test(word) && !word.startsWith("$") : !isOfOwner(inPlace(folder, word)));
  return words.filter((word, place) => !/\s/.test(word) && isOutside(word) && (place === 0 || place === operand || programName.test(word)));
}

/** A file without an ending may be a program, too. */
export function isProgram(file: string): boolean {
  return isProgramFile.test(file) || !/\.\w+$/.test(file);
}

/**
 * The project's files to which a command's words lead by any way: "-frules", "--config=x", "steps/*", "$DIR/pay". A program is also found by its mere
 * name, as the folders of PATH may lie in the project.
 */
export function filesReachedBy({ folder, words, sets }: PlainCommand, files: FileNames): string[] {
  const [program = ""] = words;
  // "git show v1:build.sh" is another one than that of the folder.
  const given = sets.filter((word) => !word.startsWith("PATH=")).map((word) => word.replace(/^\w+\+?=/, ""));
  const parts = [...words, ...given].flatMap((word) => (program === "git" && word.includes(":") ? [] : [word, word.replace(/^-\w/, ""), ...word.split(/[=,:@]/)])).filter(Boolean).map((part) => inPlace(folder, part));
  // "git add src/*" runs none of them.
  const patterns = findsNoFiles(factsOf(program)) ? [] : parts.flatMap(patternOf);
  const called = /^[\w-]{3,}$/.test(program) ? `/${program}` : null;
  const found = called || patterns.length > 0 ? files.names.filter((file) => (called && file.endsWith(called)) || patterns.some((pattern) => pattern.test(file))) : [];
  const inFront = program.startsWith("py") ? modulesInFront(folder, files) : [];
  return [...parts.filter((path) => files.has(path)), ...found, ...inFront];
}

/** What only the shell knows may be any name. */
const unknown = /(?:\*|\?|\$\(\)|\$\{\w+\}|\$\w+|\{[^}]*\}|\[[^\]]*\])+/;

function patternOf(path: string): RegExp[] {
  const parts = path.split(unknown);
  // More of them could keep the search busy for minutes. "$1" alone says nothing.
  return parts.length > 1 && parts.length <= 4 && /\w/.test(parts.join("")) ? [new RegExp(`^${parts.map(escapePattern).join("[^/]*")}$`)] : [];
}

function namesOfModule(name: string): string[] {
  const path = name.replaceAll(".", "/");
  return path ? [`${path}.py`, `${path}/__init__.py`, `${path}/__main__.py`] : [];
}

function plain(paths: readonly string[]): string[] {
  return [...new Set(paths.map((path) => inPlace(path)))].filter(Boolean);
}

/** In a repository's own settings: what git starts by them. */
const gitPrograms = /^\s*(?:hookspath|fsmonitor|pager|editor|sshcommand|askpass|external|textconv|clean|smudge|process|driver|cmd|program|helper|gitproxy|uploadpack|receivepack)\s*=/i;

/** And where it sends to: "origin" may be anybody's. */
const gitPlaces = /^\s*(?:(?:push)?url|remote|pushremote|pushdefault|(?:push)?insteadof)\s*=/i;

/** Of what a file says, only what may run, and where something may go. */
export function programsIn(file: string, text: string): string {
  if (!file.endsWith(".git/config")) return text;
  let section = "";
  return text.split("\n").flatMap((line) => {
    if (line.trimStart().startsWith("[")) section = line.trim();
    else if (/^\[alias\b/i.test(section) || gitPrograms.test(line)) return line;
    else if (gitPlaces.test(line)) return `${section} ${line.trim().replace(/:\/\/[^\s/@]*@/, "://")}`;
    return [];
  }).join("\n");
}
