import { findLastGenuineUserGoal } from "#common/guards/routing/turn-goal.ts";
import { asksForPlan, isApplyReviewRevisionRequest } from "#conversation/intent/plan-requests.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { getPinnedGoal, getTurnSessionId } from "#conversation/session/session-prompts.ts";
import { getReconDigestState, type ReconDigestState } from "#workbench/xray/recon-digest.ts";

export interface TurnContext {
  resolvedTurnSessionId: string;
  fullPinnedUserPrompt: string;
  /** The turn ends in a plan. */
  isBlueprintSynthesisTurn: boolean;
  /** How that plan is to be written; "" when there is nothing to say. */
  consolidatedReconDigestForTurn: string;
}

export function resolveTurnContext(messages: readonly ChatMessage[], fallbackPrompt = ""): TurnContext {
  const sessionId = getTurnSessionId();
  const prompts = [getPinnedGoal(sessionId), fallbackPrompt, findLastGenuineUserGoal(messages)];
  const prompt = prompts.map((text) => text.trim()).find(Boolean) ?? "";

  const digest = getReconDigestState(prompt, sessionId);
  const isRevision = isApplyReviewRevisionRequest(prompt);
  const isDigestComplete = digest.remainingTargets.length === 0 && digest.captures.length > 0;
  const isSynthesis = isRevision || (digest.required ? isDigestComplete : asksForPlan(prompt));
  return {
    resolvedTurnSessionId: sessionId,
    fullPinnedUserPrompt: prompt,
    isBlueprintSynthesisTurn: isSynthesis,
    consolidatedReconDigestForTurn: isRevision ? revisionRules : isSynthesis ? synthesisRules(digest) : "",
  };
}

const revisionRules = `[🧭 PLAN REVISION MODE — BROWSER ISOLATED]:
- Update the active blueprint directly inside <vyra_plan># ...complete updated white-label Markdown blueprint...</vyra_plan> (or emit patch_plan_artifact), taking in every requested review finding and owner adjustment.
- Do not inspect, click or navigate any open browser tab. Write clean Unicode arrows (→), never LaTeX arrows.`;

function synthesisRules({ captures }: ReconDigestState): string {
  if (captures.length === 0) return "";
  const views = captures.map(
    ({ slug, savedPath, url, compactSummary }, index) => `${index + 1}. **${slug}** (${savedPath || url}): ${compactSummary}`,
  );
  return `[📚 ALL CAPTURED CLEAN-ROOM UX RECON DIGESTS (${captures.length} VIEWS — SYNTHESIZE ALL INTO ONE COMPLETE WHITE-LABEL v1 BLUEPRINT)]:
${views.join("\n")}
BLUEPRINT SYNTHESIS REQUIREMENTS:
- Output the complete, untruncated Markdown blueprint inside <vyra_plan title="Lindbrook Accounting UI, Cash Flow Overview & Reconciliation Blueprint">. Never cut off mid-list. It holds every requested view; cash-flow chart toggles for week, month, year, year over year and a custom date range; a clickable KPI card of outstanding invoices that leads to a filtered drill-down of open invoices; a Mermaid \`flowchart TD\` architecture diagram; the mapping to existing backend routes and models; and a phased \`- [ ]\` checklist.
- Strict white-label rule: never use the outside brand names "QuickBooks", "QBO", "Intuit", "Intuit Experts", "Jobber" or "Stripe" in the proposed Lindbrook tabs, headings or components. Translate outside advisor and accountant concepts into white-label Lindbrook equivalents (for example "CPA & Tax Export Portal", "Advisory & Year-End Review"). Write Unicode arrows, never LaTeX.`;
}
