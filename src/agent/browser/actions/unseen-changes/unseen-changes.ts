import { z } from "zod";
import { createId } from "#common/ids.ts";
import { entriesOf } from "#common/stored/entries.ts";
import { sha256 } from "#common/text/sha256.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import type { ToolStep } from "../tool-step.ts";

const changeSchema = z.object({
  id: z.string(),
  /** By their whole paths; empty where nobody can tell which. */
  files: entriesOf(z.string()),
  /** Who has written them, or by which way they came; "" where no file of others came. */
  from: z.string(),
  /** "" where it counts for each chat alike. */
  chatId: z.string(),
  /** The command that has brought it; "" for none. */
  by: z.string(),
  /** By which the same change is known when it comes again; "" where each one is new. */
  origin: z.string(),
  /** The free step that has made it, as in "git switch -c live". Its `files` are the folders that it has made. */
  step: z.string().default(""),
  /** The project, or the command, for which alone it counts. */
  countsFor: z.string().default(""),
});

export type UnseenChange = z.infer<typeof changeSchema>;

/**
 * What may change the meaning of a command, though its own words and scripts are the same, and nobody has looked at it: the newest last. The next
 * command to come upon it may run in another window.
 */
const changes = storedRecord({ key: "daravor_arrived_files_v1", schema: entriesOf(changeSchema), initial: [] });
const mostKept = 200;

/** To be called with each file that is saved as somebody outside has written it, and with what else nobody has looked at. */
export function noteUnseenChange(change: Pick<UnseenChange, "files" | "from" | "chatId"> & Partial<UnseenChange>): void {
  const { by = "", origin = "", chatId } = change;
  // A build that runs after each change brings nothing new.
  if (origin && changes.getState().some((known) => known.by === by && known.origin === origin && known.chatId === chatId)) return;
  changes.update((known) => [...known, { id: createId("change"), by, origin, step: "", countsFor: "", ...change }].slice(-mostKept));
}

/** Without what the command has brought itself: whoever has looked at it knows that it does. */
export async function changesBeside(step: Pick<ToolStep, "action" | "task">): Promise<UnseenChange[]> {
  const own = await nameOfCommand(step);
  return changes.getState().filter(({ by }) => by !== own);
}

/** Each project has its own "deploy.sh". Secrets may stand in a command. */
export async function nameOfCommand({ action, task }: Pick<ToolStep, "action" | "task">): Promise<string> {
  return sha256(JSON.stringify([action, task.project?.path]));
}
