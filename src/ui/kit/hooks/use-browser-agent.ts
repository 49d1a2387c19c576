import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import type { AgentStateSnapshot } from "#agent/browser/core/contract.ts";
import { useServiceState } from "./use-service-state.ts";

/** What a screen shows of the browser agent. */
export function useBrowserAgent<Part>(select: (state: AgentStateSnapshot) => Part): Part {
  return useServiceState(dockedBrowserAgent, select);
}

/** With a new one, the project's checkpoints may have changed. */
export function useLastGitStep(): string | undefined {
  return useBrowserAgent(({ activityLog }) => activityLog.find(({ actionType }) => actionType.startsWith("git_"))?.id);
}
