import { isAway } from "#common/guards/programs/commands-in.ts";
import { setNewest } from "#common/keep-newest.ts";
import { someNames } from "#common/text/some-names.ts";
import { inShort } from "../commands/files-in-short.ts";
import { readingOf } from "../commands/read-command.ts";
import { textShown } from "../commands/scripts-run.ts";
import type { ToolStep } from "../tool-step.ts";
import { arrivalsBeside, nameOfCommand, type Arrival } from "./arrivals.ts";

type Step = Pick<ToolStep, "action" | "task" | "readCommand">;

const [mostNamed, mostShown, mostKept] = [5, 3, 1000];
const longestShown = { head: 500, tail: 200 };
/** By command, the newest arrival that whoever looked at it last was told of. */
const toldOf = new Map<string, string>();

/**
 * Names the newest file of others that a command may come upon; "" where there is none. Its script is the same as before, but may read a whole folder,
 * and do what it does with each row that stands there by now.
 */
export async function newestArrivalFor(step: Step): Promise<string> {
  return (await readingOf(step)) ? ((await arrivalsBeside(step)).at(-1)?.id ?? "") : "";
}

export async function noteToldOf(step: Step, newest: string): Promise<void> {
  if (await readingOf(step)) setNewest(toldOf, await nameOfCommand(step), newest, mostKept);
}

/** What has come since somebody has looked at the command, or else in this chat. */
export async function tellArrivals(step: Step): Promise<string[]> {
  const reading = await readingOf(step);
  const since = reading ? await comeSince(step) : [];
  if (!reading || since.length === 0) return [];
  const { files } = reading;
  const seenFromHere = (path: string) => (path.startsWith(`${files.folder}/`) ? path.slice(files.folder.length + 1) : path);
  const told = since.map(({ files: paths, from }) => `${paths.length > 0 ? someNames(paths.map(seenFromHere), mostNamed) : "Some files"}, from ${from}`);
  const here = since.flatMap(({ files: paths }) => paths.map(seenFromHere)).filter((path) => !isAway(path));
  const shown = await files.read([...new Set(here)].slice(0, mostShown));
  return [
    `Others have written what has come here since, and it may read that, too, if it goes through a folder:\n${told.join("\n")}`,
    ...shown.map((file) => `${file.path}: ${inShort(textShown(file, files), longestShown)}`),
  ];
}

/** The newest first. */
async function comeSince(step: Step): Promise<Arrival[]> {
  const all = await arrivalsBeside(step);
  const last = toldOf.get(await nameOfCommand(step));
  const since = last === undefined ? all.filter(({ chatId }) => chatId === step.task.sessionId) : all.slice(all.findIndex(({ id }) => id === last) + 1);
  return since.toReversed().slice(0, mostNamed);
}
