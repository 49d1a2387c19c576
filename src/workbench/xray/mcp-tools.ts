/*
 * Lets the model search the tools of a local MCP server and run one of them on a file, with the
 * result written as text for the model. Both ways go through the shell's bridge and answer with
 * the same message where it lacks the method. What the server says comes from outside:
 * descriptions are noted for the session, output is wrapped as an outside digest, and a failed
 * call's error is escaped.
 */
import type { XRayMode } from "#common/operations/xray-operations.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { escapeOutsideText, noteOutsideWords } from "#conversation/limits/untrusted-data.ts";
import { getXrayMode } from "#conversation/limits/xray-mode.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { asOutsideDigest, type XRayContext } from "./xray-context.ts";

const server = "vesk";
const noServer = "❌ Local MCP Static Analysis Bridge requires the Vyra Bot Desktop runtime.";
const longestOutput = 2400;

/** Finds the tool for a kind of file. */
export async function searchMcpTools(action: AgentAction, { task, getShellBridge }: XRayContext): Promise<string> {
  const search = getShellBridge()?.mcpSearchTools;
  if (!search) return noServer;
  const query = actionText(action, "query", "target").trim() || "binary";
  // A limit that is missing, no number or rounds to 0 becomes 5; the rest is kept between 1 and 8.
  // So 20 gives 8, and -3 gives 1.
  const limit = Math.min(Math.max(Math.round(Number(action.limit)) || 5, 1), 8);
  // A rejected call goes through asFailure, so that the check below handles it like a refusal by
  // the server.
  const found = await search({ server, query, limit, modeOverride: modeFor(action) }).catch(asFailure);
  if (!found.ok) return `⚠️ MCP Tool Search Blocked/Failed: ${found.error || "Unavailable"}`;
  const { matches, totalSafeTools } = found;
  if (matches.length === 0) {
    return `🔌 MCP Lazy Router (${totalSafeTools} safe static tools): No tools matched "${query}". Try broader terms like "sqlite", "wasm", "apk", "pe", or "binary".`;
  }
  // Notes the descriptions in full, though the list below shows only 140 characters of each.
  noteOutsideWords(task.sessionId, `mcp:${server}`, matches.map(({ description }) => description).join("\n"));
  return [
    `=== 🔌 MCP STATIC TOOL MATCHES FOR "${query}" (${matches.length}/${totalSafeTools} safe tools) ===`,
    ...matches.map(({ name, requiredArgs, description }) => `- \`${name}\` (required: [${requiredArgs.join(", ")}]): ${firstCharacters(description, 140)}`),
    'Call with <vyra_action>{"tool":"mcp_call_tool","mcpServer":"vesk","mcpTool":"<name>","mcpArgs":{...}}</vyra_action>.',
  ].join("\n");
}

/** Has a file described by one of the tools. */
export async function callMcpTool(action: AgentAction, context: XRayContext): Promise<string> {
  const call = context.getShellBridge()?.mcpCallTool;
  if (!call) return noServer;
  const toolName = actionText(action, "mcpTool", "target", "query").trim();
  // The first of these that isn't null or undefined counts. A bare " a.db " becomes { path: "a.db"
  // }, an object is passed on as it is, and nothing at all gives an empty object.
  const given = action.mcpArgs ?? action.apiPayload ?? action.path ?? action.filePath;
  // All of them describe a file, and some models name nothing but that.
  const toolArgs = typeof given === "string" && given.trim() ? { path: given.trim() } : (Object(given) as Record<string, unknown>);
  const answer = await call({ server, toolName, toolArgs, modeOverride: modeFor(action) }).catch(asFailure);
  // If the owner's turn was aborted while the tool ran, this throws before its output is wrapped
  // or returned.
  context.signal.throwIfAborted();
  if (!answer.ok) return `❌ MCP Tool "${toolName}" Failed/Blocked: ${escapeOutsideText(answer.error) || "Execution error"}`;
  const { outputText, durationMs } = answer;
  return [
    `=== 🔌 MCP STATIC OUTPUT (${toolName} • ${durationMs}ms) ===`,
    asOutsideDigest([firstCharacters(outputText, longestOutput) || "(Empty MCP output)"], `mcp:${server}/${toolName}`, context),
  ].join("\n");
}

/** The model may be stricter than the owner, not laxer. */
function modeFor({ xrayMode }: AgentAction): XRayMode {
  // A request for another mode isn't refused: the owner's setting simply applies.
  return xrayMode === "clean_room_spec" ? xrayMode : getXrayMode();
}
