/*
 * Settles for one turn which chat it belongs to, what the owner asked, and whether it ends in a
 * plan. The session id comes first, because the pinned goal and the digest of captured pages are
 * both looked up by it. Prompt and digest then decide on the plan, and that decision picks the
 * writing rules: those for a revision, those for a synthesis of captured pages, or none.
 */
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { asksForPlan, isApplyReviewRevisionRequest } from "#conversation/intent/plan-requests.ts";
import { wrapUntrustedExternalData } from "#conversation/limits/untrusted-data.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { getPinnedGoal, getTurnSessionId } from "#conversation/session/session-prompts.ts";
import { findLastGenuineUserGoal } from "#conversation/session/turn-goal.ts";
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
  // The order is the precedence: pinned goal, then the caller's fallback, then the last genuine
  // message of the owner.
  const prompts = [getPinnedGoal(sessionId), fallbackPrompt, findLastGenuineUserGoal(messages)];
  // Trimming comes before the choice, so a pin of mere spaces doesn't hide the next candidate: "
  // ", "" and "Buy milk" give "Buy milk".
  const prompt = prompts.map((text) => text.trim()).find(Boolean) ?? "";

  const digest = getReconDigestState(prompt, sessionId);
  const isRevision = isApplyReviewRevisionRequest(prompt);
  // Nothing remaining isn't enough: with 0 targets left and 0 captures, no page has been seen that
  // a plan could rest on.
  const isDigestComplete = digest.remainingTargets.length === 0 && digest.captures.length > 0;
  // Where captures are required, the wording of the prompt doesn't count: with one target left the
  // turn ends in no plan, even if the owner asks for one. A revision waits for no captures.
  const isSynthesis = isRevision || (digest.required ? isDigestComplete : asksForPlan(prompt));
  return {
    resolvedTurnSessionId: sessionId,
    fullPinnedUserPrompt: prompt,
    isBlueprintSynthesisTurn: isSynthesis,
    consolidatedReconDigestForTurn: isRevision ? revisionRules : isSynthesis ? synthesisRules(digest, prompt, sessionId) : "",
  };
}

/**
 * This and the constants below are read only when a turn is resolved, so they may stand beneath
 * the function, as long as nothing calls it while the module loads.
 */
const revisionRules = `[🧭 PLAN REVISION MODE — BROWSER ISOLATED]:
- Update the active blueprint directly inside <vyra_plan># ...complete updated white-label Markdown blueprint...</vyra_plan> (or emit patch_plan_artifact), taking in every requested review finding and owner adjustment. What you leave out comes back, unless he wants it gone: <vyra_plan allowSectionRemovals="true">.
- Do not inspect, click or navigate any open browser tab, unless he wants something in the plan that stands there. Write clean Unicode arrows (→), never LaTeX arrows.`;

const accounting = phrasePattern("quickbooks", "qbo", "intuit", "accounting", "bookkeeping", "cash flow", "bank transactions?", "chart of accounts");

function synthesisRules({ captures }: ReconDigestState, prompt: string, sessionId: string): string {
  // A plan can be asked for without any captured page. The turn still counts as a synthesis, but
  // gets no rules.
  if (captures.length === 0) return "";
  const views = captures.map(({ slug, url, compactSummary }, index) => `${index + 1}. **${slug}** (${url}): ${compactSummary}`).join("\n");
  // The captured views count as well as the prompt: a summary that mentions "cash flow" brings in
  // the accounting rules though the owner never said it.
  const isAccounting = accounting.test(`${prompt}\n${views}`);
  // The summaries stem from inspected pages, so they are wrapped as outside data. The heading and
  // the requirements stay outside the wrapping, as they are the program's own instructions.
  const digest = wrapUntrustedExternalData({ rawText: views, sourceLabel: "inspected pages", sessionId, nonceOverride: "recon", recordTaint: false });
  return `[📚 ALL CAPTURED CLEAN-ROOM UX RECON DIGESTS (${captures.length} VIEWS — SYNTHESIZE ALL INTO ONE COMPLETE WHITE-LABEL v1 BLUEPRINT)]:
${digest.wrappedText}
BLUEPRINT SYNTHESIS REQUIREMENTS:
${isAccounting ? accountingRules : generalRules}`;
}

const accountingRules = `- Output the complete, untruncated Markdown blueprint inside <vyra_plan title="Lindbrook Accounting UI, Cash Flow Overview & Reconciliation Blueprint">. Never cut off mid-list. It holds every requested view; cash-flow chart toggles for week, month, year, year over year and a custom date range; a clickable KPI card of outstanding invoices that leads to a filtered drill-down of open invoices; a Mermaid \`flowchart TD\` architecture diagram; the mapping to existing backend routes and models; and a phased \`- [ ]\` checklist.
- Strict white-label rule: never use the outside brand names "QuickBooks", "QBO", "Intuit", "Intuit Experts", "Jobber" or "Stripe" in the proposed Lindbrook tabs, headings or components. Translate outside advisor and accountant concepts into white-label Lindbrook equivalents (for example "CPA & Tax Export Portal", "Advisory & Year-End Review"). Write Unicode arrows, never LaTeX.`;

/** The requirements above are those of one product. */
const generalRules = `- Output the complete, untruncated Markdown blueprint inside <vyra_plan title="...">. Never cut off mid-list. It holds every requested view; a Mermaid \`flowchart TD\` architecture diagram; the mapping to existing backend routes and models; and a phased \`- [ ]\` checklist.
- Strict white-label rule: never use the inspected app's brand names in the proposed tabs, headings or components. Write Unicode arrows, never LaTeX.`;
