import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { vaultHandleIn } from "../vault/vault-handle.ts";
import type { StepFacts } from "./step-guards.ts";

/** Longer texts are read in the file itself. */
const longestDetail = 2000;

/** What a step is about to do, as the owner is asked. */
export function describeStep(action: AgentAction, { currentTitle, currentUrl, element }: StepFacts): string {
  const target = element.label || actionText(action, "target");
  const text = actionText(action, "text");
  switch (action.tool) {
    case "login":
    case "vault_auto_login":
      return `Auto-login to "${actionText(action, "siteName", "query", "url") || currentUrl}" using saved Vault credentials`;
    case "click":
      // Of a button that shows only a sign, its hidden words say what it does.
      return `Click element "${element.button || target || text}" on ${currentTitle}`;
    case "type":
      return `Type ${vaultHandleIn(action) ? "a saved secret" : `"${text}"`} into "${target}"${action.submit ? " and submit" : ""}`;
    case "select":
      return `Choose "${text}" in "${target}"`;
    case "press_key": {
      const button = element.button && ` (${element.button})`;
      return `Press ${actionText(action, "key", "text", "target")}${button} on ${currentTitle}`;
    }
    default: {
      const details = detailsOf(action.tool).map((name) => actionText(action, name)).filter(Boolean);
      return `Use the tool "${action.tool}": ${[...new Set(details)].join("\n")}`.slice(0, longestDetail);
    }
  }
}

function detailsOf(tool: string): string[] {
  const names = ["siteName", "url", "query"];
  // The rest of these holds the secret itself.
  return tool.includes("vault") ? names : ["command", "filePath", "path", "mcpTool", ...names, "target", "content", "text"];
}

/** For what is stored in the clear: the typed text may be a password. */
export function withoutTypedText(action: AgentAction, description: string): string {
  const typed = actionText(action, "text");
  return typed ? description.replaceAll(`"${typed}"`, '"…"') : description;
}
