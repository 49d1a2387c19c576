import type { BridgeMessage } from "#common/operations/bridge-operations.ts";

const senderNames: Partial<Record<string, string>> = {
  claude_code: "Claude Code",
  cursor: "Cursor",
  windsurf: "Windsurf",
  codex_cli: "Codex CLI",
  vscode: "VS Code",
  zerudoravoz: "Zerudoravoz",
};

/** What the studio takes up when a coding program sends it. */
const requests = new Set(["fix_ready", "live_deploy_ready", "project_brief", "zerudoravoz_reply", "gear1_browser_op", "browser_task", "chat"]);

export function bridgeSenderName({ sender, senderLabel }: Pick<BridgeMessage, "sender" | "senderLabel">): string {
  return senderLabel || senderNames[sender] || "MCP Agent";
}

export function isFromProgram({ sender }: Pick<BridgeMessage, "sender">): boolean {
  return sender !== "" && sender !== "daravor" && sender !== "user";
}

export function asksStudio(message: BridgeMessage): boolean {
  return isFromProgram(message) && requests.has(message.type) && message.status === "open";
}

/** The program has done its turn, and the studio may work on the project again. */
export function givesTurnBack({ type }: Pick<BridgeMessage, "type">): boolean {
  return type === "fix_ready" || type === "live_deploy_ready";
}
