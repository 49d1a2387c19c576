import { currentTask, sandboxOf } from "#agent/task/take-task-facts.ts";
import { reachRules } from "#common/guards/reach-rules.ts";
import { offeredTools } from "#common/tools/all-tools.ts";

/** The tools that the chat's bot may use: others would only be refused. */
export function usableTools(): typeof offeredTools {
  if (sandboxOf(currentTask()).allowed) return offeredTools;
  return new Map([...offeredTools].filter(([, { reach }]) => !reach || !reachRules[reach].isPrivileged));
}

/** What the model is told it can do. */
export function buildToolGuide(): string {
  const { reason } = sandboxOf(currentTask());
  const told = [...usableTools()].filter(([, tool]) => !("isToldOnDemand" in tool));
  const lines = told.map(([tool, { example, guide }]) => `- ${JSON.stringify({ tool, ...example })}: ${guide}`);
  return [...lines, ...(reason ? [`\n${reason}`] : [])].join("\n");
}
