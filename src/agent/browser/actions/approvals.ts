import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import type { DockedBrowserAgent, PendingApproval } from "../core/contract.ts";

/** Shows the owner one request after the other. A request whose step has ended is denied and goes. */
export function makeApprovals(agent: DockedBrowserAgent) {
  const waiting: PendingApproval[] = [];
  const showNext = () => {
    agent.pendingApproval = waiting[0] ?? null;
    agent.emit();
  };

  return async function requestApproval(action: AgentAction, description: string, signal: AbortSignal): Promise<boolean> {
    await agent.ensureScreenVisible();
    if (signal.aborted) return false;
    return new Promise((resolve) => {
      const answer = (isApproved: boolean) => {
        const index = waiting.indexOf(request);
        if (index < 0) return;
        waiting.splice(index, 1);
        signal.removeEventListener("abort", deny);
        showNext();
        resolve(isApproved);
      };
      const deny = () => answer(false);
      const request: PendingApproval = { id: `apr_${Date.now()}`, action, description, resolve: answer };
      signal.addEventListener("abort", deny);
      waiting.push(request);
      showNext();
    });
  };
}
