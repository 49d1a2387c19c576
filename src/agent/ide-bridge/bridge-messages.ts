import type { BridgeMessage } from "#common/operations/bridge-operations.ts";

const senderNames: Partial<Record<string, string>> = {
  claude_code: "Claude Code",
  cursor: "Cursor",
  windsurf: "Windsurf",
  codex_cli: "Codex CLI",
  vscode: "VS Code",
  zerudoravoz: "Zerudoravoz",
};

export function bridgeSenderName({ sender, senderLabel }: Pick<BridgeMessage, "sender" | "senderLabel">): string {
  return senderLabel || senderNames[sender] || "MCP Agent";
}
