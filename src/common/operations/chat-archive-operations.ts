import { z } from "zod";
import type { ConversationMatch } from "../search/conversation-match.ts";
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
  /** The message behind which the new ones came: those that another window has saved there meanwhile stand between. */
  follows: z.string().optional(),
  isRemoved: z.boolean().optional(),
  /** All fields of a chat whose messages the window doesn't have: it begins none without any. */
  isClosed: z.boolean().optional(),
});
/**
 * What changed of a chat, so that windows never undo each other's changes: what isn't named stays
 * as it is, a field that is null goes. A whole chat is a change too.
 */
export type ArchivedChatChange = z.infer<typeof chatChangeSchema>;

interface ArchivedFacts {
  [field: string]: unknown;
  id: string;
  updatedAt?: number;
}

/** A chat as the archive gives it back. */
export interface ArchivedSession extends ArchivedFacts {
  messages: { [field: string]: unknown; id: string }[];
}

/** The same in the list of chats: one that has messages leaves them in the archive. */
export interface ArchivedListEntry extends ArchivedFacts {
  messages?: ArchivedSession["messages"];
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
const coldFilesSchema = z.object({ sessionId: z.string(), text: z.string() });

type ColdAppendRequest = z.infer<typeof coldAppendSchema>;
export type ColdPageRequest = z.infer<typeof coldPageSchema>;
export type ColdSearchRequest = z.infer<typeof coldSearchSchema>;
type ColdCapsulesRequest = z.infer<typeof coldCapsulesSchema>;
export type ColdFilesRequest = z.infer<typeof coldFilesSchema>;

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

/** Messages of other windows that stand before those that were saved now, and the order of all. */
export type MissedMessages = Required<Pick<ArchivedChatChange, "id" | "messages" | "messageOrder">>;

export interface SavedChatOperations {
  /** What is known of all chats beside their messages, newest first. */
  chatArchiveListSessions(): Promise<ArchivedListEntry[]>;
  /** These chats with their messages, or all of them, newest first. */
  chatArchiveLoadSessions(chatIds?: string[]): Promise<ArchivedSession[]>;
  /** Takes the changes, and remembers of which notes they are the last part. Names the chats whose changes it could not take. */
  chatArchiveSaveSessions(changes: ArchivedChatChange[], notes?: SavedNote[]): Promise<{ unknownChats: UnknownChat[]; missed?: MissedMessages[] }>;
  /** The last note of each of these windows that the archive has as a whole, with all before it. */
  chatArchiveFindSavedNotes(windowIds: string[]): Promise<SavedNote[]>;
}

const chatMatchSchema = z.object({ query: z.string(), chatIds: z.array(z.string()).optional() });
const messageSearchSchema = z.object({
  /** Those that hold most of them come first, then the newest. All messages where there are none. */
  texts: z.array(z.string()),
  from: z.number(),
  to: z.number(),
  chatIds: z.array(z.string()).optional(),
  limit: z.number().int().positive(),
});

export interface FoundMessage {
  chatId: string;
  message: { [field: string]: unknown; id: string; content: string; timestamp: number };
}

/** What stands in the chats, whether a window has opened them or not. */
export interface ChatSearchOperations {
  /** The message of each chat that has all words of the query. */
  chatArchiveMatchChats(request: z.infer<typeof chatMatchSchema>): Promise<({ chatId: string } & ConversationMatch)[]>;
  chatArchiveFindMessages(request: z.infer<typeof messageSearchSchema>): Promise<FoundMessage[]>;
  /** The chats in which the record of a message has this text. Those in the cold archive count only when asked for. */
  chatArchiveFindNaming(text: string, withCold?: boolean): Promise<string[]>;
}

/** The cold archive: messages that have left their chat's list, and what can be found among them. */
export interface ColdArchiveOperations {
  /** Moves messages there for good. */
  chatColdAppend(request: ColdAppendRequest): Promise<{ appendedCount: number; totalColdCount: number }>;
  chatColdLoadPage(request: ColdPageRequest): Promise<ColdPage>;
  chatColdSearch(request: ColdSearchRequest): Promise<ColdSearchAnswer>;
  /** Oldest first. */
  chatColdGetCapsules(request: ColdCapsulesRequest): Promise<{ capsules: TaskCapsule[]; totalColdCount: number }>;
  /** The newest few messages that came with a file that the text names, oldest first. */
  chatColdFindFiles(request: ColdFilesRequest): Promise<ColdMessage[]>;
}

export interface ChatArchiveOperations extends SavedChatOperations, ChatSearchOperations, ColdArchiveOperations {}

export const chatArchiveArguments: ArgumentSchemas<ChatArchiveOperations> = {
  chatArchiveListSessions: z.tuple([]),
  chatArchiveLoadSessions: z.tuple([z.array(z.string()).optional()]),
  chatArchiveSaveSessions: z.tuple([z.array(chatChangeSchema), z.array(savedNoteSchema).optional()]),
  chatArchiveFindSavedNotes: z.tuple([z.array(z.string())]),
  chatArchiveMatchChats: z.tuple([chatMatchSchema]),
  chatArchiveFindMessages: z.tuple([messageSearchSchema]),
  chatArchiveFindNaming: z.tuple([z.string(), z.boolean().optional()]),
  chatColdAppend: z.tuple([coldAppendSchema]),
  chatColdLoadPage: z.tuple([coldPageSchema]),
  chatColdSearch: z.tuple([coldSearchSchema]),
  chatColdGetCapsules: z.tuple([coldCapsulesSchema]),
  chatColdFindFiles: z.tuple([coldFilesSchema]),
};
