import { aimStep } from "./aim-step.ts";
import { askOwner } from "./ask-owner.ts";
import { isWantedSite } from "./guards/seen-sites.ts";
import { foreignTargetOf, mayBeOthersForm } from "./guards/sign-in-form.ts";
import { factsOf, noAim } from "./guards/step-facts.ts";
import { judgeStep } from "./judge-step.ts";
import { runWithSendingHeld } from "./press/held-press.ts";
import { signIns } from "./press/press-of-step.ts";
import { endHold } from "./press/step-at-work.ts";
import type { StepResult, ToolAnswer } from "./step-result.ts";
import type { ToolStep } from "./tool-step.ts";

/** For what the agent does by itself in the midst of a step: it is judged as if it were told to. Null where it may not do it. */
export async function runOnTheWay(step: ToolStep, run: (step: ToolStep) => Promise<ToolAnswer>): Promise<StepResult | null> {
  const aim = signIns.has(step.action.tool) ? await aimStep(step) : noAim;
  if ("problem" in aim) return null;
  const facts = factsOf(step, aim);
  // Nobody has asked for it, so it isn't worth a question.
  const isUnasked = signIns.has(step.action.tool) && !isWantedSite(facts.currentUrl, facts);
  if (isUnasked || mayBeOthersForm(step.action, facts) || foreignTargetOf(step.action, facts)) return null;
  const verdict = await judgeStep(step, facts);
  const isAllowed = verdict.kind === "run" || (verdict.kind === "ask" && (await askOwner(step, facts, verdict)));
  if (!isAllowed) return null;
  await endHold(step.signal);
  return runWithSendingHeld(step, facts, run);
}
