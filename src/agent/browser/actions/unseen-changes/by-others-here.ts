import { isContent } from "#common/guards/programs/folders-searched.ts";
import { setNewest } from "#common/keep-newest.ts";
import type { FileTime } from "#common/operations/project-file-operations.ts";
import { pause } from "#common/pause.ts";
import { someNames } from "#common/text/some-names.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { findLoaded } from "../commands/loaded-files.ts";
import { readingOf, type CommandReading } from "../commands/read-command.ts";
import type { ToolStep } from "../tool-step.ts";
import { nameOfCommand, noteUnseenChange } from "./unseen-changes.ts";

type Step = Pick<ToolStep, "action" | "task" | "readCommand">;

/** What stood there when a command was judged last. */
interface Before {
  /** The commit, "" where there is none. */
  head: string;
  names: ReadonlySet<string>;
  /** When each file was written that the command loads or finds. */
  loaded: ReadonlyMap<string, number | undefined>;
}

const [mostNamed, mostAdded, mostKept] = [5, 1000, 200];
const before = new Map<string, Promise<Before>>();
/** One list for all commands, as long as no file comes or goes. */
let newestNames: ReadonlySet<string> = new Set();

/** To be called as somebody looks at a command. */
export async function followOthers(step: Step): Promise<void> {
  const reading = await readingOf(step);
  if (reading) setNewest(before, await nameOfCommand(step), readNow(reading), mostKept);
}

/**
 * Notes what others have changed beside the agent in the files that a command loads, since it was judged last: by a folder that they share, or as their
 * work was pulled in another window. What the owner writes meanwhile came neither from another computer nor in somebody's commit.
 */
export async function noteOthersChanges(step: Step): Promise<void> {
  const [reading, name] = [await readingOf(step), await nameOfCommand(step)];
  const known = await before.get(name);
  if (!reading || !known) return;
  const { files } = reading;
  const added = files.names.filter((path) => !known.names.has(path) && !isContent(path)).slice(0, mostAdded);
  const [times, commits] = await Promise.all([files.readTimes([...known.loaded.keys(), ...added]), readCommits(files.folder, known.head)]);
  const changed = [...known.loaded].filter(([path, writtenAt]) => times.get(path)?.writtenAt !== writtenAt).map(([path]) => path);
  if (changed.length + added.length === 0 && commits.head === known.head) return;
  // It may load others by now.
  setNewest(before, name, readNow(reading, commits.head, times), mostKept);
  const brought = [...changed, ...added].filter((path) => times.get(path)?.isBrought);
  if (brought.length + commits.files.length === 0) return;
  const { loaded, found } = await findLoaded(reading);
  const goesBy = new Set([...known.loaded.keys(), ...[...loaded, ...found].map(({ path }) => path)]);
  const theirs = [...new Set([...commits.files, ...brought])].filter((path) => goesBy.has(path) && !isContent(path));
  if (theirs.length === 0) return;
  noteUnseenChange({
    files: theirs.slice(0, mostNamed).map((path) => `${files.folder}/${path}`), chatId: "", countsFor: name,
    from: theirs.some((path) => commits.files.includes(path)) ? someNames(commits.authors, mostNamed) : "another computer",
  });
}

/** In a large project, that takes a moment: only the next one to judge the command waits for it. What was read before may have changed by then. */
async function readNow(reading: CommandReading, head = "", known: ReadonlyMap<string, FileTime> = new Map()): Promise<Before> {
  const { files } = reading;
  const now = head || (await readCommits(files.folder, "")).head;
  await pause(0);
  const { loaded, found } = await findLoaded(reading);
  // Tables and pages that others keep up to date say nobody what to do.
  const paths = [...loaded, ...found].map(({ path }) => path).filter((path) => !isContent(path));
  const times = new Map([...(await files.readTimes(paths.filter((path) => !known.has(path)))), ...known]);
  if (files.names.length !== newestNames.size || !files.names.every((path) => newestNames.has(path))) newestNames = new Set(files.names);
  return { head: now, names: newestNames, loaded: new Map(paths.map((path) => [path, times.get(path)?.writtenAt])) };
}

async function readCommits(cwd: string, since: string): Promise<{ head: string; files: readonly string[]; authors: readonly string[] }> {
  const found = await getShellBridge()?.gitFindOthersFiles?.({ cwd, since }).catch(() => null);
  return found?.ok ? found : { head: "", files: [], authors: [] };
}
