import { withoutNothing } from "#conversation/protocol/without-nothing.ts";
import type { ExtendedTool } from "./extended-tools.ts";

/** The tool as if the model had left out what it writes "none" into: "planId":"none" names no plan. */
export function ignoringNothing(tool: ExtendedTool): ExtendedTool {
  return (action, context) => tool(withoutNothing(action), context);
}
