import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { actionFlag } from "#conversation/protocol/agent-action.ts";
import { explainHeldBackForm } from "../page/held-back-form.ts";
import { locateTarget, type HitTarget } from "../page/locate-target.ts";
import { noteKeyStep } from "../session-memory/key-form-receipts.ts";
import { rememberPage } from "../session-memory/learning/learned-way.ts";
import type { ToolAnswer } from "./step-result.ts";
import { withPage, type ToolStep } from "./tool-step.ts";

/** Many pages search and sort only once nobody has touched their fields for half a second. */
const lateAnswerMs = 650;

/**
 * Finds what a step names, acts on it, and reads the page afterwards. `act` answers false when it was broken off,
 * or says what is wrong; `done` says what happened, for the model and the log.
 */
export async function actOnTarget(
  step: ToolStep,
  target: string,
  act: (found: HitTarget) => Promise<boolean | { problem: string }>,
  done: (name: string) => string,
): Promise<ToolAnswer> {
  const { agent, action, signal } = step;
  if (!target) return `⚠️ ${action.tool} needs a "target": the number of an element, such as "#12", or its exact text.`;
  const check = await agent.verifyNumericTargetFingerprintBeforeAct(target);
  signal.throwIfAborted();
  if (!check.ok) return { outcome: "failed", text: check.abortedMessage, hasLostTarget: true };
  const found = await locateTarget(agent, target);
  signal.throwIfAborted();
  if ("problem" in found) return withPage(step, `⚠️ ${escapeOutsideText(found.problem)}`);

  const name = found.label ? `"${escapeOutsideText(found.label)}"` : target;
  agent.showWork({ status: `${action.tool === "click" ? "Clicking" : "Filling in"} ${name}` });
  const urlBefore = agent.currentUrl;
  const wasShown = rememberPage(agent);
  const outcome = await act(found);
  // The owner may have taken over in the middle of it.
  await agent.waitIfUserInControl(signal);
  signal.throwIfAborted();
  const isField = action.tool !== "click" || found.inputType !== "";
  await agent.waitForNetworkAndDomIdle(isField ? { domQuietMs: lateAnswerMs } : {});
  let problem: string;
  if (outcome === true) problem = await explainHeldBackForm(agent, [found.frame], done(name));
  else problem = outcome ? escapeOutsideText(outcome.problem) : `${action.tool} on ${name} was broken off. See how far it got.`;
  if (problem) {
    agent.logActivity(action.tool, problem, { status: "failed" });
    return withPage(step, `⚠️ ${problem}`);
  }
  noteKeyStep(agent, action, found.label);
  agent.logActivity(action.tool, done(name));
  const text = await withPage(step, `✅ ${done(name)}.`);
  const key = actionFlag(action, "submit") && { key: "Enter" };
  const lesson = { tool: action.tool, label: found.label, ...key, urlBefore, urlAfter: agent.currentUrl, wasShown };
  return { outcome: "done", text, ...(found.inputType !== "password" && { lesson }) };
}
