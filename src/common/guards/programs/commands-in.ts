import { factsOf, plainName, type ProgramFacts } from "./known-programs.ts";
import { readShellLine, unknownPart, type ShellCommand, type ShellPart } from "./shell-line.ts";

export interface PlainCommand extends Readonly<ShellCommand> {
  /** Where it runs, seen from the project; what lies elsewhere stands there by its whole path. */
  folder: string;
  /**
   * Missing where the shell is sure to start it. "order": it stands in the words of a program that may start it, as in "find . -exec rm {} +".
   * "text": that program starts none, but another one may read it, as in "echo npm test | sh".
   */
  standsIn?: "order" | "text";
  /** "ls | xargs rm": more words come from what the command before it prints, where a name with a space becomes two unless they are "whole". */
  getsWords?: "parted" | "whole";
}

/** Where the project begins, in a path that names the whole way to it. */
export const projectRoot = "__project__";

/** "/tmp", "~/jobs", "C:\jobs", "$HOME" */
const leadsAway = new RegExp(`^(?:[~$]|[a-z]:[\\\\/]|[\\\\/](?!${projectRoot}))`, "i");

export function isAway(path: string): boolean {
  return leadsAway.test(path);
}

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

interface Surroundings {
  folder: string;
  /** The folder before that, for "cd -". */
  before: string;
  /** "D=tools; sh $D/pay" */
  sets: readonly string[];
}

/** A long script sets thousands of names. */
const mostSet = 50;

/** The commands of a line, and behind each those that it starts: "npx vitest", "sh -c 'make all'". */
export function commandsIn(line: string, folder = ""): PlainCommand[] {
  return placed(readShellLine(line), { folder, before: folder, sets: [] });
}

function placed(parts: readonly ShellPart[], around: Surroundings): PlainCommand[] {
  let { folder, before, sets } = around;
  return parts.flatMap((part) => {
    if (!("words" in part)) return placed(part, { folder, before, sets });
    const known = valuesOf(sets);
    const own = part.sets.map((word) => known(word));
    const command = withoutStarters({ words: part.words.map((word) => known(word)), into: part.into, empties: part.empties, ...(part.reads && { reads: known(part.reads) }), folder, sets: [...sets, ...own] });
    const [program = "", ...rest] = command.words;
    if (program === "" || program === "export") sets = [...sets, ...own, ...rest].slice(-mostSet);
    if (/^(?:cd|chdir|pushd|popd|set-location)$/i.test(program)) {
      const to = rest.findLast((word) => !word.startsWith("-"));
      [folder, before] = [program === "popd" || rest[0] === "-" ? before : wayTo(folder, to ?? "~"), folder];
      return [];
    }
    return program === "" && part.into.length === 0 ? [] : startedWith(command);
  });
}

function startedWith(whole: PlainCommand): PlainCommand[] {
  const { words: [first = "", ...rest], ...started } = withoutStarters(whole);
  const command = inNamedFolder({ ...started, words: [plainName(first), ...rest] });
  return [command, ...startedBy(command)];
}

/** From the project, or by its whole path. */
export function wayTo(folder: string, path: string): string {
  if (isAway(path)) return path;
  return isAway(folder) ? `${folder}/${path}` : inPlace(folder, path);
}

/** Puts in for "$D" what the line itself has set. */
function valuesOf(sets: readonly string[]): (word: string) => string {
  const values = new Map(sets.map((word) => [word.replace(/\+?=[^]*/, ""), word.replace(/^\w+\+?=/, "")]));
  return (word) => (values.size === 0 ? word : word.replace(/\$(?:(\w+)|\{(\w+)\})/g, (whole, plain?: string, inBrackets?: string) => values.get(plain ?? inBrackets ?? "") ?? whole));
}

/** They only start the next one. */
const starters = /^(?:[\\/](?:usr[\\/])?bin[\\/])?(?:sudo|doas|env|time|timeout|nice|nohup|exec|command|xargs|call|busybox|function|if|then|else|elif|do|while|until|!|\{)$/;

function withoutStarters(command: PlainCommand): PlainCommand {
  const { words, sets } = command;
  // "command -v npm" only asks where it is.
  if (words[0] === "command" && /^-v$/i.test(words[1] ?? "")) return { ...command, words: ["which", ...words.slice(2)] };
  const first = words.findIndex((word, place) => !starters.test(word) && !(place > 0 && /^(?:-|\w+=|[\d.]+[smhd]?$)/.test(word)));
  const before = words.slice(0, first === -1 ? words.length : first);
  const getsWords = before.some((word) => /^(?:-\w*0|-[dI].*|--null|--delimiter.*)$/.test(word)) ? "whole" : "parted";
  return { ...command, words: words.slice(before.length), sets: [...sets, ...before.filter((word) => /^\w+=/.test(word))], ...(before.includes("xargs") && { getsWords }) };
}

const takesFolder = /^(?:-C|--(?:prefix|cwd|dir|directory)(?:=|$))([^]*)$/;
/** A commit is told in words: "-m", "-mFix", "--message=Fix". */
const takesMessage = /^(?:-\w*m|--message(?:=|$))/;

/** "npm --prefix shop test", "make -C shop" */
function inNamedFolder(command: PlainCommand): PlainCommand {
  const [program = "", ...rest] = command.words;
  // For "grep", it is the number of lines around.
  if (factsOf(program).startsNothing) return command;
  const place = rest.findIndex((word) => takesFolder.test(word));
  const [, joined = ""] = takesFolder.exec(rest[place] ?? "") ?? [];
  const words = program === "git" ? rest.filter((word, at) => !(/\s/.test(word) && (takesMessage.test(word) || takesMessage.test(rest[at - 1] ?? "")))) : rest;
  if (place === -1) return { ...command, words: [program, ...words] };
  return { ...command, folder: wayTo(command.folder, joined || (rest[place + 1] ?? "")), words: [program, ...words.toSpliced(place, joined ? 1 : 2)] };
}

export const isText = /^-\w*[cep]$|^--(?:eval|print)$/;

function startedBy({ folder, words: [first = "", ...rest], sets }: PlainCommand): PlainCommand[] {
  // "env -S 'sh pay.sh'"
  if (/\s/.test(first)) return commandsIn(first, folder);
  const facts = factsOf(first);
  const next = placeOfNext(facts, rest);
  const started = next === -1 ? [] : startedWith({ words: rest.slice(next), into: [], empties: [], folder, sets });
  const isKnown = facts.startsBehind !== undefined;
  const said = rest.flatMap((word, place) => {
    if (!/\s/.test(word) || (next !== -1 && place >= next)) return [];
    // "--exec='npm test'", "alias.st=!make"
    const inner = commandsIn(word.replace(/^-{0,2}[\w.-]+=(?=[^]*\s)/, "").replace(/^!/, ""), folder);
    if (facts.isShell && isText.test(rest[place - 1] ?? "")) return inner;
    // A text in another language has words of its own.
    return inner.map((one) => asSaid(one, facts.startsNothing || (facts.interprets && !facts.isShell) ? "text" : "order"));
  });
  // "git grep -Osh cups": the pager gets the files that are found.
  const pagers = first === "git" && rest.includes("grep") ? rest.flatMap((word) => /^(?:-\w*O|--open-files-in-pager=)(.+)/.exec(word)?.[1] ?? []) : [];
  const opened = pagers.flatMap((pager) => startedWith({ words: [...commandsIn(pager)[0]?.words ?? []], into: [], empties: [], folder, sets, getsWords: "whole" }));
  return [...opened, ...(isKnown ? started : started.map((one) => asSaid(one, "order"))), ...said];
}

function asSaid(command: PlainCommand, standsIn: "order" | "text"): PlainCommand {
  return command.standsIn === "text" ? command : { ...command, standsIn };
}

/** Where the words of another program begin, or -1. */
function placeOfNext({ startsBehind, ...facts }: ProgramFacts, words: readonly string[]): number {
  const isOperand = (word: string) => !word.startsWith("-");
  if (startsBehind === "nothing") return words.findIndex(isOperand);
  const behind = startsBehind ? words.findIndex((word) => startsBehind.test(word)) : -1;
  if (behind !== -1) return words.findIndex((word, place) => place > behind && isOperand(word));
  // "xvfb-run npm test": nobody knows what the first one does.
  return Object.keys(facts).length > 0 ? -1 : words.findIndex((word) => /^\w/.test(word) && mayRunCode(factsOf(word)));
}

/** Of a word that is a program's name, whether that one could run what lies in the project. */
export function mayRunCode({ buildsFolder, managesPackages, interprets }: ProgramFacts): boolean {
  return Boolean(buildsFolder || managesPackages || interprets);
}

/** Which program it is, only the shell knows: "$RUN test", "{npm,test}" */
export function isUnclear(word: string): boolean {
  return word.startsWith("$") || word.includes(unknownPart) || /^\{\}$|\{[^}]*(?:,|\.\.)[^}]*\}/.test(word);
}
