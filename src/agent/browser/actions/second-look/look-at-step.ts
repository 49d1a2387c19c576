import type { HeldSending } from "#common/operations/page-driver-operations.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import type { ToolStep } from "../tool-step.ts";
import { deedOf } from "./deed-of-step.ts";
import { takeSecondLook, type SecondLook } from "./second-look.ts";

/** A second look at a step, or at what a page sends because of it. It has a limit of its own, so the step's clock stands still meanwhile. */
export async function lookAtStep(step: ToolStep, facts: StepFacts, { sending, signal = step.signal }: { sending?: HeldSending; signal?: AbortSignal } = {}): Promise<SecondLook | null> {
  const { agent, task } = step;
  agent.looksUnderWay += 1;
  agent.emit();
  try {
    return await takeSecondLook(task, deedOf(step, facts, sending), signal);
  } finally {
    agent.looksUnderWay -= 1;
    agent.emit();
  }
}

/** Money moves only with the owner's word. */
export function mayGoOn(look: SecondLook | null): boolean {
  return look !== null && look.isAsked && !look.pays;
}

/** As the owner reads it. */
export function reasonToAsk(look: SecondLook | null): string {
  if (look?.isAsked) return "This can spend money or place an order.";
  return look?.unasked ? `You have not asked for this: ${look.unasked}` : "This may be something else than you have asked for.";
}
