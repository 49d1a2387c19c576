import type { CheckpointMode } from "./review-types.ts";

type ArchitectReviewLane = "off" | "surgical_api" | "docked_web_ai";

interface ReviewLaneFacts {
  /** The owner's choice: "auto", "off", "docked_web_ai" or "surgical_api". */
  seniorArchitectMode?: string;
  checkpointMode: CheckpointMode;
  isRemoteOrBorrowedTier2Session?: boolean;
  hasApiOrGatewayAvailable?: boolean;
  strictLocalOnlyMode?: boolean;
  /** The reviewing tool that the model has called itself. */
  explicitToolRequested?: string;
  hasOpenIdleWebAiTab?: boolean;
}

/** Who reviews the work at a checkpoint: a model over its API, a web AI in a docked tab, or nobody. */
export function chooseArchitectReviewLane(facts: ReviewLaneFacts): ArchitectReviewLane {
  const { seniorArchitectMode = "auto", explicitToolRequested, isRemoteOrBorrowedTier2Session: isRemote } = facts;
  const api = facts.hasApiOrGatewayAvailable === false || facts.strictLocalOnlyMode ? "off" : "surgical_api";
  const wanted = { consult_web_ai: "docked_web_ai", surgical_api_review: "surgical_api" }[explicitToolRequested ?? ""] ?? seniorArchitectMode;
  if (wanted === "off") return "off";
  if (wanted === "docked_web_ai") return isRemote ? api : "docked_web_ai";
  if (wanted === "surgical_api") return api;
  const hasWebAi = !isRemote && facts.hasOpenIdleWebAiTab;
  if (hasWebAi && (facts.checkpointMode === "plan_audit" || api === "off")) return "docked_web_ai";
  return api;
}
