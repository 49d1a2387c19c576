import { getToolTimeoutMs, runStepWithTimeout } from "#common/guards/step-timeout.ts";
import type { ActionMethods, DockedBrowserAgent } from "../core/contract.ts";
import { makeApprovals } from "./approvals.ts";
import { runAction } from "./run-action.ts";
import { startWorkClock } from "./work-clock.ts";

/** The owner may take his time with an approval, or with a page that he has taken over. */
const ownersTimeMs = 600_000;
const outOfTime = Symbol("out of time");

export function makeActionMethods(agent: DockedBrowserAgent): ActionMethods {
  return {
    async executeAction(action, { signal: callersSignal, timeoutMs } = {}) {
      const token = ++agent.activeExecutionToken;
      const controller = new AbortController();
      agent.activeActionAbortController = controller;
      const signal = callersSignal ? AbortSignal.any([controller.signal, callersSignal]) : controller.signal;
      const limitMs = timeoutMs && timeoutMs > 0 ? Math.round(timeoutMs) : getToolTimeoutMs(action);

      const stopClock = startWorkClock(agent, limitMs, () => controller.abort(outOfTime));
      const result = await runStepWithTimeout(() => runAction({ agent, action, signal }), { timeoutMs: limitMs + ownersTimeMs, signal });
      const isOutOfTime = controller.signal.reason === outOfTime;
      stopClock();
      if (agent.currentUrl) agent.recordSessionVisitedUrl(agent.currentUrl);
      // What is left of the step does nothing more.
      controller.abort();
      if (agent.activeActionAbortController === controller) agent.activeActionAbortController = null;
      if (agent.activeExecutionToken === token) rest();

      if (result.ok) return result.value;
      // What the step has read of the page doesn't reach the model.
      agent.forgetVisibleText();
      if (result.timedOut || isOutOfTime) return describeTimeout(action.tool, limitMs);
      if (result.aborted) return `[🛑 ABORTED]: Action "${action.tool}" was cancelled via Stop button.`;
      return `❌ Action error (${action.tool}): ${result.error || "Execution failed"}`;
    },

    forceAbortActiveAction(reason) {
      agent.activeActionAbortController?.abort(reason);
    },

    requestMandatoryApproval: makeApprovals(agent),
  };

  function rest(): void {
    agent.isAgentActing = false;
    agent.isLoading = agent.getActiveWebview()?.isLoading() ?? false;
    agent.agentStatusText = "";
    agent.agentCursorOverlay = null;
    agent.emit();
  }

  function describeTimeout(tool: string, limitMs: number): string {
    const seconds = Math.max(1, Math.round(limitMs / 1000));
    return `⚠️ [BROWSER ACTION WATCHDOG TIMEOUT (${seconds}s)]: Tool "${tool}" on ${agent.currentUrl || "current tab"} exceeded its ${seconds}s limit and was aborted cleanly. Inspect the tab state (check for offline local servers, redirects, or embedded Turnstile/login verification) or call ask_user before retrying.`;
  }
}
