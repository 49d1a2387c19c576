import { codePrograms } from "./known/code-programs.ts";
import { computerPrograms } from "./known/computer-programs.ts";
import { filePrograms } from "./known/file-programs.ts";
import { gitProgram } from "./known/git-program.ts";
import type { ProgramFacts, TameWords } from "./known/program-facts.ts";
import { servicePrograms } from "./known/service-programs.ts";

export type { ProgramFacts };

const known = [...filePrograms, ...computerPrograms, gitProgram, ...codePrograms, ...servicePrograms].flatMap(([names, does, tame]) => names.split(" ").map((name) => ({ name, does, tame })));
const facts = new Map(known.map(({ name, does }) => [name, does]));
const tameWords = new Map(known.flatMap(({ name, tame }) => (tame ? [[name, tame] as const] : [])));

const ofSystem = /^(?:[\\/](?:bin|nix|opt|sbin|usr)[\\/]|[a-z]:[\\/](?:program files|windows))/i;

/** Whether a word leads to a program by its place, which isn't one of the computer's own: "./install", "tools/cat". */
export function isOwnProgram(word: string): boolean {
  return /[\\/]/.test(word) && !ofSystem.test(word);
}

function nameIn(word: string): string {
  const name = word.toLowerCase().split(/[\\/]/).at(-1)?.replace(/\.(?:exe|cmd|bat)$/, "") ?? "";
  const plain = name.replace(/-?\d[\d.]*$/, "");
  return !facts.has(name) && facts.get(plain)?.interprets ? plain : name;
}

/** "python" for "/usr/bin/python3.11", "npm" for "npm.cmd". A program that isn't known keeps its name, and so does the project's own "tools/cat". */
export function plainName(word: string): string {
  const name = nameIn(word);
  return isOwnProgram(word) || !facts.has(name) ? word : name;
}

export function factsOf(program: string): ProgramFacts {
  return facts.get(plainName(program)) ?? {};
}

/** The files by which any program of that name goes, the project's own as well: "./gradlew". */
export function recipesOf(program: string): readonly string[] {
  return facts.get(nameIn(program))?.goesBy ?? [];
}

export function findsNoFiles({ handlesFiles, runsOnlyNamed }: ProgramFacts): boolean {
  return Boolean(handlesFiles || runsOnlyNamed);
}

/** Only under its plain name: "tools/cat" may be another one. */
export function tameWordsOf(program: string): TameWords {
  return tameWords.get(program) ?? {};
}

/** A rehearsal finds no others. */
export const rehearsedPrograms = known.filter(({ tame }) => tame?.rehearsed).map(({ name }) => name);

/** Those that run the scripts of a package, as in "npm run build". */
export const packageManagers = known.filter(({ does }) => does.managesPackages).map(({ name }) => name);
