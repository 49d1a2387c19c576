import type { AgentAction } from "#conversation/protocol/agent-action.ts";

const nothing = /^(?:null|none|undefined|n\/a)$/i;

/** The step without what some models write into a field that they have nothing for. Not for texts that are typed: many lists offer "None". */
export function withoutNothing(action: AgentAction): AgentAction {
  return { ...Object.fromEntries(Object.entries(action).filter(([, value]) => !nothing.test(String(value).trim()))), tool: action.tool };
}
