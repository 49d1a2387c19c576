/** The programs that the owner can connect, and where each reads of the studio. */
export const programKinds = [
  { value: "claude_code", label: "Claude Code", place: "Enter this line in a terminal, in your project's folder. Then start Claude Code there" },
  { value: "cursor", label: "Cursor", place: "Add this to the file ~/.cursor/mcp.json. Then open your project in Cursor" },
  { value: "windsurf", label: "Windsurf", place: "Add this to the file ~/.codeium/windsurf/mcp_config.json. Then open your project in Windsurf" },
  { value: "codex_cli", label: "Codex CLI", place: "Add this to the file ~/.codex/config.toml. Then start Codex CLI in your project's folder" },
  { value: "vscode", label: "VS Code", place: "In VS Code, run the command “MCP: Open User Configuration” and add this. Then open your project" },
  { value: "zerudoravoz", label: "Zerudoravoz", place: "Add this to the MCP servers in its settings. Then open your project in Zerudoravoz" },
  { value: "other", label: "Another program", place: "Add this to the MCP servers in its settings. Then open your project in it" },
  { value: "daravor", label: "My studio on another computer", place: "There, open the tab “Coding” and enter this key under “Other computers”, with the address at which this studio can be reached" },
] as const;

/**
 * The union of the values above, such as "cursor" or "other". It rests on the list being declared
 * as const: without that, each value would widen to string, and a misspelt kind would compile. A
 * new entry in the list joins the union by itself, so the two can't drift apart. Code that has one
 * branch for each kind needs a look when the list grows.
 */
export type ProgramKind = (typeof programKinds)[number]["value"];
