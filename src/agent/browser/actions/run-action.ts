import { getExecutionMode } from "#conversation/limits/execution-mode.ts";
import { getActiveScopeLock } from "#conversation/limits/url-scope-lock.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import { getLastRecordedUserPrompt, getTurnSessionId } from "#conversation/session/session-prompts.ts";
import { webContentsIdOf } from "../page/script-methods.ts";
import { browserTools } from "./browser-tools.ts";
import { runOtherTool } from "./run-other-tool.ts";
import { guardAgentStep, type StepVerdict } from "./step-guards.ts";
import type { ToolStep } from "./tool-step.ts";
import { wantedAddress } from "./wanted-address.ts";

/** One step from its guards to its result. Failures may be thrown: they are worded by the caller. */
export async function runAction(step: ToolStep): Promise<string> {
  const { agent, action, signal } = step;
  const runInBrowser = browserTools.get(action.tool);
  let verdict = judge(step);
  if (runInBrowser && verdict.kind !== "refuse") {
    await agent.ensureScreenVisible();
    await agent.waitIfUserInControl(signal);
    // Whoever had the browser may have changed what holds.
    verdict = judge(step);
  }
  if (verdict.kind === "refuse") return refuse(step, verdict.text);
  signal.throwIfAborted();
  if (verdict.kind === "ask") {
    const isApproved = await agent.requestMandatoryApproval(action, verdict.text, signal);
    signal.throwIfAborted();
    if (!isApproved) return noteDenial(step, verdict.text);
  }
  if (!runInBrowser) return runOtherTool(step);

  // After a reload of the studio, the dock is still opening the pages of its tabs.
  const isOpening = agent.currentUrl !== "" && webContentsIdOf(agent.getActiveWebview()) === null;
  if (isOpening && !wantedAddress(action)) await agent.waitForNetworkAndDomIdle();
  await agent.waitIfUserInControl(signal);
  signal.throwIfAborted();
  agent.isAgentActing = true;
  agent.emit();
  return runInBrowser(verdict.kind === "navigate" ? { ...step, action: { ...action, url: verdict.url } } : step);
}

function judge({ agent, action }: ToolStep): StepVerdict {
  return guardAgentStep(action, {
    executionMode: getExecutionMode(),
    scopeLock: getActiveScopeLock(),
    safeMode: agent.safeMode,
    currentUrl: agent.currentUrl,
    currentTitle: agent.currentTitle,
    targetLabel: agent.lastSnapshotFingerprints.get(actionText(action, "target").replace("#", ""))?.label ?? "",
    ownersWords: getLastRecordedUserPrompt(getTurnSessionId()),
  });
}

function refuse({ agent, action }: ToolStep, text: string): string {
  agent.logActivity(action.tool, text, { status: "blocked" });
  return text;
}

function noteDenial({ agent, action }: ToolStep, description: string): string {
  // The log is stored in the clear, and what is typed may be a password.
  const typed = typeof action.text === "string" ? action.text : "";
  const summary = typed ? description.replaceAll(typed, "…") : description;
  agent.logActivity(action.tool, `User denied action: ${summary}`, { status: "denied" });
  return `User denied permission for action (${description}) in Safe Mode. Ask the user how they would like to proceed.`;
}
