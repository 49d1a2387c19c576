import { counted } from "#common/text/counted.ts";
import { someNames } from "#common/text/some-names.ts";
import { rarestFirst } from "../rarest-first.ts";

/** Files that may leave this computer by a command. */
export interface Leaving {
  /** "" where the command itself names them. */
  told: string;
  /** Seen from the project, or by their whole path. */
  files: readonly string[];
  /** They don't stand here as they go. */
  unread?: readonly string[];
}

const mostShown = 30;

/** `isShort`: "mutt gets 2 files of the project: a.png, b.png". */
export function leaving(how: string, files: readonly string[], { isShort = false, where = " of the project" } = {}): Leaving[] {
  return files.length > 0 ? [{ told: `${how}${isShort ? "" : ":"} ${counted(files.length, "file")}${where}: ${someNames(rarestFirst(files), mostShown)}`, files }] : [];
}
