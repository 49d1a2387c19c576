import { factsOfTool } from "#common/tools/all-tools.ts";
import { ownNameOfTool } from "#common/tools/names-elsewhere.ts";
import { serviceOfTool } from "#connectors/agent/service-of-tool.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";

/** The step with its tool and parameters under their own names, before any rule judges it. */
export function withUsualNames(action: AgentAction): AgentAction {
  const service = factsOfTool(action.tool) ? null : serviceOfTool(action.tool);
  const tool = service ? "call_official_api" : ownNameOfTool(action.tool);
  let parameters: Readonly<Record<string, unknown>> = service ? { ...service, ...action } : action;
  for (const [name, others] of Object.entries(factsOfTool(tool)?.otherNames ?? {})) {
    const given = [name, ...others].map((some) => parameters[some]).filter((value) => value !== undefined && value !== null);
    const rest = Object.entries(parameters).filter(([some]) => some !== name && !others.includes(some));
    // Empty is a value only where nothing else was written.
    if (given.length > 0) parameters = { ...Object.fromEntries(rest), [name]: given.find((value) => value !== "") ?? "" };
  }
  return { ...parameters, tool };
}
