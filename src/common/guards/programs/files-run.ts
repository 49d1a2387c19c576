import { escapePattern } from "#common/text/escape-pattern.ts";
import { commandsIn, type PlainCommand } from "./commands-in.ts";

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
const interpreters = /^(?:node(?:js)?|deno|bun|tsx|ts-node|python[\d.]*|py|ruby|php|perl|lua|(?:ba|da|z|fi)?sh|pwsh|powershell|source|\.)$/;
const python = /^py(?:thon[\d.]*)?$/;

const ending = "awk|bash|bat|cmd|dart|go|java|[cm]?[jt]s|kts|lua|php|pl|ps1|py|rb|sh|swift|tcl|zsh";
/** They are no programs, but say what another one does. */
const orders = "diff|mk|patch|sed|sql|ya?ml";
const isProgramFile = new RegExp(`^[\\w./-]+\\.(?:${ending}|${orders})$`, "i");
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
  if (program === "git") return [...(recipes["git"] ?? []), ...hooksOf(rest), ...named];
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

/** Git runs these by itself. */
function hooksOf(words: readonly string[]): string[] {
  const deed = words.find((word) => !word.startsWith("-")) ?? "";
  const hooks = deed === "commit" ? ["pre-commit", "prepare-commit-msg", "commit-msg", "post-commit"] : [`pre-${deed}`, `post-${deed}`];
  return hooks.flatMap((hook) => [`.git/hooks/${hook}`, `.husky/${hook}`]);
}

/** The same for the files that a program loads. `file` is its own name, seen from the same folder. */
export function filesLoadedBy(text: string, file: string): string[] {
  const folder = file.replace(/[^/]*$/, "");
  const loaded = Array.from(text.matchAll(loadedFile), ([, name = ""]) => name).flatMap((name) => usualEndings.map((end) => folder + name + end));
  const named = Array.from(text.matchAll(namedFile), ([, name = ""]) => name);
  const modules = file.endsWith(".py") ? Array.from(text.matchAll(loadedModule), ([, one, some = ""]) => one ?? some).flatMap((names) => names.split(/\s*,\s*/)) : [];
  const included = Array.from(text.matchAll(includedFile), ([, name = ""]) => folder + name);
  return plain([...loaded, ...included, ...(text.match(calledFile) ?? []), ...named, ...modules.flatMap(namesOfModule).map((name) => folder + name)]);
}

/** What a command takes in beside programs: "crontab jobs.txt". */
export function filesTakenBy(command: string): string[] {
  const isFile = (word: string) => /^[\w./-]+\.\w+$/.test(word) && !isProgramFile.test(word);
  return plain(commandsIn(command).flatMap(({ folder, words: [, ...rest] }) => rest.flatMap((word) => (/\s/.test(word) ? filesTakenBy(word) : isFile(word) ? `${folder}/${word}` : []))));
}

/** Files named after the program that goes by them: "gulpfile.js", "eslint.config.js", ".babelrc". */
export function settingsOf(command: string, files: readonly string[]): string[] {
  const programs = commandsIn(command).flatMap(({ words }) => words.slice(0, words[0] === "npx" ? 2 : 1)).filter((program) => /^[\w-]{3,}$/.test(program));
  return files.filter((file) => !file.includes("/") && programs.some((program) => new RegExp(`^\\.?${program}(?:file|rc|\\.config)?\\.?(?:${ending}|json|ya?ml)?$`, "i").test(file)));
}

const manyFiles = new RegExp(`[\\w./-]*\\*[\\w.*-]*\\.(?:${ending})(?!\\w)`, "gi");

/** "for step in steps/*.sh": patterns of the programs that a text may run, seen from where it begins. */
export function patternsIn(text: string): RegExp[] {
  // More stars could keep the search busy for minutes.
  return (text.match(manyFiles) ?? []).filter((pattern) => pattern.split(/\*+/).length <= 3).map((pattern) => new RegExp(`^${pattern.replace(/^\.\//, "").split(/\*+/).map(escapePattern).join("[^/]*")}$`, "i"));
}

function namesOfModule(name: string): string[] {
  const path = name.replaceAll(".", "/");
  return path ? [`${path}.py`, `${path}/__init__.py`, `${path}/__main__.py`] : [];
}

/** "./lib/../a.js" → "a.js", each once. */
function plain(paths: readonly string[]): string[] {
  return [...new Set(paths.map((path) => {
    const parts: string[] = [];
    for (const part of path.split("/")) {
      if (part === ".." && parts.length > 0 && parts.at(-1) !== "..") parts.pop();
      else if (part !== "." && part !== "") parts.push(part);
    }
    return parts.join("/");
  }))].filter(Boolean);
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
