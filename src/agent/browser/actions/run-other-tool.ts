import { runExtendedAgentTool } from "#agent/tools/extended-tools.ts";
import { describeActivityLog } from "../core/activity-log.ts";
import { makeToolContext } from "./extended-tool-context.ts";
import type { ToolHandler, ToolStep } from "./tool-step.ts";
import { saveMemory } from "./tools/save-memory.ts";
import { searchColdHistory } from "./tools/search-cold-history.ts";
import { vaultTools } from "./tools/vault.ts";

/** The agent's own tools that need no page. */
const ownTools: ReadonlyMap<string, ToolHandler> = new Map(Object.entries({
  ...Object.fromEntries(vaultTools),
  get_activity_log: async ({ agent }) => describeActivityLog(agent.activityLog),
  save_memory: saveMemory,
  search_cold_history: searchColdHistory,
}));

/** `isApproved`: the owner has just been asked about this step. */
export async function runOtherTool(step: ToolStep, isApproved: boolean): Promise<string> {
  const { agent, action } = step;
  const ownTool = ownTools.get(action.tool);
  if (ownTool) return ownTool(step);
  const result = await runExtendedAgentTool(action, makeToolContext(step, isApproved));
  if (result === null) return `Unknown browser tool: ${action.tool}`;
  if (action.tool === "update_state_md") {
    for (const video of agent.watchedVideoDetails.values()) video.notesSaved = true;
    agent.persistWatchedVideos();
  }
  return result;
}
