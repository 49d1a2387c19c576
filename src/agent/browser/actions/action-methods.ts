import { currentTask } from "#agent/task/take-task-facts.ts";
import { anySignal } from "#common/any-signal.ts";
import { runStepWithTimeout } from "#common/run-with-timeout.ts";
import { browserToolFacts } from "#common/tools/browser-tools.ts";
import { getToolTimeoutMs } from "#common/tools/step-timeout.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import type { ActionFields, ActionMethods, WritableAgent } from "../core/contract.ts";
import { makeApprovals } from "./approvals.ts";
import type { StepResult } from "./step-result.ts";
import { stepSoFar } from "./step-so-far.ts";
import { startWorkClock } from "./work-clock.ts";

/** Questions wait for an owner who is away, also over a weekend. */
const longestAbsenceMs = 7 * 24 * 60 * 60_000;
const outOfTime = Symbol("out of time");

export function makeActionMethods(agent: WritableAgent<ActionFields>): ActionMethods {
  let stepsInBrowser = 0;
  let lastInBrowser: Promise<unknown> = Promise.resolve();

  return {
    executeAction: async (action, options) => (await agent.runStep(action, options)).text,

    async runStep(action, { signal: callersSignal, timeoutMs, task = currentTask(), nextActions = [], isOwners = false } = {}) {
      const stop = (agent.activeActionAbortController ??= new AbortController());
      const end = new AbortController();
      const signal = anySignal(stop.signal, end.signal, callersSignal);
      const limitMs = timeoutMs && timeoutMs > 0 ? Math.round(timeoutMs) : getToolTimeoutMs(action);
      const longestMs = limitMs + longestAbsenceMs;

      let stopClock = () => {};
      const run = () => runStepWithTimeout(async () => {
        // What steps are made of loads with the first one.
        const { runAction } = await import("./run-action.ts");
        signal.throwIfAborted();
        stopClock = startWorkClock(agent, limitMs, () => end.abort(outOfTime));
        return runAction({ agent, action, task, signal, nextActions, isOwners });
      }, { timeoutMs: longestMs, signal }).finally(() => stopClock());
      const result = await (Object.hasOwn(browserToolFacts, action.tool) ? afterOthersInBrowser(run) : run());
      const isOutOfTime = end.signal.reason === outOfTime;
      if (agent.currentUrl) agent.recordSessionVisitedUrl(agent.currentUrl);
      // What is left of the step does nothing more.
      end.abort();

      if (result.ok) return result.value;
      // What the step has read of the page doesn't reach the model.
      agent.forgetVisibleText();
      if (result.timedOut || isOutOfTime) return describeTimeout(action.tool, task, isOutOfTime ? limitMs : longestMs);
      if (result.aborted) return { outcome: "stopped", text: `[🛑 ABORTED]: Action "${action.tool}" was cancelled via Stop button.` };
      return { outcome: "failed", text: `❌ Action error (${action.tool}): ${result.error || "Execution failed"}`, reason: result.error };
    },

    forceAbortActiveAction(reason) {
      agent.activeActionAbortController?.abort(reason);
      agent.activeActionAbortController = null;
    },

    requestMandatoryApproval: makeApprovals(agent),

    async whileLooking(look) {
      agent.looksUnderWay += 1;
      agent.emit();
      try {
        return await look();
      } finally {
        agent.looksUnderWay -= 1;
        agent.emit();
      }
    },
  };

  /** Two steps at once would press what the other one has found. */
  function afterOthersInBrowser<Result>(run: () => Promise<Result>): Promise<Result> {
    stepsInBrowser += 1;
    const result = lastInBrowser.then(run).finally(() => {
      stepsInBrowser -= 1;
      if (stepsInBrowser === 0) rest();
    });
    lastInBrowser = result.catch(() => {});
    return result;
  }

  function rest(): void {
    agent.updateTabUrlAndTitle(agent.activeTabId, undefined, undefined, agent.getActiveWebview()?.isLoading() ?? false);
    agent.showWork({ isActing: false, status: "", cursor: null });
  }

  function describeTimeout(tool: string, task: TaskFacts, limitMs: number): StepResult {
    const seconds = Math.max(1, Math.round(limitMs / 1000));
    const { hasSent } = stepSoFar(task);
    const soFar = hasSent === "yes" ? "What it has sent has left, and is probably done" : "It was broken off, but part of it may be done";
    const text = `⚠️ [BROWSER ACTION WATCHDOG TIMEOUT (${seconds}s)]: Tool "${tool}" on ${agent.currentUrl || "current tab"} exceeded its ${seconds}s limit. ${soFar}: don't repeat it before you have seen that it isn't. Inspect the tab state (check for offline local servers, redirects, or embedded Turnstile/login verification) or call ask_user before retrying.`;
    return { outcome: "failed", text, reason: `It took longer than ${seconds} seconds.` };
  }
}
