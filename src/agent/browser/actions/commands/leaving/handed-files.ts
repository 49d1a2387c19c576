/*
 * Finds the files that commands give to programs which may send them or hand them on. The words of
 * a command, and the quoted names in programs that it runs, are tried as names of project files,
 * then as patterns or folders, then as paths on the disk. Only if the last two give nothing in the
 * project does the output of earlier commands count as a list of names. Files that an earlier
 * command may yet write are reported as unread, since what stands here now isn't what goes.
 */
import { inPlace, isAway, wayTo, type PlainCommand } from "#common/guards/programs/commands-in.ts";
import { factsOf } from "#common/guards/programs/known-programs.ts";
import { reachingLines } from "#common/guards/programs/reaching-lines.ts";
import { filesGivenTo } from "../given-names.ts";
import { filesMeantBy, pattern } from "../meant-files.ts";
import { quotedWay } from "../quoted-way.ts";
import type { CommandReading } from "../read-command.ts";
import { runToRead } from "../run-to-read.ts";
import { leaving, type Leaving } from "./leaving.ts";
import { handsOn, maySend } from "./sending-commands.ts";

const mostUnlisted = 50;

/** What a program gets that may send it: by its name, by a pattern, with a folder, from a list, or in the text of a program. */
export async function findHanded(reading: CommandReading): Promise<Leaving[]> {
  const { own, called } = reading;
  // The command's own line and what it calls are gone through apart, because `place` and the
  // commands before and after it have a meaning only within one list.
  const found = [own, called].flatMap((commands) => commands.map(async (command, place) => {
    const isSent = maySend(command) || handsOn(command, commands.slice(place + 1));
    return isSent || asksForNames(command) ? findHandedTo(command, commands, reading) : [];
  }));
  return (await Promise.all(found)).flat();
}

async function findHandedTo(command: PlainCommand, commands: readonly PlainCommand[], { files, run }: CommandReading): Promise<Leaving[]> {
  const { folder, words: [program = ""] } = command;
  const place = commands.indexOf(command);
  const ofProgram = run.filter(({ path }) => isRunBy(command, path)).flatMap(({ text }) => namesInProgram(text));
  // A word that means the whole folder, such as "." or "*", is dropped here, or all files would
  // count as named one by one.
  const words = [...new Set([...wordsOf(command), ...ofProgram])].filter((word) => inPlace(word) !== "" && word !== "*");
  const named = words.map((word) => wayTo(folder, word)).filter((path) => files.has(path));
  const others = words.filter((word) => !files.has(wayTo(folder, word)));
  const meantBy = (word: string) => (isElsewhere(wayTo(folder, word)) || !(pattern.test(word) || takesFolders(command)) ? [] : filesMeantBy(word, folder, files.names));
  // Only words that match nothing among the listed files are looked up on the disk.
  const unlisted = await findUnlisted(others.filter((word) => meantBy(word).length === 0).map((word) => wayTo(folder, word)), command, files.folder);
  const meant = [...others.flatMap(meantBy), ...unlisted.filter((path) => !isElsewhere(path))];
  // For "-@", the copy of the command says that its words come from the input as a whole; `with`
  // leaves the caller's list as it was.
  const given = meant.length > 0 ? meant : ((await filesGivenTo(asksForNames(command) ? commands.with(place, { ...command, getsWords: "whole" }) : commands, place, files)) ?? []);
  const unread = words.filter((word) => commands.slice(0, place).some((earlier) => mayMake(earlier, wayTo(folder, word))));
  // Files elsewhere go with the named ones, without a sentence, because the sentence for the
  // others says "of the project".
  return [{ told: "", files: [...named, ...unlisted.filter(isElsewhere)], unread }, ...leaving(`${program} gets`, given, { isShort: true })];
}

function isElsewhere(path: string): boolean {
  return isAway(path) || path.startsWith("..");
}

/** Of "scrot screen.png && mutt -a screen.png", the picture is there only once it goes. What is packed has been read as it stands here. */
function mayMake({ folder, words: [program = "", ...rest], into, standsIn }: PlainCommand, path: string): boolean {
  const { handlesFiles, packs, brings } = factsOf(program);
  // A program that handles files counts only by what its output is written into. For others, each
  // argument may be a file that they make.
  const written = handlesFiles ? into : [...rest, ...into];
  return !standsIn && !packs && brings !== "copies" && /\.\w+$/.test(path) && written.some((word) => wayTo(folder, word) === path);
}

/** "find … | zip week.zip -@" */
function asksForNames({ words: [program = "", ...rest] }: PlainCommand): boolean {
  return factsOf(program).packs === true && rest.includes("-@");
}

/** "eslint src" works on a folder, and so does "npm install lib". */
function takesFolders({ words: [program = ""] }: PlainCommand): boolean {
  const { buildsFolder, managesPackages, interprets, takesOrders } = factsOf(program);
  return !(buildsFolder || managesPackages || interprets || takesOrders);
}

function isRunBy({ folder, words: [program = "", ...rest] }: PlainCommand, path: string): boolean {
  return Boolean(factsOf(program).interprets) && rest.some((word) => inPlace(folder, word) === path);
}

/** "-F file=@cups/a.png;type=image/png", "put cups/a.png", "open('cups/a.png')" */
function wordsOf({ words: [program = "", ...rest] }: PlainCommand): string[] {
  return rest.flatMap((word) => {
    if (/[\s(]/.test(word)) return factsOf(program).interprets ? namesInProgram(word) : [word, ...word.split(/\s+/)];
    return [word, word.replace(/(?:;\w+=[^;]*)+$/, "").replace(/^.*[@=]<?/, "")];
  }).filter((word) => !word.startsWith("-"));
}

function namesInProgram(text: string): string[] {
  // A text in which no line reaches beyond the program gives no names. Else each quoted piece of
  // up to 200 characters on one line counts, if it closes with the quote that opened it.
  return reachingLines(text).length > 0 ? Array.from(text.matchAll(/(["'`])((?:(?!\1)[^\n\\]){1,200})\1/g), ([, , name = ""]) => name) : [];
}

/** "~/Pictures/cup.png", and what git ignores, such as "dist/*". */
async function findUnlisted(paths: readonly string[], command: PlainCommand, cwd: string): Promise<string[]> {
  const ways = paths.filter((path) => !/^\/(?:dev|proc)\/|^-|:\/|[@\n]/.test(path)).slice(0, mostUnlisted).flatMap((path) => quotedWay(path) ?? []);
  // Without a path, "find" may go through the current folder instead, so it runs only if there is
  // one. "-maxdepth 0" keeps it from going into folders for a program that doesn't take them.
  const run = ways.length > 0 ? await runToRead(`find ${ways.join(" ")} ${takesFolders(command) ? "" : "-maxdepth 0 "}-type f`, cwd) : null;
  // The exit code isn't looked at: "find" also fails when just one path is missing, and still
  // lists the others.
  return run?.stdout.split("\n").filter(Boolean) ?? [];
}
