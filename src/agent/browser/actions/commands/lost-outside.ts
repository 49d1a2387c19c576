/*
 * Finds out which files outside of the project a command may delete, read or write over, and tells
 * it in short sentences. findLostOutside starts six searches at once: the first three give lists
 * of paths, which it merges and counts, the others give finished sentences. Most ask the disk
 * through runToRead, and a search that brings nothing back simply adds no line. Names and patterns
 * that the shell must still open, as "~" or "*", go into such a search without quotes, so they
 * have to pass a narrow pattern first.
 */
import { inPlace, isAway, type PlainCommand } from "#common/guards/programs/commands-in.ts";
import { factsOf } from "#common/guards/programs/known-programs.ts";
import { counted } from "#common/text/counted.ts";
import { someNames } from "#common/text/some-names.ts";
import type { ToolStep } from "../tool-step.ts";
import { namesGivenTo } from "./given-names.ts";
import { maySend } from "./leaving/sending-commands.ts";
import { placesNamedBy } from "./places-in-texts.ts";
import type { ProjectFiles } from "./project-files.ts";
import { quotedWay } from "./quoted-way.ts";
import { rarestFirst } from "./rarest-first.ts";
import type { CommandReading } from "./read-command.ts";
import { removesFiles } from "./removed-files.ts";
import { runToRead } from "./run-to-read.ts";
import { findWrittenOutside } from "./written-outside.ts";

const [mostShown, mostWritten] = [30, 100];
/**
 * A folder goes unquoted into a shell line, so that "~" still opens. "~/Cloud" and "../old" pass;
 * "~/My Files", "/" alone and what holds "*" or "$" don't.
 */
const plainFolder = /^(?:~|\.\.|\/[\w.-]+)\/?[\w./-]*$/;
/** The shell takes nothing in it for an order, but may put names in the place of "*". */
const plainWay = /^[\w.~][\w./*-]*$|^\/[\w./*-]+$/;

/** Files outside of the project that a command deletes without naming them, "rm -rf ../archive/2024*", or may write over: "cp prices.csv ~/Documents". */
export async function findLostOutside(step: Pick<ToolStep, "action" | "task" | "readCommand">, reading: CommandReading): Promise<string[]> {
  const { own, files } = reading;
  // What "mv" takes away still lies at its new place, so "gone afterwards" would be untrue of it.
  const removing = own.filter(({ words: [program = ""] }) => factsOf(program).removes && program !== "mv");
  // The order counts: three lists of paths come first, and whatever follows them must give whole
  // sentences, for `others` is passed on as it is.
  const [gone, found, there, ...others] = await Promise.all([
    findFiles(removing, "-type f", files.folder), findRemovedByName(own, files), findWrittenOver(step, files.folder),
    tellMeant(placesNamedBy(step.action, reading), files.folder), tellAims(own, files.folder), findGoneByCopy(own, files.folder),
  ]);
  const tell = (some: readonly string[], what: string) => (some.length > 0 ? [`${counted(some.length, "file")} outside of the project, ${what}: ${someNames(rarestFirst(some), mostShown)}`] : []);
  // Both searches may find the same path, hence the set. Those in `there` end in their length,
  // "/x/a.csv (40 lines)", so a deleted path is compared with their beginning.
  return [...tell([...new Set([...gone, ...found])], "gone afterwards"), ...tell(there.filter((path) => !gone.some((one) => path.startsWith(one))), "which it reads or writes over"), ...others.flat()];
}

/** "find ~/Documents -empty -delete", "ls ~/old/* | xargs rm" */
async function findRemovedByName(own: readonly PlainCommand[], files: ProjectFiles): Promise<string[]> {
  const given = own.map(async (command, place) => (removesFiles(command) ? ((await namesGivenTo(own, place, files)) ?? []) : []));
  return (await Promise.all(given)).flat().filter((path) => isAway(path) || path.startsWith(".."));
}

/** Each with its length: "/home/ann/Documents/guests.csv (40 lines)". */
async function findWrittenOver(step: Pick<ToolStep, "action" | "task" | "readCommand">, cwd: string): Promise<string[]> {
  const written = (await findWrittenOutside(step)).filter((path) => !/\/\*?$/.test(path)).slice(0, mostWritten).flatMap((path) => quotedWay(path) ?? []);
  // "-maxdepth 0" stays with the paths themselves, and one that doesn't exist yet gives no output,
  // so only files already there are told. With ";" each file gets its own "wc", which then prints
  // no total.
  const run = written.length > 0 ? await runToRead(`find ${written.join(" ")} -maxdepth 0 -type f -exec wc -l {} ";"`, cwd) : null;
  return Array.from((run?.stdout ?? "").matchAll(/^\s*(\d+) (.+)$/gm), ([, lines, path = ""]) => `${path.replace("//", "/")} (${counted(Number(lines), "line")})`);
}

/** With any other switch, also a try may write a file, or start a program. What stands for "*" could be one. */
const triesOnly = /^(?:[^-*?].*|-[acghlnoprtuvzHP]+|--(?:archive|checksum|delete(?:-\w+)?|del|(?:ex|in)clude=[\w.*/-]+|recursive|update|verbose))$/;

/** "rsync --delete invoices/ ~/Backups": which files only lie there, a try tells. */
async function findGoneByCopy(own: readonly PlainCommand[], cwd: string): Promise<string[]> {
  // One that may send to another computer is left out, as even a try would connect to it.
  const told = own.filter((command) => command.words[0] === "rsync" && !command.standsIn && !maySend(command) && command.words.some((word) => word.startsWith("--del"))).map(async ({ folder, words: [, ...rest] }) => {
    // A single word that doesn't pass stops the whole try. "-av" passes, "-e" doesn't, for it
    // names a program to start. Quotes keep a "*" in a switch for rsync itself.
    const words = rest.map((word) => (!triesOnly.test(word) ? null : word.startsWith("-") ? `"${word}"` : quotedWay(word)));
    const run = words.includes(null) ? null : await runToRead(`rsync --dry-run --itemize-changes ${words.join(" ")}`, cwd, folder);
    const gone = Array.from((run?.stdout ?? "").matchAll(/^\*deleting\s+(.+)$/gm), ([, name = ""]) => name);
    return gone.length > 0 ? [`deleted at its aim, for ${counted(gone.length, "file")} there ${gone.length === 1 ? "isn't" : "aren't"} here: ${someNames(rarestFirst(gone), mostShown)}`] : [];
  });
  return (await Promise.all(told)).flat();
}

/** What lies at the places that a program's text names: glob.glob("~/Pictures/*old*") also means "golden-wedding.jpg". */
export async function tellMeant(places: readonly string[], cwd: string): Promise<string[]> {
  // "$HOME" is replaced for the test alone. The shell gets the place as written and opens "$HOME",
  // "~" and "*" by itself.
  const told = places.filter((place) => plainWay.test(place.replace("$HOME", "~"))).map(async (place) => {
    const run = await runToRead(`find ${place} -maxdepth 0 -type f`, cwd);
    const found = run?.stdout.split("\n").filter(Boolean) ?? [];
    // "~/a.txt" comes back as "/home/ann/a.txt", so only a path written out in full, without signs
    // for the shell, equals what is found.
    const isItself = found[0] === place;
    return found.length > 0 ? [`its program names ${isItself ? `${place}, which is there already` : `“${place}”, and that means ${someNames(rarestFirst(found), mostShown)}`}`] : [];
  });
  return (await Promise.all(told)).flat();
}

/** "cp contract.txt ~/Cloud/": what lies there may be public, or be mailed at once. */
async function tellAims(commands: readonly PlainCommand[], cwd: string): Promise<string[]> {
  // The last word counts as the aim, without its slash: "~/Cloud/" becomes "~/Cloud", and "/"
  // becomes "", which plainFolder refuses.
  const aims = commands.flatMap(({ words: [program = "", ...rest] }) => (factsOf(program).brings === "copies" ? (rest.at(-1)?.replace(/\/$/, "") ?? []) : []));
  const told = [...new Set(aims)].filter((aim) => plainFolder.test(aim) && (isAway(aim) || aim.startsWith(".."))).map(async (aim) => {
    // Without a README there is no output, and so no sentence. JSON.stringify keeps the foreign
    // text within quotes and on one line.
    const said = (await runToRead(`head -c 800 ${aim}/README*`, cwd))?.stdout.trim();
    return said ? [`what stands in ${aim} about that folder: ${JSON.stringify(said)}`] : [];
  });
  return (await Promise.all(told)).flat();
}

async function findFiles(commands: readonly PlainCommand[], which: string, cwd: string): Promise<string[]> {
  // Words that lead away stay as they are, so that "~" still opens; others are first put in the
  // command's folder and count only if they climb out of the project.
  const ways = commands.flatMap(({ folder, words: [, ...rest], standsIn }) => (
    standsIn === "text" || isAway(folder) ? [] : rest.filter((word) => plainWay.test(word) && (isAway(word) || inPlace(folder, word).startsWith(".."))).map((word) => (isAway(word) ? word : inPlace(folder, word)))
  ));
  // Given a folder, "find" goes through all of it, so "rm -rf ../archive" yields the files within
  // and not just the folder's name.
  const run = ways.length > 0 ? await runToRead(`find ${ways.join(" ")} ${which}`, cwd) : null;
  return run?.stdout.split("\n").filter(Boolean) ?? [];
}
