import type { PlainCommand } from "./commands-in.ts";
import { factsOf } from "./known-programs.ts";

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

/** The scripts of package.json that a command calls: "npm test", "pnpm run build", "npm ci". */
export function scriptsCalledBy({ folder, words: [program = "", ...rest] }: PlainCommand): CalledScript[] {
  if (!factsOf(program).managesPackages) return [];
  const words = rest.filter((word) => !word.startsWith("-"));
  // Which of the words names the package, the package manager knows.
  if (rest.some((word) => runsInPackages.test(word))) return [...new Set(words)].map((name) => ({ folder, name, isInPackages: true }));
  // "npm --loglevel silent test": the first word may belong to the switch.
  const orders = /^-[^=]*$/.test(rest[0] ?? "") && words.length > 1 ? [words, words.slice(1)] : [words];
  // What is installed may be a part of the project itself.
  return [...new Set(orders.flatMap(namesCalledBy))].map((name) => ({ folder, name, ...(installing.includes(name) && { isInPackages: true }) }));
}

function namesCalledBy([command = "install", script = ""]: readonly string[]): string[] {
  if (runsByName.test(command)) return script ? [script] : [];
  const meant = Object.keys(scriptsByCommand).filter((name) => name.startsWith(command));
  const names = meant.includes(command) ? scriptsByCommand[command] : meant.flatMap((name) => scriptsByCommand[name] ?? []);
  return [command, ...(names ?? [])];
}

/** "npm ci": what the packages of its list run as they come, they bring along. */
export function installsPackages(command: PlainCommand): boolean {
  return scriptsCalledBy(command).some(({ name }) => installing.includes(name));
}
