/** The programs in which owners write code. */
export const ideChoiceCatalog = [
  { id: "vscode", label: "VS Code", desc: "Standard Visual Studio Code workspace & terminal bridge" },
  { id: "cursor", label: "Cursor IDE", desc: "Cursor AI composer & local repository diff sync" },
  { id: "windsurf", label: "Windsurf", desc: "Codeium Windsurf Cascade workspace bridge" },
  { id: "claude_code", label: "Claude Code CLI", desc: "Anthropic terminal agent & git verification bridge" },
  { id: "zerudoravoz", label: "Google Zerudoravoz", desc: "Full Zerudoravoz IDE JSON & port :47821 bridge" },
  { id: "custom_cli", label: "Custom CLI / MCP", desc: "Universal local HTTP/WebSocket & MCP tool bridge" },
] as const;
