/*
 * Gathers what whoever judges a command is told and shown of the files that leave by it. The
 * published, handed and pushed files become one list of paths, each is opened into parts, and the
 * parts are told as text or drawn as pictures. What is cut off by a limit, can't be opened or
 * isn't there yet is counted in a last sentence as seen by nobody. The limits therefore shorten
 * what is shown, but mostly not what is named as leaving.
 */
import { isAway, type PlainCommand } from "#common/guards/programs/commands-in.ts";
import { programName } from "#common/guards/programs/files-run.ts";
import { holdsOnlySecrets } from "#common/projects/env-files.ts";
import { hideEnvSecrets } from "#common/projects/env-secrets.ts";
import { hideSecrets } from "#common/projects/secrets/hidden-secrets.ts";
import { counted } from "#common/text/counted.ts";
import { someNames } from "#common/text/some-names.ts";
import type { RequestImage } from "#models/clients/request-messages.ts";
import type { FilePart } from "#platform/documents/file-parts.ts";
import { readBytes } from "#platform/documents/read-document.ts";
import { inShort } from "../files-in-short.ts";
import { rarestFirst } from "../rarest-first.ts";
import type { ProjectFiles } from "../project-files.ts";
import type { CommandReading } from "../read-command.ts";
import { runToRead } from "../run-to-read.ts";
import { findPushed } from "../taken-by-git.ts";
import { database } from "../unsaid-changes.ts";
import { drawPictures, onSheet } from "./draw-pictures.ts";
import { tellBundle } from "./git-bundle.ts";
import { findHanded } from "./handed-files.ts";
import type { Leaving } from "./leaving.ts";
import { findPublished } from "./published-files.ts";
import { readOutside } from "./read-outside.ts";

/** What whoever judges a command gets to know of the files that leave by it. */
interface ShownFiles {
  told: string[];
  pictures: readonly RequestImage[];
}

const [mostOpened, mostOutside, mostNamed, largest] = [300, 24, 30, 30_000_000];
const [longestText, longestTold] = [{ head: 1500, tail: 500 }, 8000];
/**
 * Keeps one answer for each reading, and lets it go together with the reading.
 */
const shown = new WeakMap<CommandReading, Promise<ShownFiles>>();

/** Each file that may leave is named by the command, told as a text, drawn, or said to be one that nobody here has seen. */
export function showLeaving(reading: CommandReading, { isSeeing }: { isSeeing: boolean }): Promise<ShownFiles> {
  const known = shown.get(reading) ?? readLeaving(reading, isSeeing);
  // The promise is kept, not its result, so a second call that comes while files are still being
  // read waits for the same work.
  shown.set(reading, known);
  return known;
}

async function readLeaving(reading: CommandReading, isSeeing: boolean): Promise<ShownFiles> {
  const { own, called, files } = reading;
  const leaving = await findLeaving(reading, [...own, ...called]);
  // The order matters for all limits below: what they cut off is the end of this list, so the
  // rarest are opened first.
  const paths = rarestFirst([...new Set(leaving.flatMap((one) => one.files))]);
  // Those outside are read piece by piece.
  const tooMany = new Set(paths.filter((path) => isOutside(path, files)).slice(mostOutside));
  // A path beyond the 24 outside becomes a part with only a name, which has neither text nor
  // picture and so ends up among the unread.
  const parts = (await Promise.all(paths.slice(0, mostOpened).map(async (path): Promise<FilePart[]> => (tooMany.has(path) ? [{ name: path }] : open(path, files))))).flat();
  // For a model that can't see, nothing is drawn, and the pictures are counted as unread further
  // down.
  const { images, drawn, undrawn } = await drawPictures(isSeeing ? parts : []);
  const { told, untold } = tellTexts(parts.filter(({ name, isPlain }) => !(isPlain && files.has(name))), files);
  // A text that lies open in the project is told elsewhere, or can be asked for.
  const isOpen = ({ name, isPlain }: FilePart) => isPlain && !isOutside(name, files) && paths.includes(name);
  // Five ways lead here: a file is only made later, a picture wasn't drawn, a text found no room,
  // a part has no content to show, or a path came after the first 300. Of these last ones, names
  // that look like programs are left out.
  const unread = [
    ...leaving.flatMap((one) => one.unread ?? []), ...undrawn, ...untold.filter((part) => !isOpen(part)).map(({ name }) => name),
    ...parts.filter(({ text, picture }) => text === undefined && !(picture && isSeeing)).map(({ name }) => name), ...paths.slice(mostOpened).filter((path) => !programName.test(path)),
  ];
  return {
    pictures: images,
    told: [
      ...new Set(leaving.map((one) => one.told).filter(Boolean)), ...told,
      ...(drawn.length > 0 ? [`only he has these pictures, which are shown in this order${images.length < drawn.length ? `, ${onSheet} on each` : ""}: ${drawn.join(", ")}`] : []),
      ...(unread.length > 0 ? [`${counted(unread.length, "file")} may leave this computer by it, and nobody here has seen what ${unread.length === 1 ? "it holds" : "they hold"}: ${someNames(rarestFirst(unread), mostNamed)}`] : []),
    ],
  };
}

function tellTexts(parts: readonly FilePart[], files: ProjectFiles): { told: string[]; untold: FilePart[] } {
  let room = longestTold;
  // A blank text is neither told nor untold, as there is nothing in it to show.
  const texts = parts.filter(({ text }) => text?.trim()).map((part) => ({ part, line: tellText(part, files) }));
  // Once a line doesn't fit, `room` stays below zero, so that no shorter one after it gets in.
  // Lines of 5000, 4000 and 100 leave 3000, -1000 and -1100: only the first is told. The slice
  // below relies on this, since it takes the told ones to be the first of the list.
  const told = texts.filter(({ line }) => (room -= line.length) >= 0);
  return { told: told.map(({ line }) => line), untold: texts.slice(told.length).map(({ part }) => part) };
}

async function findLeaving(reading: CommandReading, commands: readonly PlainCommand[]): Promise<Leaving[]> {
  const [published, handed, pushed] = await Promise.all([findPublished(reading), findHanded(reading), findPushed(commands, reading.files)]);
  return [...published, ...handed, { told: "", ...pushed }];
}

function isOutside(path: string, files: ProjectFiles): boolean {
  return isAway(path) || !files.isOfOwner(path);
}

async function open(path: string, files: ProjectFiles): Promise<FilePart[]> {
  const { folder } = files;
  // A database in the project is told by the names of its tables, without its bytes being read
  // here.
  if (database.test(path) && !isOutside(path, files)) return [await readTables(path, folder)];
  // A file that can't be read gives null and then a part with only its name, so it is still
  // reported, as unread.
  const bytes = await (isOutside(path, files) ? readOutside(path, folder) : readBytes(`${folder}/${path}`, largest)).catch(() => null);
  if (!bytes) return [{ name: path }];
  // A packed history has to be recognised before `partsOf`, so that the files in it are told in
  // place of the bundle's own parts.
  const history = await tellBundle(bytes, folder);
  const { partsOf } = await import("#platform/documents/file-parts.ts");
  return history ? [{ name: path, text: history }] : partsOf({ name: path, bytes });
}

async function readTables(path: string, cwd: string): Promise<FilePart> {
  // The path stands between double quotes in a shell line, so one with other characters isn't
  // asked about and counts as unread.
  const run = /^[\w./ -]+$/.test(path) ? await runToRead(`sqlite3 -safe -readonly "${path}" "pragma freelist_count" ".tables"`, cwd) : null;
  // The first word is the number of unused pages, the rest are tables: "0 cups orders" gives two
  // tables and no remark, while "3 cups orders" adds the one on deleted rows.
  const [pagesLeft = "0", ...tables] = run?.exitCode === 0 ? run.stdout.split(/\s+/).filter(Boolean) : [];
  const deleted = pagesLeft === "0" ? "" : ". What was deleted there can still be read in the file, until VACUUM takes it out";
  return { name: path, ...(tables.length > 0 && { text: `${counted(tables.length, "table")}: ${tables.join(", ")}${deleted}` }) };
}

function tellText({ name, text = "" }: FilePart, files: ProjectFiles): string {
  // Secrets are hidden before the text is shortened, since a cut through the middle of one could
  // keep it from being recognised.
  return `${name} holds: ${files.keepsSecrets(name) || holdsOnlySecrets(name, text) ? hideEnvSecrets(text) : inShort(hideSecrets(name, text).trim(), longestText)}`;
}
