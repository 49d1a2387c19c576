/*
 * Rates a plan's text as low or elevated risk and decides whether it needs approval. The tier
 * comes from the text alone; the gate mode and an earlier approval affect only the second answer.
 */
import type { PlanHead } from "#common/plans/plan-record.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import type { PlanGateMode } from "../store/plan-types.ts";
import { parseBlueprintMarkdown } from "./parse-blueprint.ts";

type RiskGateDecision = Pick<PlanHead, "riskTier" | "requiresApproval">;

interface GatedPlan {
  markdown: string;
  gateMode?: PlanGateMode;
  /** By the owner. */
  explicitlyApproved?: boolean;
}

/** What changes data for good, moves money or reaches customers. */
const riskyWork = phrasePattern(
  "prisma migrate", "schema\\.prisma", "migrations?", "(?:alter|delete|drop|truncate)(?: (?!(?:button|for|from|in|of|on|to) )[\\w`-]+){0,3} (?:database|table)s?",
  "payroll", "tax filing", "file(?: \\w+){0,2} tax(?:es)?", "quickbooks", "stripe payouts?", "(?:ach|wire) transfers?",
  "wrangler deploy", "production deploy(?:ment)?", "deploy(?:ment|s)?(?: [^\\s.,;:]+){0,4} to production",
);

/** Whether the work on a plan waits for the owner. */
export function ratePlanRiskGate({ markdown, gateMode, explicitlyApproved }: GatedPlan): RiskGateDecision {
  const { newCount, modifyCount, deleteCount } = parseBlueprintMarkdown(markdown).fileImpactCounts;
  // One [DELETE] line is enough, while [NEW] and [MODIFY] lines count together: one of each makes
  // 2. The phrases are sought in the whole text, so a command inside a code fence raises the tier,
  // although impact marks there aren't counted.
  const isElevated = deleteCount > 0 || newCount + modifyCount >= 2 || riskyWork.test(markdown);
  // An approval or "auto_execute" ends the waiting even at elevated risk, and "plan_first" waits
  // even at low risk. With other modes, or none, the tier decides.
  const requiresApproval = !explicitlyApproved && gateMode !== "auto_execute" && (gateMode === "plan_first" || isElevated);
  return { riskTier: isElevated ? "elevated" : "low", requiresApproval };
}
