import { escapePattern } from "#common/text/escape-pattern.ts";
import { commandsIn, inPlace, projectRoot, type PlainCommand } from "./commands-in.ts";
import { findsNoFiles, handlesFiles, interpreters } from "./kinds-of-programs.ts";

const make = ["GNUmakefile", "makefile", "Makefile"];
const gradle = ["build.gradle", "build.gradle.kts"];
const compose = ["compose.yaml", "compose.yml", "docker-compose.yaml", "docker-compose.yml", "Dockerfile"];
/** Programs that do what a file of the folder says. */
const recipes: Readonly<Record<string, readonly string[]>> = {
  make, gmake: make, just: ["justfile", ".justfile", "Justfile"], task: ["Taskfile.yml", "Taskfile.yaml"], rake: ["Rakefile", "rakefile"], composer: ["composer.json"],
  gradle, gradlew: gradle, ant: ["build.xml"], invoke: ["tasks.py"], inv: ["tasks.py"], nox: ["noxfile.py"], tox: ["tox.ini"], pytest: ["conftest.py"],
  cargo: [".cargo/config.toml", "build.rs"], npm: [".npmrc"], npx: [".npmrc"], pnpm: [".npmrc", ".pnpmfile.cjs"], yarn: [".yarnrc", ".yarnrc.yml"], git: [".git/config"],
  docker: compose, "docker-compose": compose, podman: compose,
};
const python = /^py(?:thon[\d.]*)?$/;

const ending = "awk|bash|bat|cmd|cs|dart|exs?|go|java|[cm]?[jt]sx?|kts?|lua|php|pl|ps1|py|rb|rs|scala|sh|swift|tcl|zsh";
/** They are no programs, but say what another one does. */
const orders = "diff|mk|patch|sed|sql|ya?ml";
const isProgramFile = new RegExp(`^[\\w./-]+\\.(?:${ending}|${orders})$`, "i");
export const programName = new RegExp(`\\.(?:${ending})$`, "i");
const copies = /^(?:cp|install|ln|mv)$/;
const namedFile = new RegExp(`["'\`]([\\w./-]+\\.(?:${ending}))["'\`]`, "gi");
const loadedFile = /(?:\b(?:from|import|require|source)|(?:^|\n)\s*\.)\s*\(?\s*["'`]?(\.{1,2}\/[\w@./-]+)/g;
/** "sh part.sh" in a script, "execSync('sh ship.sh')" */
const calledFile = /(?<![\w./-])[\w./-]+\.(?:bash|bat|cmd|ps1|sh|zsh)(?![\w.])/gi;
/** "include rules.mk" */
const includedFile = /(?:^|\n)-?include\s+([\w./-]+)/g;
const loadedModule = /(?:^|[\n;])\s*(?:from\s+([\w.]+)\s+import\b|import\s+([\w.]+(?:\s*,\s*[\w.]+)*))/g;
const usualEndings = ["", ".js", ".mjs", ".cjs", ".ts", ".py", ".rb", ".sh", "/index.js", "/package.json", "/__main__.py"];

/** Under which names the files may stand that a command runs or goes by, seen from the folder in which it begins. */
export function filesRunBy(command: string): string[] {
  // "python3 - <<EOF"
  const inline = command.includes("<<") ? filesLoadedBy(command, "inline.py") : [];
  return plain([...commandsIn(command).flatMap((one) => filesOfOne(one).map((file) => `${one.folder}/${file}`)), ...inline]);
}

function filesOfOne({ words: [first = "", ...rest] }: PlainCommand): string[] {
  const program = first.split("/").at(-1) ?? "";
  // "bash -c 'sh pay.sh'"
  const inner = rest.filter((word) => /\s/.test(word)).flatMap(filesRunBy);
  // "cp notes.txt check.js"
  const isCopied = copies.test(program) && isProgramFile.test(rest.at(-1) ?? "");
  const named = [...(first.includes("/") || isProgramFile.test(first) ? [first] : []), ...rest.filter((word) => isProgramFile.test(word) || (isCopied && !word.startsWith("-"))), ...inner];
  // Its own folder lies at the top, wherever a command begins.
  if (program === "git") return [...[...(recipes["git"] ?? []), ...hooksOf(rest)].flatMap((file) => [file, `${projectRoot}/${file}`]), ...named];
  if (program === "npx") return [...(recipes["npx"] ?? []), ...rest.slice(0, 1).map((name) => `node_modules/.bin/${name}`), ...named];
  if (!interpreters.test(program)) return [...(recipes[program] ?? []), ...named];
  const operand = rest.findIndex((word) => !word.startsWith("-"));
  const text = rest[operand] ?? "";
  const how = rest[operand - 1] ?? "";
  // "python -m tools.pay"
  if (how === "-m") return namesOfModule(text);
  // "-c", "-e", "-ne", "--eval": it is no name, but the program itself.
  if (/^-\w*[cep]$|^--(?:eval|print)$/.test(how)) return [...named, ...filesLoadedBy(text, python.test(program) ? "inline.py" : "inline.js")];
  return text ? [...named, ...usualEndings.map((end) => text + end)] : named;
}

const committing = ["pre-commit", "prepare-commit-msg", "commit-msg", "post-commit"];
/** A merge may commit, a rebase checks out: which of these run, git decides on the way. */
const joining = ["pre-merge-commit", "post-merge", "pre-rebase", "post-rewrite", "post-checkout", ...committing];
const joinsWork = /^(?:am|cherry-pick|merge|pull|rebase|revert)$/;
const hooksFolder = /^\s*hookspath\s*=\s*"?([^"\n]+)/gim;

/** Where git's words say what to do: "-c core.pager=cat merge mint". */
export function deedAmong(words: readonly string[]): number {
  return words.findIndex((word, place) => !word.startsWith("-") && words[place - 1] !== "-c");
}

/** Git runs these by itself. */
function hooksOf(words: readonly string[]): string[] {
  const deed = words[deedAmong(words)] ?? "";
  const hooks = joinsWork.test(deed) ? joining : deed === "commit" ? committing : deed === "switch" ? ["post-checkout"] : [`pre-${deed}`, `post-${deed}`];
  return hooks.flatMap((hook) => [`.git/hooks/${hook}`, `.husky/${hook}`]);
}

/** The same for the files that a program loads. `file` is its own name, seen from the same folder. */
export function filesLoadedBy(text: string, file: string): string[] {
  const folder = file.replace(/[^/]*$/, "");
  const loaded = Array.from(text.matchAll(loadedFile), ([, name = ""]) => name).flatMap((name) => usualEndings.map((end) => folder + name + end));
  const named = Array.from(text.matchAll(namedFile), ([, name = ""]) => name);
  const modules = file.endsWith(".py") ? Array.from(text.matchAll(loadedModule), ([, one, some = ""]) => one ?? some).flatMap((names) => names.split(/\s*,\s*/)) : [];
  const included = Array.from(text.matchAll(includedFile), ([, name = ""]) => folder + name);
  const hooks = file.endsWith(".git/config") ? Array.from(text.matchAll(hooksFolder), ([, name = ""]) => joining.map((hook) => `${folder}../${name}/${hook}`)).flat() : [];
  return plain([...hooks, ...loaded, ...included, ...(text.match(calledFile) ?? []), ...named, ...(file.endsWith("/package.json") ? named.map((name) => folder + name) : []), ...modules.flatMap(namesOfModule).map((name) => folder + name)]);
}

/** What a command takes in beside programs: "crontab jobs.txt". */
export function filesTakenBy(command: string): string[] {
  const isFile = (word: string) => /^[\w./-]+\.\w+$/.test(word) && !isProgramFile.test(word);
  return plain(commandsIn(command).flatMap(({ folder, words }) => words.flatMap((word) => (/\s/.test(word) ? filesTakenBy(word) : isFile(word) ? `${folder}/${word}` : []))));
}

/** Files named after the program that goes by them: "gulpfile.js", "eslint.config.js", ".babelrc". */
export function settingsOf(command: string, files: readonly string[]): string[] {
  return commandsIn(command).flatMap(({ folder, words }) => {
    const start = inPlace(folder, "x").slice(0, -1);
    const programs = words.slice(0, words[0] === "npx" ? 2 : 1).filter((program) => /^[\w-]{3,}$/.test(program)).map((program) => new RegExp(`^\\.?${program}(?:file|rc|\\.config)?\\.?(?:${ending}|json|toml|ya?ml)?$`, "i"));
    return files.filter((file) => file.startsWith(start) && programs.some((program) => program.test(file.slice(start.length))));
  });
}

/** Where the way leads out of the project: "/tmp", "~/jobs". */
const leadsAway = new RegExp(`^(?:~|[a-z]:[\\\\/]|[\\\\/](?!${projectRoot}))`, "i");
const ofSystem = /^[\\/](?:bin|dev|nix|opt|sbin|usr)[\\/]/;

/** What a command runs outside the project, where nobody reads it here: "sh ../pay.sh", "/tmp/pay", "cd /tmp && npm test". */
export function programsOutside(command: string, isOfOwner: (path: string) => boolean): string[] {
  return commandsIn(command).flatMap(({ folder, words }) => {
    const [program = ""] = words;
    if (handlesFiles.test(program)) return [];
    const [, away = ""] = /\/((?:~|[\\/]).*)$/.exec(folder) ?? [];
    if (leadsAway.test(away)) return [away];
    const operand = interpreters.test(program) ? words.findIndex((word, place) => place > 0 && !word.startsWith("-")) : 0;
    const isOutside = (word: string) => (leadsAway.test(word) ? !ofSystem.test(word) : !isOfOwner(inPlace(folder, word)));
    return words.filter((word, place) => !/\s/.test(word) && isOutside(word) && (place === 0 || place === operand || programName.test(word)));
  });
}

/** A file without an ending may be a program, too. */
export function isProgram(file: string): boolean {
  return isProgramFile.test(file) || !/\.\w+$/.test(file);
}

/**
 * The project's files to which a command's words lead by any way: "-frules", "--config=x", "steps/*", "$DIR/pay". A program is also found by its mere
 * name, as the folders of PATH may lie in the project.
 */
export function filesReachedBy(command: string, files: readonly string[]): string[] {
  return commandsIn(command).flatMap(({ folder, words }) => {
    const [program = "", ...rest] = words;
    const parts = words.flatMap((word) => [word, word.replace(/^-\w/, ""), ...word.split(/[=,:@]/)]).filter(Boolean);
    const exact = new Set(parts.map((part) => inPlace(folder, part)));
    // "git add src/*" runs none of them.
    const patterns = findsNoFiles(program) ? [] : parts.flatMap((part) => patternOf(inPlace(folder, part)));
    const isCalled = (file: string) => /^[\w-]{3,}$/.test(program) && file.endsWith(`/${program}`);
    const inner = rest.filter((word) => /\s/.test(word)).flatMap((word) => filesReachedBy(`cd "./${folder}"; ${word}`, files));
    return [...files.filter((file) => exact.has(file) || isCalled(file) || patterns.some((pattern) => pattern.test(file))), ...inner];
  });
}

/** What only the shell knows may be any name. */
const unknown = /(?:\*|\?|`[^`]*`|\$\{\w+\}|\$\w+|\{[^}]*\}|\[[^\]]*\])+/;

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
