/*
 * Records how a step ended that the agent did not carry out itself, and builds the result the
 * model gets for it. A step may be refused by a guard, done by the owner's own press, or denied by
 * him. All three functions write to the agent's activity log, and they differ in what else they
 * leave on the task or session.
 */
import { heldAtBorder } from "#conversation/limits/owners-border.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import { withoutTypedText } from "./approvals.ts";
import { describeStep } from "./describe-step.ts";
import type { Question, Refusal, StepFacts } from "./guards/step-guards.ts";
import { noteDenied } from "./press/owners-answers.ts";
import { resultOf, type StepResult } from "./step-result.ts";
import { noteSoFar } from "./step-so-far.ts";
import { withPage, type ToolStep } from "./tool-step.ts";

export function refuse({ agent, action, task }: ToolStep, { text, summary, isAtBorder = false }: Refusal): StepResult {
  // Only ever set here, never cleared: a later refusal without `isAtBorder` leaves the session's
  // mark standing.
  if (isAtBorder) heldAtBorder.set(task.sessionId, true);
  // Without a `summary` the log gets the full text, and `reason` in the result stays undefined.
  agent.logActivity(action.tool, summary ?? text, { status: "blocked" });
  return { outcome: "refused", text, reason: summary };
}

export async function noteOwnersPress(step: ToolStep, facts: StepFacts): Promise<StepResult> {
  const { agent, action } = step;
  agent.logActivity(action.tool, `The owner did it himself: ${describeStep(action, facts)}`);
  // He pressed in the page, so whether anything was sent isn't known here.
  noteSoFar(step.task, { hasSent: "perhaps" });
  // The page is read after this wait, so that the result shows what his press led to.
  await agent.waitForNetworkAndDomIdle();
  return resultOf(await withPage(step, "✅ The user has just pressed it himself, so don't press it again. See below what came of it."));
}

export function noteDenial({ agent, action, task }: ToolStep, facts: StepFacts, { question, afterNo }: { question: Question | null; afterNo: string }): StepResult {
  const description = describeStep(action, facts);
  // With no question, the description of the step stands in for its text and the deed is
  // undefined.
  noteDenied(task, question?.text ?? description, question?.deed);
  // The log gets the description without the typed text, while the answer to the model below keeps
  // it, escaped.
  agent.logActivity(action.tool, `User denied action: ${withoutTypedText(action, description)}`, { status: "denied" });
  if (action.tool === "run_local_script" && facts.safeModeOnComputer) {
    return { outcome: "denied", text: `User denied script execution ("${escapeOutsideText(actionText(action, "command", "filePath", "target"))}") in Safe Mode.${afterNo}` };
  }
  const where = facts.safeMode ? " in Safe Mode" : "";
  const text = `User denied permission for action (${escapeOutsideText(description)})${where}. Ask the user how they would like to proceed.${afterNo}`;
  return { outcome: "denied", text };
}
