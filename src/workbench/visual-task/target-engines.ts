import type { BridgeProgram } from "#common/operations/bridge-operations.ts";
import { findCodingProgram } from "#projects/coder/coding-programs.ts";

/** Who may get what the owner asks for by pointing at a page. */
export interface VisualTargetEngine {
  /** Of a coding program also its platform on the bridge. */
  id: string;
  label: string;
  shortLabel: string;
  /** "sidekick_mcp": over the bridge; "native_chat": whoever asks takes it to the chat himself. */
  mode: "sidekick_mcp" | "native_chat";
}

const chat: VisualTargetEngine = { id: "vyra_chat", label: "Vyra Bot", shortLabel: "Vyra", mode: "native_chat" };

/** The first stands in for one that isn't known. */
export const visualTargetEngines: readonly VisualTargetEngine[] = [
  chat,
  { id: "zerudoravoz", label: "Zerudoravoz", shortLabel: "Zerudoravoz", mode: "sidekick_mcp" },
  { id: "claude_code", label: "Claude Code", shortLabel: "Claude", mode: "sidekick_mcp" },
  { id: "cursor", label: "Cursor", shortLabel: "Cursor", mode: "sidekick_mcp" },
  { id: "windsurf", label: "Windsurf", shortLabel: "Windsurf", mode: "sidekick_mcp" },
  { id: "codex_cli", label: "Codex CLI", shortLabel: "Codex", mode: "sidekick_mcp" },
  { id: "vscode", label: "VS Code", shortLabel: "VS Code", mode: "sidekick_mcp" },
];

/** Whether the program is there, and would take a task of the project: one that works in another folder never gets it. */
export function canTakeTasks({ id }: Pick<VisualTargetEngine, "id">, programs: readonly BridgeProgram[], folder = ""): boolean {
  const there = programs.filter(({ platform, isConnected }) => platform === id && isConnected);
  return folder ? findCodingProgram(there, folder) !== undefined : there.length > 0;
}

export function findTargetEngine(id: string | undefined): VisualTargetEngine {
  return visualTargetEngines.find((engine) => engine.id === id) ?? chat;
}
