import { saysNothing } from "#common/text/says-nothing.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";

const handlePattern = /\[VAULT_SECRET_HANDLE:([^\]]+)\]/;

/** The vault entry whose secret a step types; "" when it types a text of its own. */
export function vaultHandleIn(action: AgentAction): string {
  const written = actionText(action, "vaultHandle").trim();
  const given = saysNothing(written) ? "" : written;
  return (handlePattern.exec(given || actionText(action, "text"))?.[1] ?? given).trim();
}
