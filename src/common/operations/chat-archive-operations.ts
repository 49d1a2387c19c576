import { z } from "zod";
import type { ArgumentSchemas } from "./operation-types.ts";

const messageSchema = z.looseObject({ id: z.string().min(1) });

export const chatChangeSchema = z.looseObject({
  id: z.string().min(1),
  /** Only a change that names it begins a chat; any other one to an unknown chat comes too late, after its removal. */
  createdAt: z.number().optional(),
  updatedAt: z.number().optional(),
  /** The messages that are new or have changed. */
  messages: z.array(messageSchema).optional(),
  removedMessageIds: z.array(z.string()).optional(),
  /** The ids of all messages as they stand, when one came anywhere but at the end. */
  messageOrder: z.array(z.string()).optional(),
  isRemoved: z.boolean().optional(),
});
/**
 * What changed of a chat, so that windows never undo each other's changes: what isn't named stays
 * as it is, a field that is null goes. A whole chat is a change too.
 */
export type ArchivedChatChange = z.infer<typeof chatChangeSchema>;

/** A chat as the archive gives it back. */
export interface ArchivedSession {
  [field: string]: unknown;
  id: string;
  updatedAt?: number;
  messages: { [field: string]: unknown; id: string }[];
}

/** An old message, as far as the archive reads it. */
const coldMessageSchema = z.looseObject({
  id: z.string().min(1),
  role: z.string(),
  content: z.string(),
  timestamp: z.number(),
  missionDomainScope: z.string().optional(),
  companyEntityId: z.string().optional(),
});
export type ColdMessage = z.infer<typeof coldMessageSchema>;

/** What is left in view of a task whose messages were archived. */
const taskCapsuleSchema = z.object({
  missionId: z.string(),
  sessionId: z.string(),
  goalSummary: z.string(),
  /** "" for a task about no site in particular. */
  domainScope: z.string(),
  artifactPaths: z.array(z.string()),
  keyFacts: z.array(z.string()),
  finalSummarySnippet: z.string(),
  messageCount: z.number(),
  archivedAt: z.number(),
});
export type TaskCapsule = z.infer<typeof taskCapsuleSchema>;

const coldAppendSchema = z.object({
  sessionId: z.string(),
  messages: z.array(coldMessageSchema),
  capsules: z.array(taskCapsuleSchema),
});
const coldPageSchema = z.object({
  sessionId: z.string(),
  /** How many of the newest to leave out. */
  offset: z.number().int().nonnegative(),
  limit: z.number().int().positive(),
});
const coldSearchSchema = z.object({
  sessionId: z.string(),
  /** Leaves out what belongs to another company. */
  companyEntityId: z.string().optional(),
  query: z.string(),
  excludedDomains: z.array(z.string()).optional(),
  targetDomainHint: z.string().optional(),
  limit: z.number().optional(),
});
const coldCapsulesSchema = z.object({ sessionId: z.string(), companyEntityId: z.string().optional() });

type ColdAppendRequest = z.infer<typeof coldAppendSchema>;
export type ColdPageRequest = z.infer<typeof coldPageSchema>;
export type ColdSearchRequest = z.infer<typeof coldSearchSchema>;
type ColdCapsulesRequest = z.infer<typeof coldCapsulesSchema>;

interface ColdPage {
  /** Oldest first. */
  messages: ColdMessage[];
  hasMore: boolean;
  totalColdCount: number;
}
export interface ColdSearchAnswer {
  /** Best first. */
  hits: { message: ColdMessage; score: number }[];
  /** Those that the query is about, oldest first. */
  capsules: TaskCapsule[];
  totalColdCount: number;
}

const savedNoteSchema = z.object({ windowId: z.string(), number: z.number() });
/** A window notes in the page's store what it has still to save, and counts its notes. */
export type SavedNote = z.infer<typeof savedNoteSchema>;

/** A chat that a change was meant for, and that the archive doesn't have. */
export interface UnknownChat {
  id: string;
  /** The owner has deleted it. Otherwise the archive has lost it. */
  isRemoved: boolean;
}

export interface SavedChatOperations {
  /** All chats with their messages, newest first. */
  chatArchiveLoadSessions(): Promise<ArchivedSession[]>;
  /** Takes the changes, and remembers of which notes they are the last part. Names the chats whose changes it could not take. */
  chatArchiveSaveSessions(changes: ArchivedChatChange[], notes?: SavedNote[]): Promise<{ unknownChats: UnknownChat[] }>;
  /** The last note of each of these windows that the archive has as a whole, with all before it. */
  chatArchiveFindSavedNotes(windowIds: string[]): Promise<SavedNote[]>;
}

/** The cold archive: messages that have left their chat's list, and what can be found among them. */
export interface ColdArchiveOperations {
  /** Moves messages there for good. */
  chatColdAppend(request: ColdAppendRequest): Promise<{ appendedCount: number; totalColdCount: number }>;
  chatColdLoadPage(request: ColdPageRequest): Promise<ColdPage>;
  chatColdSearch(request: ColdSearchRequest): Promise<ColdSearchAnswer>;
  /** Oldest first. */
  chatColdGetCapsules(request: ColdCapsulesRequest): Promise<{ capsules: TaskCapsule[]; totalColdCount: number }>;
}

export interface ChatArchiveOperations extends SavedChatOperations, ColdArchiveOperations {}

export const chatArchiveArguments: ArgumentSchemas<ChatArchiveOperations> = {
  chatArchiveLoadSessions: z.tuple([]),
  chatArchiveSaveSessions: z.tuple([z.array(chatChangeSchema), z.array(savedNoteSchema).optional()]),
  chatArchiveFindSavedNotes: z.tuple([z.array(z.string())]),
  chatColdAppend: z.tuple([coldAppendSchema]),
  chatColdLoadPage: z.tuple([coldPageSchema]),
  chatColdSearch: z.tuple([coldSearchSchema]),
  chatColdGetCapsules: z.tuple([coldCapsulesSchema]),
};
