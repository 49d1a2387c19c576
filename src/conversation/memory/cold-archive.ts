import type { ColdFilesRequest, ColdPageRequest, ColdSearchRequest, TaskCapsule } from "#common/operations/chat-archive-operations.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { shrinkAttachments } from "../saving/shrink-attachments.ts";
import type { ChatMessage } from "../session/chat-types.ts";
import { pageArchive } from "./page-archive.ts";

export interface ColdSearchHit {
  message: ChatMessage;
  score: number;
}
export interface ColdBatch {
  sessionId: string;
  messages: ChatMessage[];
  capsules: TaskCapsule[];
}

/** Where messages go that have left their chat's list. Its operations reject when the archive can't be used. */
export interface ColdArchive {
  append(batch: ColdBatch): Promise<{ appendedCount: number; totalColdCount: number }>;
  /** Oldest first. */
  loadPage(request: ColdPageRequest): Promise<{ messages: ChatMessage[]; hasMore: boolean; totalColdCount: number }>;
  search(request: ColdSearchRequest): Promise<{ hits: ColdSearchHit[]; capsules: TaskCapsule[]; totalColdCount: number }>;
  /** Oldest first. */
  getCapsules(request: { sessionId: string; companyEntityId?: string }): Promise<{ capsules: TaskCapsule[]; totalColdCount: number }>;
  /** The newest few messages that came with a file that the text names, oldest first. */
  findFiles(request: ColdFilesRequest): Promise<ChatMessage[]>;
}

/** The shell's archive, or the page's own where there is none. */
export function getColdArchive(): ColdArchive {
  const { chatColdAppend, chatColdLoadPage, chatColdSearch, chatColdGetCapsules, chatColdFindFiles } = getShellBridge() ?? {};
  if (!chatColdAppend || !chatColdLoadPage || !chatColdSearch) return pageArchive;
  return {
    append: async ({ sessionId, messages, capsules }) => {
      const small = messages.map((message) => ({ ...shrinkAttachments(message, { stored: 220_000, unstored: Infinity }) }));
      const answer = await chatColdAppend({ sessionId, messages: small, capsules });
      return { appendedCount: answer?.appendedCount ?? 0, totalColdCount: answer?.totalColdCount ?? 0 };
    },
    loadPage: async (request) => {
      const answer = await chatColdLoadPage(request);
      return { messages: listOf(answer?.messages), hasMore: Boolean(answer?.hasMore), totalColdCount: answer?.totalColdCount ?? 0 };
    },
    search: async (request) => {
      const answer = await chatColdSearch(request);
      return { hits: listOf(answer?.hits), capsules: listOf(answer?.capsules), totalColdCount: answer?.totalColdCount ?? 0 };
    },
    getCapsules: async (request) => {
      const answer = await chatColdGetCapsules?.(request);
      return { capsules: listOf(answer?.capsules), totalColdCount: answer?.totalColdCount ?? 0 };
    },
    findFiles: async (request) => listOf(await chatColdFindFiles?.(request)),
  };
}

/** The archive gives messages back as they were given to it. */
function listOf<Item>(answered: unknown): Item[] {
  return Array.isArray(answered) ? (answered as Item[]) : [];
}
