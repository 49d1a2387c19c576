import type { TaskCapsule } from "../operations/chat-archive-operations.ts";
import { rankMessages, type RankingRequest } from "./rank-messages.ts";

const mostCapsules = 3;

/** The archived tasks that a query is about, oldest first. An empty query is about the newest. */
export function findCapsules(
  capsules: readonly TaskCapsule[],
  { query, ...request }: RankingRequest & { query: string },
): TaskCapsule[] {
  const texts = capsules.map((capsule) => ({
    role: "system",
    content: [capsule.goalSummary, capsule.finalSummarySnippet, ...capsule.keyFacts, ...capsule.artifactPaths].join(" "),
    timestamp: capsule.archivedAt,
    missionDomainScope: capsule.domainScope,
    capsule,
  }));
  const found = rankMessages(texts, query, { ...request, limit: mostCapsules });
  return found.map(({ message }) => message.capsule).toSorted((one, other) => one.archivedAt - other.archivedAt);
}
