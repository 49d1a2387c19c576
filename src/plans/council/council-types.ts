import { z } from "zod";
import { entriesByName, entriesOf } from "#common/stored/entries.ts";
import { thinkingLevels, type ThinkingLevel } from "#models/clients/thinking-level.ts";

export const roleLenses = ["architecture", "security_dlp", "scale_cost", "ux_edge_cases"] as const;
export type RoleLens = (typeof roleLenses)[number];

/** Any other backend is a provider's id, called with the owner's own key. */
export type CouncilBackend = "local_ollama" | "lan_ollama" | "self_hosted_openai" | "web_ai" | "mcp_bridge" | (string & {});

/** One reviewer's seat. */
export interface CouncilTarget {
  /** "byok:claude", "web_ai:gemini", "lan_ollama:custom", "self_hosted:custom"; each local model has its own. */
  id: string;
  label: string;
  backend: CouncilBackend;
  modelId: string;
  contextWindowTokens?: number;
  /** The model is loaded for the review and leaves the memory right after it. */
  unloadAfterReview?: boolean;
  roleLens?: RoleLens;
  thinkingLevel?: ThinkingLevel;
}

/** What the owner chose in the studio of the council. The token of his own server is `councilServerToken` of the settings. */
export const reviewStudioPrefsSchema = z.object({
  mode: z.enum(["single", "council"]),
  selectedTargetIds: entriesOf(z.string()),
  targetThinkingLevels: entriesByName(z.enum(thinkingLevels)),
  targetRoleLenses: entriesByName(z.enum(roleLenses)),
  thinkingLevel: z.enum(thinkingLevels).optional(),
  autoSendToIde: z.boolean(),
  lanOllamaUrl: z.string(),
  lanOllamaModel: z.string(),
  selfHostedUrl: z.string(),
  selfHostedModel: z.string(),
});
export type ReviewStudioPrefs = z.infer<typeof reviewStudioPrefsSchema>;

export interface CouncilRunRequest {
  planSlug: string;
  companyEntityId: string;
  planTitle: string;
  planMarkdown: string;
  planFilePath?: string;
  /** In the order of their seats. */
  targets: readonly CouncilTarget[];
  autoSendToIde: boolean;
}

export interface CouncilLeg {
  targetId: string;
  label: string;
  modelId: string;
  roleLens: RoleLens;
  status: "waiting" | "waking_vram" | "running" | "done" | "error" | "cancelled" | "paused_for_login" | "skipped";
  durationMs?: number;
  error?: string;
  summary?: string;
  /** Plan or files were too long for this reviewer. */
  hasReadOnlyPart?: boolean;
}

export interface CouncilFinding {
  /** The owner's checks refer to it. */
  id: string;
  severity: "critical" | "high" | "medium" | "low";
  /** How many seats raised it. */
  agreementRatioLabel: string;
  sectionRef: string;
  trap: string;
  whyItBreaks?: string;
  concreteFix: string;
  verificationStep?: string;
  codeOrSpecSnippet?: string;
  /** How other seats see it. */
  disagreementNote?: string;
}

export interface CouncilComparisonRow {
  aspect: string;
  currentPlan: string;
  recommended: string;
  impact: string;
}

/** What one seat answered. */
export interface CouncilLegResult {
  targetId: string;
  modelId: string;
  roleLens: RoleLens;
  verdict?: CouncilRun["verdict"];
  readinessScore?: number;
  summary?: string;
  logicBlueprintMarkdown?: string;
  mermaidDiagram?: string;
  comparisonRows: CouncilComparisonRow[];
  strengths: string[];
  findings: CouncilFinding[];
}

/** One council on one plan. It stands in the chat, as `planReviewCouncil` of a message. */
export interface CouncilRun {
  planTitle: string;
  planSlug: string;
  companyEntityId: string;
  /** The project whose files the reviewers read, and which gets archive and hand-off. */
  projectPath?: string;
  /** Counts the runs on this plan. */
  version: number;
  /** SHA-256 of the text that was reviewed. */
  planHash: string;
  status: "running" | "done" | "cancelled" | "error";
  verdict: "APPROVED" | "WARNINGS" | "CRITICAL";
  /** From 0 to 100. */
  readinessScore?: number;
  /** The plan was reviewed before and has changed since. */
  isReReview: boolean;
  legs: CouncilLeg[];
  findings: CouncilFinding[];
  executiveBrief: string;
  mermaidDiagram?: string;
  logicBlueprintMarkdown?: string;
  comparisonRows: CouncilComparisonRow[];
  strengths: string[];
  legResults: CouncilLegResult[];
  trainingEligible: boolean;
  startedAt: number;
}

/** A question of the owner's about a run, or a reviewer's answer. */
export interface ReviewFollowUpMessage {
  id: string;
  role: "user" | "assistant";
  content: string;
  reviewerLabel?: string;
  modelId?: string;
  durationMs?: number;
  timestamp: number;
  error?: string;
  /** The owner wants it in the hand-off. */
  pinnedToHandoff?: boolean;
}

/** What the owner made of a run. It stands beside the run, which may still change. */
export interface CouncilNotes {
  rejectedFindingIds: readonly string[];
  ownerNote: string;
  followUps: readonly ReviewFollowUpMessage[];
}
