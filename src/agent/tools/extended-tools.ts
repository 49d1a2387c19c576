import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import type { ExtendedToolContext } from "../browser/actions/extended-tool-context.ts";
import { finishTask } from "./finish-task.ts";
import { askUser } from "./task-tools.ts";

export type ExtendedTool = (action: AgentAction, context: ExtendedToolContext) => Promise<string>;

const tools: ReadonlyMap<string, ExtendedTool> = new Map(Object.entries({
  ask_user: askUser,
  finish_task: finishTask,
}));

/** Every tool beyond the browser. Null for a name that none has. */
export async function runExtendedAgentTool(action: AgentAction, context: ExtendedToolContext): Promise<string | null> {
  return (await tools.get(action.tool)?.(action, context)) ?? null;
}
