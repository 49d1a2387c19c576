import { useSyncExternalStore } from "react";
import type { AgentStateSnapshot } from "#agent/browser/core/contract.ts";
import { laterPart } from "#platform/later-part.ts";
import { useServiceState } from "./hooks/use-service-state.ts";

/** The browser agent, for what belongs to the first screen: all else has it at once. */
export const laterAgent = laterPart(async () => (await import("#agent/browser/core/docked-browser-agent.ts")).dockedBrowserAgent);

const nobody = { getState: () => null, subscribe: () => () => {} };

/** What the first screen shows of it; `before` until it is there. */
export function useLaterAgent<Part>(select: (state: AgentStateSnapshot) => Part, before: Part): Part {
  const agent = useSyncExternalStore(laterAgent.subscribe, () => laterAgent.now);
  return useServiceState<AgentStateSnapshot | null, Part>(agent ?? nobody, (state) => (state ? select(state) : before));
}
