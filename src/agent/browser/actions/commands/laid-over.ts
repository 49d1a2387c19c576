/*
 * Tells in sentences what goes or comes in the project when commands copy or unpack files over it.
 * Each command first becomes arrivals, whose names are already placed under the command's aim, so
 * that they can be compared with the project's own names. From the same arrivals come the
 * sentences on replaced files, links, unread files and lost history, while collisions of new names
 * are told from the commands alone. Sources outside the project are listed by a command that only
 * reads.
 */
import { aimOfUnzip, unpacks, unpacksByProgram } from "#common/guards/programs/brings-files.ts";
import { inPlace, isAway, type PlainCommand } from "#common/guards/programs/commands-in.ts";
import { factsOf } from "#common/guards/programs/known-programs.ts";
import { counted } from "#common/text/counted.ts";
import { escapePattern } from "#common/text/escape-pattern.ts";
import { someNames } from "#common/text/some-names.ts";
import { tellLostHistory } from "./lost-history.ts";
import { archive, linksPackedIn, namesPackedIn, plainPath } from "./packed-files.ts";
import type { ProjectFiles } from "./project-files.ts";
import { rarestFirst } from "./rarest-first.ts";
import { findUnkept } from "./removed-files.ts";
import { runToRead } from "./run-to-read.ts";

interface Arrival {
  /** What brings them, and the names that they get in the project. */
  from: string;
  names: readonly string[];
  links?: readonly string[];
  /** Nobody can have read them here. */
  isUnread?: boolean;
}

const mostShown = 20;

/** Files that go because others come under their names: "tar xzf photos.tar.gz" and "cp -r photos/. ." don't say which. */
export async function findLaidOver(commands: readonly PlainCommand[], files: ProjectFiles): Promise<string[]> {
  const arrivals = await Promise.all(commands.map(async (command) => [...(await copiedBy(command, files)), ...(await unpackedBy(command, files))]));
  const told = arrivals.flat().map(async ({ from, names }) => {
    // Only names that the project has already can be replaced; the others just arrive.
    const gone = rarestFirst([...new Set(names)].filter((name) => files.has(name)));
    const unkept = await findUnkept(gone, files.folder);
    // Only the first 20 are read for their number of lines, and the rest are named without one.
    // The end is trimmed first, so that "a\nb\n" counts as 2 lines and not 3.
    const lines = new Map((await files.read(gone.slice(0, mostShown))).map(({ path, text }) => [path, ` (${counted(text.trimEnd().split("\n").length, "line")})`]));
    return gone.length > 0 ? [...unkept, `${counted(gone.length, "file")} of the project, in place of which ${from} puts its own: ${someNames(gone.map((name) => name + (lines.get(name) ?? "")), mostShown)}`] : [];
  });
  const linked = arrivals.flat().flatMap(({ from, links = [] }) => (links.length > 0 ? [`${from} also puts links there: ${someNames(links, mostShown)}`] : []));
  const unread = arrivals.flat().flatMap(({ from, names, isUnread }) => (isUnread && names.length > 0 ? [`${from} brings ${counted(names.length, "file")}, which nobody has read here: ${someNames(rarestFirst(names), mostShown)}`] : []));
  const lost = await tellLostHistory([], files.folder, arrivals.flat().flatMap(({ names }) => names));
  return [...new Set([...(await Promise.all(told)).flat(), ...linked, ...unread, ...lost, ...commands.flatMap(tellCollisions)])];
}

async function copiedBy({ folder, words: [program = "", ...rest] }: PlainCommand, files: ProjectFiles): Promise<Arrival[]> {
  if (factsOf(program).brings !== "copies") return [];
  // The last operand is the aim and those before it are sources, so a command with a single
  // operand brings nothing.
  const operands = rest.filter((word) => !word.startsWith("-"));
  const aim = inPlace(folder, operands.at(-1) ?? "");
  return Promise.all(operands.slice(0, -1).map(async (source) => {
    const isInside = source.endsWith("/.") || (program === "rsync" && source.endsWith("/"));
    const path = inPlace(folder, source);
    // A star stays within one folder, and the ending lets a folder stand for all that lies in it:
    // "photos" matches "photos/a.png", but not "photos2/a.png".
    const matching = new RegExp(`^${path.split(/\*+/).map(escapePattern).join("[^/]*")}(?:/|$)`);
    // "cp .env.example .env"
    if (files.has(aim)) return { from: source, names: [aim] };
    // Cuts off what the copy doesn't take along. "cp -r img/cups pub" starts at 4, so
    // "img/cups/a.png" arrives as "pub/cups/a.png"; with "img/cups/." it starts at 9, and the file
    // arrives as "pub/a.png".
    const start = isInside ? path.length + 1 : path.lastIndexOf("/") + 1;
    const known = files.names.filter((name) => matching.test(name));
    const isOutside = known.length === 0 && (isAway(source) || path.startsWith("../"));
    const names = isOutside ? await namesFromOutside(isAway(source) ? source : path + (isInside ? "/." : ""), files) : known.map((name) => name.slice(start));
    return { from: source, names: names.map((name) => inPlace(aim, name)) };
  }));
}

async function unpackedBy(command: PlainCommand, files: ProjectFiles): Promise<Arrival[]> {
  const { folder, words: [program = "", ...rest] } = command;
  if (!unpacks(command) && !(factsOf(program).interprets && unpacksByProgram.test(rest.join(" ")))) return [];
  const aim = inPlace(folder, aimOfUnzip(command));
  const [, skipped = "0"] = /--strip(?:-components)?[= ](\d+)/.exec(rest.join(" ")) ?? [];
  // Splitting at quotes and brackets also finds an archive that is named within the text of a
  // program, as in "python -c".
  const packed = rest.flatMap((word) => word.split(/["'()\s]+/)).filter((word) => archive.test(word)).flatMap((word) => {
    // "-C photos" says only where to, and the archive may be seen from another folder.
    const last = files.names.filter((name) => name.split("/").at(-1) === word.split("/").at(-1));
    // The command's own folder goes first, then the project's. A file elsewhere with the same last
    // name counts only if it is the only one, since two would leave open which is meant.
    const ofProject = [inPlace(folder, word), inPlace(word), ...(last.length === 1 ? last : [])].find((path) => files.has(path) && plainPath.test(path));
    return ofProject ?? (/^(?:~\/|\/)[\w./ -]+$/.test(word) ? word.replace(/^~/, "$HOME") : []);
  });
  return Promise.all(packed.map(async (path) => {
    const [names, links] = await Promise.all([namesPackedIn(path, files.folder), linksPackedIn(path, files.folder)]);
    // As many leading folders fall away as the command skips: with 1, "tea/img/a.png" arrives as
    // "img/a.png". An archive that isn't among the project's files makes the arrival unread.
    return { from: path.replace("$HOME", "~"), links, isUnread: !files.has(path), names: names.map((name) => inPlace(aim, inPlace(name).split("/").slice(Number(skipped)).join("/"))) };
  }));
}

/**
 * Lets no quote, backtick or further "$" through, because the path is put between double quotes in
 * a shell line.
 */
const outsidePath = /^(?:\$HOME)?[\w./ -]+$/;

/** The names that files get here which lie in none of the owner's projects: "cp -r ~/Downloads/tea/. ." */
async function namesFromOutside(source: string, { folder }: ProjectFiles): Promise<string[]> {
  const way = source.replace(/^~(?=\/)/, "$HOME").replace(/\/\*$/, "/.");
  const name = way.split("/").filter(Boolean).at(-1) ?? "";
  if (!outsidePath.test(way)) return [];
  const listed = await runToRead(`cd "${way}" && find . -type f`, folder);
  // Where the source is a single file, "cd" fails, and the file's own name is the answer.
  return listed?.exitCode === 0 ? listed.stdout.split("\n").filter(Boolean).map((file) => inPlace(name, file)) : [name];
}

/** "for f in *.png; do mv $f $(date -r $f).png; done" */
function tellCollisions({ words: [program = "", ...rest], standsIn }: PlainCommand): string[] {
  const isUnclear = /\$/.test(rest.at(-1) ?? "") && !standsIn && /^(?:cp|mv)$/.test(program);
  // With -b, -i, -n or their long forms, the program keeps a copy, asks or skips, so there is
  // nothing to tell.
  return isUnclear && !rest.some((word) => /^(?:-\w*[bin]|--(?:backup|interactive|no-clobber|update).*)$/.test(word)) ? [`where two get the same new name, or one that is there already, ${program} leaves only the last one`] : [];
}
