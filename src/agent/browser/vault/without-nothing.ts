import { saysNothing } from "#common/text/says-nothing.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";

/** The step without what some models write into a field that they have nothing for. Not for texts that are typed: many lists offer "None". */
export function withoutNothing(action: AgentAction): AgentAction {
  return { ...Object.fromEntries(Object.entries(action).filter(([, value]) => !saysNothing(String(value)))), tool: action.tool };
}
