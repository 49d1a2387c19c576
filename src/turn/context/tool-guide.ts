import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { hasCodingProgram } from "#agent/ide-bridge/bridge-programs.ts";
import { currentTask, sandboxOf } from "#agent/task/take-task-facts.ts";
import { reachRules } from "#common/guards/reach-rules.ts";
import { offeredTools } from "#common/tools/all-tools.ts";
import { bridgeToolFacts } from "#common/tools/bridge-tools.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";

/** The tools that the chat's bot may use, and that reach somebody: others would only be refused. */
export function usableTools(): typeof offeredTools {
  const isPrivileged = sandboxOf(currentTask()).allowed;
  return new Map([...offeredTools].filter(([tool, { reach }]) => {
    return (isPrivileged || !reach || !reachRules[reach].isPrivileged) && (!Object.hasOwn(bridgeToolFacts, tool) || reachesBridge(tool));
  }));
}

function reachesBridge(tool: string): boolean {
  return tool === "start_app_tunnel" ? getShellBridge()?.bridgeStartAppTunnel !== undefined : hasCodingProgram(dockedBrowserAgent);
}

/** What the model is told it can do. */
export function buildToolGuide(): string {
  const { reason } = sandboxOf(currentTask());
  const told = [...usableTools()].filter(([, tool]) => !("isToldOnDemand" in tool));
  const lines = told.map(([tool, { example, guide }]) => `- ${JSON.stringify({ tool, ...example })}: ${guide}`);
  return [...lines, ...(reason ? [`\n${reason}`] : [])].join("\n");
}
