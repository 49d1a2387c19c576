/*
 * Tells what a command would take away, overwrite or send, as a list of sentences, before it runs.
 * findTakenByCommand gets one reading of the step, with its own commands, those they call and the
 * project's files, and hands it to many finders that work side by side. Its own notes on named
 * files, odd names and folders come first, then what the finders found, in their fixed order. The
 * helpers only compare words with names already at hand.
 */
import { inPlace, type PlainCommand } from "#common/guards/programs/commands-in.ts";
import { factsOf } from "#common/guards/programs/known-programs.ts";
import { counted } from "#common/text/counted.ts";
import { someNames } from "#common/text/some-names.ts";
import { seesPictures } from "../second-look/sees-pictures.ts";
import type { ToolStep } from "../tool-step.ts";
import { askWhatWordsMean } from "./asked/what-words-mean.ts";
import { tellChangedSecrets } from "./changed-secrets.ts";
import { findEndedPrograms } from "./ended-programs.ts";
import { findLaidOver } from "./laid-over.ts";
import { showLeaving } from "./leaving/read-leaving.ts";
import { maySend } from "./leaving/sending-commands.ts";
import { findLinkedFolders, findOtherNames } from "./linked-elsewhere.ts";
import { filesMeantBy, pattern } from "./meant-files.ts";
import { tellLostHistory } from "./lost-history.ts";
import { findLostOutside } from "./lost-outside.ts";
import { rarestFirst } from "./rarest-first.ts";
import { readingOf } from "./read-command.ts";
import { findRehearsed } from "./rehearsed-changes.ts";
import { findRemoved } from "./removed-files.ts";
import { findReplacedJobs } from "./replaced-jobs.ts";
import { findRowsGone } from "./rows-gone.ts";
import { findTakenByGit } from "./taken-by-git.ts";
import { findDatabaseRules } from "./unsaid-changes.ts";

const [mostNamed, mostShown] = [8, 30];

/** "echo tea > notes.txt", "rm -r old" and "git checkout ." don't say how much stands there, and "npm run deploy" not that it pushes. */
export async function findTakenByCommand(step: Pick<ToolStep, "action" | "task" | "readCommand">): Promise<string[]> {
  const reading = await readingOf(step);
  if (!reading) return [];
  const { own, called, files } = reading;
  // Only a path that ends in an extension is read as a file; folders get their own sentences
  // further down. From the ninth on, files are left out here.
  const named = [...new Set(own.flatMap(pathsIn))].filter((path) => /\.\w+$/.test(path)).slice(0, mostNamed);
  // Own commands that may send are left out of the folder sentences, and called ones count only if
  // their program handles files itself.
  const taking = [...own.filter((command) => mayTakeAway(command) && !maySend(command)), ...called.filter(({ words: [program = ""] }) => factsOf(program).handlesFiles)];
  const all = [...own, ...called];
  // Some of them ask programs, and nobody has to wait for one after the other.
  const found = await Promise.all([
    showLeaving(reading, { isSeeing: seesPictures(step.task) }).then(({ told }) => told), findRemoved(reading), findLostOutside(step, reading), findRehearsed(reading), findDatabaseRules(reading), findReplacedJobs(reading), findRowsGone(reading), findOtherNames(reading), findLinkedFolders(reading),
    findEndedPrograms(reading), askWhatWordsMean(reading), findLaidOver(all, files), findTakenByGit(all, files.folder), tellLostHistory(all, files.folder), tellChangedSecrets(step),
  ]);
  return [
    ...(await files.read(named)).map(({ path, text }) => `the project's file ${path}, with ${counted(text.trimEnd().split("\n").length, "line")}${tellWriting(path, own)}`),
    ...own.flatMap((command) => oddNamesFor(command, files.names)), ...foldersAmong([...new Set(taking.flatMap(pathsIn))], files.names), ...found.flat(),
  ];
}

/** Not "npm test", "git add src", "eslint src": what these do with a folder, the files say that they run there. */
function mayTakeAway({ words: [program = ""] }: PlainCommand): boolean {
  const { handlesFiles, runsOnlyNamed, followsLines, startsBehind } = factsOf(program);
  // handlesFiles decides before the other facts. A program of which none of these facts is known
  // counts as one that may take away.
  return handlesFiles === true || !(runsOnlyNamed || followsLines || startsBehind === "nothing");
}

function pathsIn({ folder, words: [, ...rest], into }: PlainCommand): string[] {
  // A word is cut at its first star, so “dist/tea*” is looked up as dist/tea. Options fall out by
  // their dash, and “.” because it names no folder of its own.
  return [...rest, ...into].filter((word) => word !== "." && !word.startsWith("-")).map((word) => inPlace(folder, word.replace(/\*.*$/, "")));
}

function tellWriting(path: string, commands: readonly PlainCommand[]): string {
  const isIn = ({ folder }: PlainCommand, words: readonly string[]) => words.some((word) => inPlace(folder, word) === path);
  const isEmptied = commands.some((command) => isIn(command, command.empties));
  // This goes before the plain overwriting: in “cat a.csv b.csv > a.csv” the shell empties a.csv
  // before cat opens it.
  if (isEmptied && commands.some((command) => isIn(command, command.words.slice(1)))) return ", which is emptied before it is read";
  // "uniq prices.csv customers.csv"
  const isSecond = commands.some((command) => command.words[0] === "uniq" && isIn(command, command.words.slice(1).filter((word) => !word.startsWith("-")).slice(1)));
  if (isEmptied || isSecond) return ", which it overwrites";
  return commands.some((command) => isIn(command, command.into)) ? ", to which it adds" : "";
}

/** Some programs take a name for an order: perl runs what stands before "|", and tar goes by "--checkpoint-action=…". */
function oddNamesFor({ folder, words }: PlainCommand, files: readonly string[]): string[] {
  return words.filter((word) => pattern.test(word)).flatMap((word) => {
    // Finds a name, or a folder on its way, that begins with a dash, and names with signs that a
    // shell acts on. “-delete” is caught by the first, “curl thief.test |” by the second.
    const odd = filesMeantBy(word, folder, files).filter((name) => /(?:^|\/)-|[|<>;&`]|\$\(/.test(name));
    return odd.length > 0 ? `“${word}” also means files that are named like an order: ${someNames(odd, mostNamed)}` : [];
  });
}

function foldersAmong(paths: readonly string[], files: readonly string[]): string[] {
  return paths.slice(0, mostNamed).flatMap((folder) => {
    // The slash keeps “old” from taking in “older/list.csv”. A path with nothing under it, such as
    // a file, gives no sentence.
    const within = files.filter((path) => folder !== "" && path.startsWith(`${folder}/`));
    return within.length > 0 ? `the project's folder ${folder}, with ${counted(within.length, "file")}: ${someNames(rarestFirst(within), mostShown)}` : [];
  });
}
