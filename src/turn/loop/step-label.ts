import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";

const longestTarget = 120;

/** An action in one short line: `click "#14"`. */
export function stepLabel(action: AgentAction): string {
  // An address may hold a password: "http://ana:secret@shop.com".
  const target = actionText(action, "target", "url", "query", "siteName").replace(/^https?:\/\/(?:[^/?#\s]*@)?/i, "");
  if (!target) return action.tool;
  const option = action.tool === "select" && actionText(action, "text", "option", "value");
  return `${action.tool} ${option ? `"${option}" in ` : ""}"${target.length > longestTarget ? `${target.slice(0, longestTarget - 1)}…` : target}"`;
}
