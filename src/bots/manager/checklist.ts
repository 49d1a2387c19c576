import { z } from "zod";
import { stepsNamed } from "#plans/blueprint/same-steps.ts";

export const checklistStepSchema = z.object({
  id: z.string(),
  step: z.string(),
  /** How to tell that the step is done. */
  verification: z.string(),
  status: z.enum(["pending", "in_progress", "done", "failed"]),
  /** The change of files with which it was done: once that is taken back, it is open again. */
  doneFor: z.string().optional(),
});

/** One step of a bot's checklist, of the pinned task or of a project. */
export type ChecklistStep = z.infer<typeof checklistStepSchema>;
export type Checklist = readonly ChecklistStep[];

/** Fills in what a plan left out, and starts its first step. */
export function completeSteps(steps: readonly Partial<ChecklistStep>[]): ChecklistStep[] {
  return steps.map(({ id, step, verification, status }, index) => ({
    id: id || `step_${index + 1}`,
    step: step || `Step ${index + 1}`,
    verification: verification || "Verify DOM/URL updated as expected",
    status: status ?? (index === 0 ? "in_progress" : "pending"),
  }));
}

/** Every step that the key means: by its id, its number or its whole text, else by a piece of that, else as models copy it from the checklist. */
export function stepsMeant(checklist: Checklist, stepKey: string): ChecklistStep[] {
  // "Step 2: Order the tea"
  const [, number, text = ""] = /^(?:step[\s_-]?|#)?0?(\d{1,3})(?:[.):](?:\s+(.*))?)?$/is.exec(stepKey) ?? [];
  const words = (text || stepKey).toLowerCase();
  const copiedIds = stepKey.split(/[^\w-]+/);
  const ways: readonly ((step: ChecklistStep) => boolean)[] = [
    ({ id }) => id === stepKey,
    ({ id }) => text === "" && id === `step_${number}`,
    ({ step }) => step.toLowerCase() === words,
    ({ step }) => step.toLowerCase().includes(words),
    ({ id }) => copiedIds.includes(id) || id === `step_${number}`,
  ];
  const steps = ways.map((isMeant) => checklist.filter(isMeant)).find(({ length }) => length > 0);
  return steps ?? stepsNamed(checklist.map((step) => ({ label: step.step, step })), stepKey).map(({ step }) => step);
}

/** Moves every step that the key names, and keeps one step in progress. */
export function moveSteps(checklist: Checklist, stepKey: string, status: ChecklistStep["status"]): ChecklistStep[] {
  const meant = stepsMeant(checklist, stepKey);
  const moved = checklist.map((step) => (meant.includes(step) ? { ...step, status } : step));
  if (moved.some((step) => step.status === "in_progress")) return moved;
  const next = moved.findIndex((step) => step.status === "pending");
  return moved.map((step, index) => (index === next ? { ...step, status: "in_progress" } : step));
}

export function currentStep(checklist: Checklist): ChecklistStep | undefined {
  return checklist.find(({ status }) => status === "in_progress") ?? checklist.find(({ status }) => status === "pending");
}

export function countDone(checklist: Checklist): number {
  return checklist.filter(({ status }) => status === "done").length;
}

const marks: Record<ChecklistStep["status"], string> = { done: "✓", in_progress: "▶", failed: "✗", pending: " " };

/** The checklist as the model reads it. */
export function summarizeChecklist(botName: string, checklist: Checklist): string {
  const current = currentStep(checklist);
  const goal = current
    ? `${current.id} — ${current.step} (Verification: ${current.verification || "DOM change"})`
    : "ALL STEPS COMPLETE!";
  return [
    `=== ${botName.toUpperCase()} AUTONOMOUS CHECKLIST (${countDone(checklist)}/${checklist.length} Done) ===`,
    ...checklist.map(({ id, step, verification, status }) =>
      `[${marks[status]}] ${id}: ${step}${verification && ` (Verify: ${verification})`}`),
    "",
    `CURRENT ACTIVE MICRO-GOAL: ${goal}`,
  ].join("\n");
}
