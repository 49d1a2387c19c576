import { askOwner } from "./ask-owner.ts";
import { factsOf, noAim } from "./guards/step-facts.ts";
import { judgeStep } from "./judge-step.ts";
import { endHold } from "./press/step-at-work.ts";
import type { ToolStep } from "./tool-step.ts";

/** For what the agent does by itself on the way: whether it might do it if it were told to. */
export async function mayRun(step: ToolStep): Promise<boolean> {
  const facts = factsOf(step, noAim);
  const verdict = await judgeStep(step, facts);
  const isAllowed = verdict.kind === "run" || (verdict.kind === "ask" && (await askOwner(step, facts, verdict.text)));
  if (isAllowed) await endHold(step.signal);
  return isAllowed;
}
