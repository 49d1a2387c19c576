import { saysNothing } from "#common/text/says-nothing.ts";
import type { AgentAction } from "./agent-action.ts";

/** The step without the fields that its model had nothing for: some fill in every one that an example has. Not for texts that are typed: many lists offer "None". */
export function withoutNothing(action: AgentAction): AgentAction {
  const isFilledIn = (value: unknown) => value !== "" && !saysNothing(String(value));
  return { ...Object.fromEntries(Object.entries(action).filter(([, value]) => isFilledIn(value))), tool: action.tool };
}
