import type { CouncilRun, CouncilTarget } from "./council-types.ts";
import { askSeat } from "./seats/ask-seat.ts";
import { findSynthesizer } from "./targets/council-cost.ts";

const system = [
  "You sum up several reviews of one plan for its owner, who decides what to do next.",
  "Write three to five plain sentences: whether the plan can be built as it stands, which flaws matter most, and where the reviewers disagree.",
  "Use only what the reviews say, in their language. No headings, no lists.",
].join("\n");

/** The reviews in a few sentences, by the reviewer who takes in most; null where that fails. */
export async function writeExecutiveBrief(run: CouncilRun, targets: readonly CouncilTarget[], signal: AbortSignal): Promise<string | null> {
  const answered = new Set(run.legResults.map(({ targetId }) => targetId));
  // A web chat would take a minute, and the owner's tab with it.
  const target = findSynthesizer(targets.filter(({ id, backend }) => answered.has(id) && backend !== "web_ai"));
  if (!target || answered.size < 2) return null;
  const findings = run.findings.map(({ severity, agreementRatioLabel, sectionRef, trap, disagreementNote = "" }) =>
    `- [${severity}, ${agreementRatioLabel}] ${sectionRef}: ${trap} ${disagreementNote}`);
  const content = `PLAN: "${run.planTitle}"\nVERDICT: ${run.verdict}\n\n${run.executiveBrief}\n\nFINDINGS:\n${findings.join("\n") || "None."}`;
  const { ok, text } = await askSeat({ target: { ...target, thinkingLevel: "low" }, system, messages: [{ role: "user", content }], signal });
  return (ok && text) || null;
}
