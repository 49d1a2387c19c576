import { z } from "zod";
import type { ArgumentSchemas } from "./operation-types.ts";

/** What the agent has learned and checked. */
export const lessonScope = "local_verified_lessons";

const documentSchema = z.object({
  docId: z.string().min(1),
  scope: z.string(),
  title: z.string(),
  body: z.string(),
  metadataJson: z.string().optional(),
  timestampMs: z.number().optional(),
});
const searchSchema = z.object({
  /** Finds texts that hold all words, the last one as a beginning; "OR" in capitals parts alternatives. */
  query: z.string(),
  /** Without one only lessons are searched, so that forgetting what was found takes nothing else. */
  scopeFilter: z.string().optional(),
  limit: z.number().int().positive().max(200).optional(),
});

type RecallDocument = z.infer<typeof documentSchema>;
type RecallSearch = z.infer<typeof searchSchema>;
export interface RecallHit {
  docId: string;
  scope: string;
  title: string;
  snippet: string;
  body: string;
  metadataJson: string;
}

/** The full-text recall store. Called by channel name: `bridge.invoke("recall:fts5-search", …)`. */
export interface RecallChannels {
  "recall:fts5-upsert"(document: RecallDocument): Promise<{ ok: boolean }>;
  "recall:fts5-search"(search: RecallSearch): Promise<{ ok: boolean; hits: RecallHit[] }>;
  "recall:fts5-delete"(request: { docId: string }): Promise<{ ok: boolean }>;
}

export const recallArguments: ArgumentSchemas<RecallChannels> = {
  "recall:fts5-upsert": z.tuple([documentSchema]),
  "recall:fts5-search": z.tuple([searchSchema]),
  "recall:fts5-delete": z.tuple([z.object({ docId: z.string() })]),
};
