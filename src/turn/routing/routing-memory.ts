/*
 * Remembers whom the owner chose for a message, and finds that choice again for a similar one.
 * Each correction goes into a stored list first and then into the shell's search index, which
 * takes over what the list has dropped. Recall asks the index first and compares words with the
 * list where that gives nothing. The list alone is enough: without a shell, or when it fails,
 * recording and recall still work.
 */
import { z } from "zod";
import { createId } from "#common/ids.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { storedList } from "#platform/storage/stored-list.ts";
import type { RouteTarget } from "./route-request.ts";

/**
 * Checks the entries of the list as well as the metadata that comes back from the index. An
 * indexed entry that lacks a newly required field no longer parses, and recall then turns to the
 * list.
 */
const correctionSchema = z.object({
  id: z.string(),
  promptSnippet: z.string(),
  chosenTarget: z.enum(["vyra_local", "docked_ide"]),
  platformKind: z.string(),
  localOnly: z.literal(true),
  recordedAt: z.number(),
});

/** Whom the owner chose for a message. It stays on this device. */
export type RoutingCorrection = z.infer<typeof correctionSchema>;

const recallScope = "local_routing_corrections";
const mostCorrections = 80;
/**
 * Cuts both the recorded message and the one looked up, so that the same long message is compared
 * over the same length.
 */
const snippetLength = 320;

const corrections = storedList({
  key: "daravor_router_memory_v1",
  schema: correctionSchema,
  idOf: ({ id }) => id,
  // The newest first: ids begin with the time, and rise within a millisecond too.
  compare: (one, other) => (one.id > other.id ? -1 : 1),
});

export async function recordRoutingCorrection(
  { promptText, chosenTarget, platformKind }: { promptText: string; chosenTarget: RouteTarget; platformKind: string },
): Promise<RoutingCorrection> {
  const correction: RoutingCorrection = {
    id: createId("rc"),
    promptSnippet: firstCharacters(promptText.trim(), snippetLength),
    chosenTarget,
    platformKind,
    localOnly: true,
    recordedAt: Date.now(),
  };
  // Compares what is left after trimming and cutting: two messages with the same first 320
  // characters count as one, and the newer choice replaces the older.
  const isOther = ({ promptSnippet }: RoutingCorrection) => promptSnippet !== correction.promptSnippet;
  // Has to be read before the update, or there would be no telling which entries it pushes out.
  const before = corrections.getState();
  // With 80 entries, a new message makes 81 and the last one drops out. A message that is already
  // among them takes its old entry's place, and none is lost besides.
  corrections.update((all) => [correction, ...all.filter(isOther)].slice(0, mostCorrections));
  const kept = new Set(corrections.getState().map(({ id }) => id));
  // Outdated is what was there before and isn't now, whether replaced or pushed out. A failing
  // shell is ignored, since the list has the choice already.
  await storeInShell(correction, before.filter(({ id }) => !kept.has(id))).catch(() => null);
  return correction;
}

/** What the owner has chosen before for the same message would be found as well as this. */
async function storeInShell(correction: RoutingCorrection, outdated: readonly RoutingCorrection[]): Promise<void> {
  const shell = getShellBridge();
  await shell?.invoke("recall:fts5-upsert", {
    docId: correction.id,
    scope: recallScope,
    title: `${correction.chosenTarget} (${correction.platformKind})`,
    body: correction.promptSnippet,
    metadataJson: JSON.stringify(correction),
    timestampMs: correction.recordedAt,
  });
  for (const { id } of outdated) await shell?.invoke("recall:fts5-delete", { docId: id });
}

/** What the owner chose for the message most like this one. */
export async function recallRoutingCorrection(text: string): Promise<RoutingCorrection | null> {
  const query = firstCharacters(text.trim().toLowerCase(), snippetLength);
  // Too short to be like anything: "yes" has three characters and ends here.
  if (query.length < 4) return null;
  return (await searchShell(query)) ?? searchStored(query);
}

async function searchShell(query: string): Promise<RoutingCorrection | null> {
  try {
    const search = { query: firstCharacters(query, 120), scopeFilter: recallScope, limit: 3 };
    const found = await getShellBridge()?.invoke("recall:fts5-search", search);
    // Without a shell or a hit, "null" is parsed, the schema refuses it, and the catch below turns
    // that into null.
    return correctionSchema.parse(JSON.parse(found?.hits[0]?.metadataJson ?? "null"));
  } catch {
    return null;
  }
}

function searchStored(query: string): RoutingCorrection | null {
  // Words of fewer than three letters or digits don't count. If none is left, the overlap is 0 /
  // 0, which is NaN and passes no comparison, so the result is null.
  const words = query.match(/[\p{L}\p{N}]{3,}/gu) ?? [];
  let best: RoutingCorrection | null = null;
  let bestOverlap = 0;
  for (const correction of corrections.getState()) {
    const snippet = correction.promptSnippet.toLowerCase();
    const overlap = words.filter((word) => snippet.includes(word)).length / words.length;
    // For "run the tests again", a snippet "Run the tests" holds three of four words: 0.75. At
    // least half is needed, and a later entry must be strictly better, so the first of equals
    // stays.
    if (overlap >= 0.5 && overlap > bestOverlap) {
      best = correction;
      bestOverlap = overlap;
    }
  }
  return best;
}
