import { isRecord } from "#common/is-record.ts";
import { factsOfTool } from "#common/tools/all-tools.ts";
import { ownNameOfTool } from "#common/tools/names-elsewhere.ts";
import { parametersOfTool } from "#common/tools/parameters-of-tool.ts";
import { normalizeAgentAction, type AgentAction } from "./agent-action.ts";
import { holdsParameters, isDefinition, unpackCall } from "./function-call.ts";

/** What models write for any tool. */
const usualParameters = [
  "tool", "action", "name", "function", "type", "command", "target", "selector", "element", "id", "text", "value", "input", "url", "href",
];

/**
 * JSON outside action tags, or a part of a broken block, may be anything: only `tool` names one for sure. Under any other
 * key, even a tool's own name makes an action only with what this tool can use.
 */
export function readGuessedAction(value: unknown): AgentAction | null {
  const action = isDefinition(value) ? null : normalizeAgentAction(value);
  const written = unpackCall(value);
  if (!action || !written) return null;
  if ([written.tool, written.tool_name].some((name) => typeof name === "string")) return action;
  const isVerb = typeof written.action === "string";
  const isCall = holdsParameters(value);
  const tool = isVerb || isCall ? ownNameOfTool(action.tool) : action.tool;
  // What no tool is called, the model is told so.
  return (isVerb || factsOfTool(tool)) && (isCall || fitsTool(written, tool)) ? action : null;
}

/** The same for a list, also where it stands in an object of its own. */
export function holdsGuessedAction(value: unknown): boolean {
  const { actions, tool_calls: calls } = isRecord(value) ? value : {};
  const list = [value, actions, calls].find(Array.isArray);
  return list ? list.some(holdsGuessedAction) : readGuessedAction(value) !== null;
}

/** Whether a tool could do something with all that stands there. */
function fitsTool(written: Readonly<Record<string, unknown>>, tool: string): boolean {
  const known = new Set([...usualParameters, ...parametersOfTool(tool)].map(plain));
  return Object.keys(written).every((name) => known.has(plain(name)));
}

function plain(name: string): string {
  return name.toLowerCase().replace(/[_-]/g, "");
}
