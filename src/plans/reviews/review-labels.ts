/*
 * Puts the stored fields of a review into words for the owner: who reviewed, and what kind of
 * review it was.
 */
import type { ArchitectReviewRecord, ReviewGate } from "./review-types.ts";

/** Who has reviewed, as the owner knows him. */
export function formatReviewerLabel({ provider, model, source }: Pick<ArchitectReviewRecord, "provider" | "model" | "source">): string {
  const name = model.replace(/^(?:models|gemini|google)\//i, "");
  // A model name that mentions "web" stands as it is; otherwise "gemini" gives "GEMINI Web".
  if (source === "web_ai") return /web/i.test(name) ? name : `${(provider || "gemini").toUpperCase()} Web`;
  if (provider === "gemini") return `Vyra Cloud • ${name}`;
  if (provider === "gemini_byok") return `Gemini BYOK • ${name}`;
  // The provider isn't doubled: "openai" with "openai/gpt" stays "openai/gpt".
  return !provider || name.toLowerCase().startsWith(`${provider}/`) ? name : `${provider}/${name}`;
}

const gateLabels: Record<ReviewGate, string> = {
  plan_audit: "Plan review",
  code_diff_audit: "Code review",
  stuck_dom_rescue: "Help with a stuck step",
  direct_followup: "Follow-up question",
  question: "Question",
};

export function describeReviewGate(gate: ReviewGate): string {
  return gateLabels[gate];
}
