/*
 * Ties the X-Ray and MCP tool names to the functions that do the work. Each one goes through the
 * same wrapper, which runs it, turns its text into a step result and writes one line to the
 * activity log.
 */
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { callMcpTool, searchMcpTools } from "#workbench/xray/mcp-tools.ts";
import { inspectDesktopBinaryTarget } from "#workbench/xray/xray-binary.ts";
import { compareProjectGap } from "#workbench/xray/xray-gap.ts";
import { inspectWebTarget } from "#workbench/xray/xray-web.ts";
import type { ExtendedToolContext } from "../browser/actions/extended-tool-context.ts";
import { resultOf } from "../browser/actions/step-result.ts";
import type { ExtendedTool } from "./extended-tools.ts";

export const xrayTools = {
  xray_inspect_web: logged(inspectWebTarget, (action, { getCurrentUrl }) => `X-Ray inspected web target (${actionText(action, "url") || getCurrentUrl()})`),
  xray_inspect_binary: logged(inspectDesktopBinaryTarget, (action) => `X-Ray inspected desktop binary "${actionText(action, "filePath")}"`),
  xray_compare_project_gap: logged(compareProjectGap, () => "Ran disposable sub-context Repo-Graph vs X-Ray gap analysis"),
  mcp_search_tools: logged(searchMcpTools, (action) => `Searched static MCP tools for "${actionText(action, "query")}"`),
  mcp_call_tool: logged(callMcpTool, (action) => `Executed static MCP tool "${actionText(action, "mcpTool")}"`),
};

/**
 * A function declaration is hoisted, so the table above can already call it. If "run" rejects, the
 * error goes on to the caller and nothing is logged.
 */
function logged(
  run: (action: AgentAction, context: ExtendedToolContext) => Promise<string>,
  summarize: (action: AgentAction, context: ExtendedToolContext) => string,
): ExtendedTool {
  return async (action, context) => {
    const result = resultOf(await run(action, context));
    // Any outcome but "done" is logged as failed, while the caller still gets the result
    // unchanged.
    context.logActivity(action.tool, summarize(action, context), { status: result.outcome === "done" ? "completed" : "failed" });
    return result;
  };
}
