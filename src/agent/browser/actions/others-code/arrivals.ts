import { z } from "zod";
import { createId } from "#common/ids.ts";
import { entriesOf } from "#common/stored/entries.ts";
import { sha256 } from "#common/text/sha256.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import type { ToolStep } from "../tool-step.ts";

const arrivalSchema = z.object({
  id: z.string(),
  /** By their whole paths; empty where nobody can tell which. */
  files: entriesOf(z.string()),
  from: z.string(),
  chatId: z.string(),
  /** The command that has brought it; "" for none. */
  by: z.string(),
  /** Of a command that isn't known to fetch anything: the earlier arrival of which it may have made this, or else its own name. */
  origin: z.string(),
});

export type Arrival = z.infer<typeof arrivalSchema>;

/** What others have written, and the agent has brought onto this computer, the newest last. The next one to read it may work in another window. */
const arrivals = storedRecord({ key: "daravor_arrived_files_v1", schema: entriesOf(arrivalSchema), initial: [] });
const mostKept = 50;

/** To be called with each file that is saved as somebody outside has written it. */
export function noteArrival(arrival: Pick<Arrival, "files" | "from" | "chatId"> & Partial<Arrival>): void {
  const { by = "", origin = "", chatId } = arrival;
  // A build that runs after each change brings nothing new.
  if (origin && arrivals.getState().some((known) => known.by === by && known.origin === origin && known.chatId === chatId)) return;
  arrivals.update((known) => [...known, { id: createId("arrival"), by, origin, ...arrival }].slice(-mostKept));
}

/** Without what the command has brought itself: whoever has looked at it knows that it does. */
export async function arrivalsBeside(step: Pick<ToolStep, "action" | "task">): Promise<Arrival[]> {
  const own = await nameOfCommand(step);
  return arrivals.getState().filter(({ by }) => by !== own);
}

/** Each project has its own "deploy.sh". Secrets may stand in a command. */
export async function nameOfCommand({ action, task }: Pick<ToolStep, "action" | "task">): Promise<string> {
  return sha256(JSON.stringify([action, task.project?.path]));
}
