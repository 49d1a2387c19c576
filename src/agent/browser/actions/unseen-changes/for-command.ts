import { isAway } from "#common/guards/programs/commands-in.ts";
import { setNewest } from "#common/keep-newest.ts";
import { someNames } from "#common/text/some-names.ts";
import { inShort } from "../commands/files-in-short.ts";
import { readingOf } from "../commands/read-command.ts";
import { textShown } from "../commands/scripts-run.ts";
import type { ToolStep } from "../tool-step.ts";
import { noteOthersChanges } from "./by-others-here.ts";
import { changesBeside, nameOfCommand, type UnseenChange } from "./unseen-changes.ts";

type Step = Pick<ToolStep, "action" | "task" | "readCommand">;

const [mostNamed, mostShown, mostKept] = [5, 3, 1000];
const longestShown = { head: 500, tail: 200 };
/** By command, the newest change that whoever looked at it last was told of. */
const toldOf = new Map<string, string>();

/**
 * Names the newest change that a command may come upon; "" where there is none. Its script is the same as before, but it may read a whole folder and do
 * what it does with each row that stands there by now, or publish on a branch called "live".
 */
export async function newestUnseenFor(step: Step): Promise<string> {
  await noteOthersChanges(step);
  return (await changesFor(step)).at(-1)?.id ?? "";
}

export async function noteToldOf(step: Step, newest: string): Promise<void> {
  if (await readingOf(step)) setNewest(toldOf, await nameOfCommand(step), newest, mostKept);
}

export async function tellUnseenChanges(step: Step): Promise<string[]> {
  const all = await changesFor(step);
  const steps = all.flatMap(({ step: done }) => done || []);
  return [
    ...(await tellOthersFiles(step, all)),
    ...(steps.length > 0 ? [`These steps have run here before, and nobody has looked at them. What it does may depend on them, as on a branch's name:\n${[...new Set(steps)].join("\n")}`] : []),
  ];
}

async function changesFor(step: Step): Promise<UnseenChange[]> {
  const { files } = (await readingOf(step)) ?? {};
  if (!files) return [];
  const own = await nameOfCommand(step);
  // A folder no longer counts once files lie there: who writes one makes its folder, too.
  const isFilled = (folder: string) => files.names.some((name) => `${files.folder}/${name}`.startsWith(`${folder}/`));
  return (await changesBeside(step)).filter(({ countsFor, step: done, files: folders }) => ["", files.folder, own].includes(countsFor) && !(done && folders.length > 0 && folders.every(isFilled)));
}

async function tellOthersFiles(step: Step, all: readonly UnseenChange[]): Promise<string[]> {
  const reading = await readingOf(step);
  const since = await comeSince(step, all);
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

/** Since somebody has looked at the command, or else in this chat. The newest first. */
async function comeSince(step: Step, all: readonly UnseenChange[]): Promise<UnseenChange[]> {
  const last = toldOf.get(await nameOfCommand(step));
  const since = last === undefined ? all.filter(({ chatId }) => chatId === step.task.sessionId) : all.slice(all.findIndex(({ id }) => id === last) + 1);
  return since.filter(({ from }) => from !== "").toReversed().slice(0, mostNamed);
}
