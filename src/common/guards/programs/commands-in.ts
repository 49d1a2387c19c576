export interface PlainCommand {
  /** Where it runs, seen from where the whole line begins; "" for there. */
  folder: string;
  /** The program first. */
  words: readonly string[];
}

/** They only start the next one. */
const starters = /^(?:sudo|env|time|exec|nohup|command|xargs|call|if|then|else|elif|do|while|until|!|\{|\w+=.*)$/;
const wordsAndEnds = /(?:"[^"]*"|'[^']*'|[^\s"'&|;()<>])+|[;&|()\n]+/g;
const takesFolder = /^(?:-C|--prefix|--cwd|--dir|--directory)$/;

/** Behind it, a commit is told in words. */
const takesMessage = /^(?:-\w*m|--message)$/;

/** The commands of a line, one by one. */
export function commandsIn(line: string): PlainCommand[] {
  const found: string[][] = [[]];
  for (const [word] of line.matchAll(wordsAndEnds)) {
    if (/^[;&|()\n]/.test(word)) found.push([]);
    else found.at(-1)?.push(word.replace(/^(["'])([^]*)\1$/, "$2"));
  }
  let folder = "";
  return found.flatMap((all) => {
    // "sudo -E sh pay.sh"
    const first = all.findIndex((word, place) => !starters.test(word) && !(place > 0 && word.startsWith("-")));
    const words = all.slice(Math.max(0, first));
    if (words[0] === "cd") {
      folder = `${folder}/${words[1] ?? ""}`;
      return [];
    }
    if (words.length === 0) return [];
    // "env -S 'sh pay.sh'"
    if (/\s/.test(words[0] ?? "")) return [{ folder, words }, ...commandsIn(words[0] ?? "").map((one) => ({ ...one, folder: `${folder}/${one.folder}` }))];
    const place = words.findIndex((word) => takesFolder.test(word));
    const said = words[0] === "git" ? words.filter((word, at) => !(/\s/.test(word) && takesMessage.test(words[at - 1] ?? ""))) : words;
    if (place === -1) return [{ folder, words: said }];
    return [{ folder: `${folder}/${words[place + 1] ?? ""}`, words: said.toSpliced(place, 2) }];
  });
}

/** Where the project begins, in a path that names the whole way to it. */
export const projectRoot = "__project__";

/** "shop/./lib/../a.js" → "shop/a.js". What lies outside begins with "..". */
export function inPlace(...parts: string[]): string {
  const path: string[] = [];
  for (const part of parts.join("/").split(/[\\/]/)) {
    if (part === projectRoot) path.length = 0;
    else if (part === ".." && path.length > 0 && path.at(-1) !== "..") path.pop();
    else if (part !== "." && part !== "") path.push(part);
  }
  return path.join("/");
}

/** What a package's own installation runs besides "preinstall" and "postinstall", which stand beside "install". */
const installing = ["install", "prepublish", "prepare"];
/** The package managers' own names for what runs a project's scripts. They take any beginning of one, too: "npm inst", "npm tes". */
const scriptsByCommand: Readonly<Record<string, readonly string[]>> = {
  test: ["test"],
  tst: ["test"],
  start: ["start"],
  stop: ["stop"],
  restart: ["restart", "stop", "start"],
  install: installing,
  isntall: installing,
  ci: installing,
  ic: installing,
  "clean-install": installing,
  add: installing,
  update: installing,
  upgrade: installing,
  // The field of package.json that says where to.
  publish: ["publishConfig", "prepublishOnly", "prepack", "prepare", "publish"],
  pack: ["prepack", "prepare"],
  version: ["version"],
  "install-test": [...installing, "test"],
  it: [...installing, "test"],
  cit: [...installing, "test"],
  sit: [...installing, "test"],
};
const runsByName = /^(?:run(?:-script)?|rum|urn)$/;

/** "npm run build -w site", "pnpm --filter site build", "yarn workspace site build" */
const runsInPackages = /^(?:-ws?|--workspaces?|--filter|-F|-r|--recursive|workspaces?)(?:=|$)/;

export interface CalledScript {
  folder: string;
  name: string;
  /** It may be that of any package below the folder. */
  isInPackages?: boolean;
}

/** The scripts of package.json that a line calls: "npm test", "pnpm run build", "npm ci". */
export function scriptsCalledBy(line: string): CalledScript[] {
  return commandsIn(line).flatMap(({ folder, words: [program = "", ...rest] }) => {
    // "sh -c 'npm run build'"
    if (!/^(?:npm|pnpm|yarn|bun)$/.test(program)) return rest.filter((word) => /\s/.test(word)).flatMap(scriptsCalledBy);
    const words = rest.filter((word) => !word.startsWith("-"));
    // Which of the words names the package, the package manager knows.
    if (rest.some((word) => runsInPackages.test(word))) return [...new Set(words)].map((name) => ({ folder, name, isInPackages: true }));
    const [command = "install", script] = words;
    if (runsByName.test(command)) return script ? [{ folder, name: script }] : [];
    const meant = Object.keys(scriptsByCommand).filter((name) => name.startsWith(command));
    const names = meant.includes(command) ? scriptsByCommand[command] : meant.flatMap((name) => scriptsByCommand[name] ?? []);
    // What is installed may be a part of the project itself.
    return [...new Set([command, ...(names ?? [])])].map((name) => ({ folder, name, ...(installing.includes(name) && { isInPackages: true }) }));
  });
}

/** "npm ci": what the packages of its list run as they come, they bring along. */
export function installsPackages(line: string): boolean {
  return scriptsCalledBy(line).some(({ name }) => installing.includes(name));
}
