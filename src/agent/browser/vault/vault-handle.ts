import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";

const handlePattern = /\[VAULT_SECRET_HANDLE:([^\]]+)\]/;

/** The vault entry whose secret a step types; "" when it types a text of its own. */
export function vaultHandleIn(action: AgentAction): string {
  const given = actionText(action, "vaultHandle").trim();
  return (handlePattern.exec(given || actionText(action, "text"))?.[1] ?? given).trim();
}
