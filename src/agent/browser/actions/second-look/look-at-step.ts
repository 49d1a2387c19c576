import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { reasonOfMoney } from "../guards/money-guard.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import type { ToolStep } from "../tool-step.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { deedOf, stepsBefore } from "./deed-of-step.ts";
import type { Entry } from "./found-entries.ts";
import { scriptsRunBy } from "./scripts-run.ts";
import { takeSecondLook, type SecondLook } from "./second-look.ts";

interface Occasion {
  /** What the page wants to send because of the step. */
  sending?: readonly HeldRequest[];
  signal?: AbortSignal;
  records?: readonly string[];
  /** What is written into other fields with it. */
  entries?: readonly Entry[];
}

/** A second look at a step, or at what a page sends because of it. */
export function lookAtStep(step: ToolStep, facts: StepFacts, { sending, records = [], entries = [], signal = step.signal }: Occasion = {}): Promise<SecondLook | null> {
  return step.agent.whileLooking(async () => takeSecondLook(step.task, deedOf(step, facts, { sending, records, entries, scripts: await scriptsRunBy(step) }), signal));
}

/** Money moves only with the owner's word. */
export function mayGoOn(look: SecondLook | null): boolean {
  return look !== null && look.isAsked && !look.pays;
}

/** As the model reads it after his no: without it, it would try the same in another way. */
export function tellUnasked(look: SecondLook | null): string {
  return look?.unasked ? ` He has not asked for this: “${look.unasked}”. Leave that out, and don't try to get there in another way.` : "";
}

/** As the owner reads it. */
export function reasonToAsk(look: SecondLook | null, { task }: Pick<ToolStep, "task">, facts: StepFacts): string {
  if (!look?.isAsked) return look?.unasked ? `You have not asked for this: ${look.unasked}` : "This may be something else than you have asked for.";
  // A day is often pressed, and stands in no field.
  const before = stepsBefore(task, facts);
  return [reasonOfMoney(facts), ...(before.length > 0 ? ["Done on this page before:", ...before.map(escapeOutsideText)] : [])].join("\n");
}
