import { factsOfTool } from "#common/tools/all-tools.ts";
import { whenRead } from "#conversation/reading/unread-messages.ts";
import { webContentsIdOf } from "../page/script-methods.ts";
import { isAppInFront } from "../snapshot/read-app.ts";
import { runInOwnTab } from "../tabs/run-in-own-tab.ts";
import { refuse } from "./answered-step.ts";
import { enterBrowser, readInBackground, showPageReadInBackground } from "./browser-route.ts";
import { browserTools } from "./browser-tools.ts";
import { factsOf, noAim } from "./guards/step-facts.ts";
import { guardAgentStep } from "./guards/step-guards.ts";
import { wantedAddress } from "./guards/wanted-address.ts";
import { withAddressAsleep } from "./tools/tabs.ts";
import { withoutOwnersFields } from "./owners-fields.ts";
import { runOtherTool } from "./run-other-tool.ts";
import { runPermitted, waitsToBeRead } from "./run-permitted.ts";
import { resultOf, type StepResult } from "./step-result.ts";
import type { ToolHandler, ToolStep } from "./tool-step.ts";
import { withUsualNames } from "./usual-names.ts";

/** One step from its guards to its result. Failures may be thrown: they are worded by the caller. */
export async function runAction(wanted: ToolStep): Promise<StepResult> {
  const action = withAddressAsleep(wanted.agent, await withOwnName(withoutOwnersFields(wanted.action, wanted.task.ownersWords)));
  const step = { ...wanted, action };
  const { agent, task, signal } = step;
  const runInBrowser = browserTools.get(action.tool);
  if (!runInBrowser) {
    const aimed = await aimAtFiles(action, task);
    return "problem" in aimed ? { outcome: "failed", text: aimed.problem } : runPermitted({ ...step, ...aimed }, runOtherTool);
  }

  // What is refused anyway must neither open the dock nor wait.
  const rule = () => guardAgentStep(action, factsOf(step, noAim));
  let ruling = rule();
  if (ruling.kind === "refuse" && waitsToBeRead(step)) {
    // What he has written since may allow it.
    await whenRead(task.sessionId);
    signal.throwIfAborted();
    ruling = rule();
  }
  if (ruling.kind === "refuse") return refuse(step, ruling);
  await agent.waitIfUserInControl(signal);
  signal.throwIfAborted();
  if (agent.shouldUseHeadlessBrowser(action)) return runPermitted(step, asActing(readInBackground));
  // On the way into real Chrome, an address is opened already.
  if (wantedAddress(action)) {
    return runPermitted(step, async (permitted) => (await preparePage(permitted)) ?? asActing(runInBrowser)(permitted));
  }
  const arrival = await preparePage(step);
  return arrival === null ? runPermitted(step, asActing(runInBrowser)) : resultOf(arrival);
}

async function aimAtFiles(action: ToolStep["action"], task: ToolStep["task"]): Promise<{ action: ToolStep["action"] } | { problem: string }> {
  if (action.tool === "git_rollback_checkpoint") return (await import("#agent/tools/aim-at-change.ts")).aimAtChange(action, task);
  return factsOfTool(action.tool)?.files ? (await import("#agent/tools/project-file.ts")).aimAtFile(action, task) : { action };
}

/** Names that no tool has may be those of a connected service's. */
async function withOwnName(action: ToolStep["action"]): Promise<ToolStep["action"]> {
  const known = withUsualNames(action);
  return factsOfTool(known.tool) ? known : withUsualNames((await import("#connectors/agent/service-of-tool.ts")).asServiceCall(known));
}

/** Gives what the model reads where nothing is left to do, else null. */
async function preparePage(step: ToolStep): Promise<string | null> {
  const { agent, action, signal } = step;
  const arrival = await enterBrowser(step);
  signal.throwIfAborted();
  if (arrival !== null) return arrival;
  // Real Chrome has its own window.
  if (agent.viewMode !== "chrome" && action.tool !== "open_real_chrome") {
    await agent.ensureScreenVisible();
    await agent.waitIfUserInControl(signal);
    // After a reload of the studio, the dock is still opening the pages of its tabs.
    const isOpening = agent.currentUrl !== "" && !isAppInFront(agent) && webContentsIdOf(agent.getActiveWebview()) === null;
    if (isOpening && !wantedAddress(action)) await agent.waitForNetworkAndDomIdle();
    if (!wantedAddress(action)) await showPageReadInBackground(step);
  }
  return null;
}

function asActing(run: ToolHandler): ToolHandler {
  return (step) => {
    step.agent.showWork({ isActing: true });
    return runInOwnTab(step, run);
  };
}
