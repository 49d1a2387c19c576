import { z } from "zod";
import type { ArgumentSchemas } from "./operation-types.ts";

/** A chat as the archive sees it: whole as the page gave it, keyed by its id. */
const archivedSessionSchema = z.looseObject({ id: z.string().min(1), updatedAt: z.number().optional() });
export type ArchivedSession = z.infer<typeof archivedSessionSchema>;

export interface ChatArchiveOperations {
  /** All archived chats, newest first. */
  chatArchiveLoadSessions(): Promise<ArchivedSession[]>;
  /** Adds or replaces the given chats; the others stay, and so does a chat that is stored in a newer state. */
  chatArchiveSaveSessions(sessions: ArchivedSession[]): Promise<void>;
}

export const chatArchiveArguments: ArgumentSchemas<ChatArchiveOperations> = {
  chatArchiveLoadSessions: z.tuple([]),
  chatArchiveSaveSessions: z.tuple([z.array(archivedSessionSchema)]),
};
