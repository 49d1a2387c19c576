import { runExtendedAgentTool } from "#agent/tools/extended-tools.ts";
import { exampleOf, findNearestTool } from "#common/tools/nearest-tool.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { makeToolContext } from "./extended-tool-context.ts";
import type { ToolAnswer } from "./step-result.ts";
import type { ToolStep } from "./tool-step.ts";

/** Whatever needs no page. */
export async function runOtherTool(step: ToolStep): Promise<ToolAnswer> {
  const { agent, action } = step;
  const answer = await runExtendedAgentTool(action, makeToolContext(step));
  if (answer === null) return { outcome: "failed", text: `Unknown browser tool: ${action.tool}\n${suggestTool(action)}` };
  if (action.tool === "update_state_md") {
    for (const video of agent.watchedVideoDetails.values()) video.notesSaved = true;
    agent.persistWatchedVideos();
  }
  return answer;
}

function suggestTool({ tool, ...parameters }: AgentAction): string {
  const nearest = findNearestTool(tool, Object.keys(parameters));
  return `Nothing was done. ${nearest ? `The nearest tool is "${nearest}": ${exampleOf(nearest)}` : "Use only the tools that you have been told of."}`;
}
