import { getToolTimeoutMs, runStepWithTimeout } from "#common/guards/step-timeout.ts";
import type { ActionMethods, DockedBrowserAgent } from "../core/contract.ts";
import { makeApprovals } from "./approvals.ts";
import { runAction } from "./run-action.ts";

export function makeActionMethods(agent: DockedBrowserAgent): ActionMethods {
  return {
    async executeAction(action, { signal: callersSignal, timeoutMs } = {}) {
      const token = ++agent.activeExecutionToken;
      const controller = new AbortController();
      agent.activeActionAbortController = controller;
      const signal = callersSignal ? AbortSignal.any([controller.signal, callersSignal]) : controller.signal;
      const limitMs = timeoutMs && timeoutMs > 0 ? Math.round(timeoutMs) : getToolTimeoutMs(action);

      const result = await runStepWithTimeout(() => runAction({ agent, action, signal }), { timeoutMs: limitMs, signal });
      // What is left of the step does nothing more.
      controller.abort();
      if (agent.activeActionAbortController === controller) agent.activeActionAbortController = null;
      if (agent.activeExecutionToken === token) rest();

      if (result.ok) return result.value;
      if (result.aborted) return `[🛑 ABORTED]: Action "${action.tool}" was cancelled via Stop button.`;
      if (result.timedOut) return describeTimeout(action.tool, limitMs);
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
