import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { costsMoney } from "../guards/money-guard.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import type { ToolStep } from "../tool-step.ts";
import { deedOf } from "./deed-of-step.ts";
import { takeSecondLook, type SecondLook } from "./second-look.ts";

interface Occasion {
  /** What the page wants to send because of the step. */
  sending?: readonly HeldRequest[];
  signal?: AbortSignal;
}

/** A second look at a step, or at what a page sends because of it. */
export function lookAtStep(step: ToolStep, facts: StepFacts, { sending, signal = step.signal }: Occasion = {}): Promise<SecondLook | null> {
  return step.agent.whileLooking(() => takeSecondLook(step.task, deedOf(step, facts, sending), signal));
}

/** Money moves only with the owner's word. */
export function mayGoOn(look: SecondLook | null): boolean {
  return look !== null && look.isAsked && !look.pays;
}

/** As the owner reads it. */
export function reasonToAsk(look: SecondLook | null): string {
  if (look?.isAsked) return costsMoney;
  return look?.unasked ? `You have not asked for this: ${look.unasked}` : "This may be something else than you have asked for.";
}
