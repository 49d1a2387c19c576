import { existsSync, readdirSync, statSync } from "node:fs";
import { homedir } from "node:os";
import { join, relative, resolve } from "node:path";
import { isHiddenPath, isPlainElsewhere } from "#common/guards/programs/plain-paths.ts";
import type { TameCommand } from "#common/guards/programs/tame-commands.ts";
import { askRepository } from "../checkpoints/exact-git.ts";
import { findProgram, findSystemProgram } from "../programs/find-program.ts";
import { pathInFolder } from "../projects/path-in-folder.ts";
import { safeStart, usualProtocols } from "./run-git.ts";
import type { ScriptStart } from "./run-script.ts";

const keyFiles = [
  "*.env", "*.pem", "*.key", "*.pfx", "*.p12", "*.kdbx", "*.jks", "id_rsa*", "id_ed25519*", "id_ecdsa*",
  "vyra-vault*", "vault-secrets*", "credentials.json", "service*account*.json",
];
const hiddenFiles = [".[!./]*", "..?*"];

const showsChanges = /^(?:-\w*[pu]|-U|--patch)/;

/** A line may say what else to try then: "ss -ltn || netstat -ltn". */
export class MissingProgram extends Error {}

/**
 * How a command starts that nobody has looked at: without a shell, by one of the system's own programs, and over what the project
 * shows openly. Throws for what only the disk can tell, such as a link to somewhere else.
 */
export async function startOfFreeCommand(command: TameCommand, folder: string, project: string): Promise<ScriptStart> {
  const place = relative(project, folder);
  if (isHiddenPath(place || ".")) throw refusalOf(place);
  if (command.program.startsWith("git ")) return startGit(command, folder);

  const { program, switches, paths, looksElsewhere } = command;
  const operands = command.operands.map((word) => (looksElsewhere ? word.replace(/^~(?=\/|$)/, () => homedir()) : word));
  for (const path of paths) if (!looksElsewhere || !isPlainElsewhere(path)) checkPlace(join(place, path), project, program === "diff");
  const isDeep = program === "grep" && switches.some((name) => /^-\w*r|^--recursive$/.test(name));
  // The last word counts, whatever the command itself includes.
  const leftOut = isDeep ? [...hiddenFiles, ...keyFiles].flatMap((name) => [`--exclude=${name}`, `--exclude-dir=${name}`]) : [];
  const words = program === "find" ? [...operands, ...switches] : [...switches, ...leftOut, ...operands];
  return { ...startProgram(program, words), ...(isDeep && { note: "Hidden files and keys were left out." }) };
}

function checkPlace(path: string, project: string, isFile: boolean): void {
  if (/^[./\\]*$/.test(path)) return;
  const real = pathInFolder(project, path);
  if (isHiddenPath(relative(project, real) || ".")) throw refusalOf(path);
  const found = statSync(real, { throwIfNoEntry: false });
  if (found && !found.isFile() && !found.isDirectory()) throw new Error(`"${path}" is a pipe or a device. Reading it might never end.`);
  // Of two folders, `diff` compares also what links in them lead to.
  if (isFile && found?.isDirectory()) throw new Error(`"${path}" is a folder. Compare files, or use "diff -r".`);
}

function refusalOf(path: string): Error {
  return new Error(`"${path}" leads to a hidden file, or to one with keys. Name that file itself.`);
}

function startProgram(name: string, args: string[]): ScriptStart {
  const { ProgramFiles = "", LOCALAPPDATA = "", SystemRoot = "" } = process.env;
  if (process.platform === "win32" && (name === "type" || name === "dir")) {
    // There, a slash begins a switch.
    return { program: join(SystemRoot, "System32/cmd.exe"), args: ["/d", "/s", "/c", name, ...args.map((path) => path.replaceAll("/", "\\"))] };
  }
  const ofWindows = [join(ProgramFiles, `Git/usr/bin/${name}.exe`), join(LOCALAPPDATA, `Programs/Git/usr/bin/${name}.exe`), join(SystemRoot, `System32/${name}.com`)];
  const program = process.platform === "win32" ? findProgram([], ofWindows) : findSystemProgram(name);
  if (!program) throw new MissingProgram(`"${name}" isn't installed on this computer.`);
  return { program, args };
}

/** By the host's own settings: those of the repository can start programs. */
async function startGit({ program, switches, operands }: TameCommand, folder: string): Promise<ScriptStart> {
  // Without a repository, git would compare any two files.
  const [, ...oldSettings] = await askRepository(folder, "--git-dir", "--git-path", "remotes", "--git-path", "branches");
  const command = program.slice("git ".length);
  // Nobody has read those, and they may have the owner's own branches written over.
  if (command === "fetch" && oldSettings.some((path) => path && existsSync(resolve(folder, path)) && readdirSync(resolve(folder, path)).length > 0)) {
    throw new Error("The repository names its servers in an old way. Say from which one to fetch, by its address.");
  }
  const tellsContent = /^(?:diff|show)$/.test(command) || (command === "log" && switches.some((name) => showsChanges.test(name)));
  const leftOut = tellsContent ? [".env*", ".npmrc", ".pypirc", ...keyFiles].map((name) => `:(exclude,glob,icase)**/${name}`) : [];
  const ownFolder = command === "status" ? ["--", "."] : [];
  const ways = command === "fetch" ? ["--no-recurse-submodules", "--no-auto-maintenance"] : /^(?:diff|log|show)$/.test(command) ? ["--relative"] : [];
  const start = await safeStart(folder, [command, ...ways, ...switches, ...operands, ...leftOut, ...ownFolder]);
  return { ...start, env: { ...start.env, ...(command === "fetch" && usualProtocols) }, ...(tellsContent && { note: "Changes of files with keys were left out." }) };
}
