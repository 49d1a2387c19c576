import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";

/** Only pages of real Chrome have a window beside which the tools can open; docked ones are inspected by the agent. */
export async function toggleDevToolsPanel({ viewMode }: DockedBrowserAgent): Promise<string> {
  const answer = viewMode === "chrome" ? await getShellBridge()?.toggleBrowserDevTools?.().catch(() => null) : null;
  if (!answer?.ok) return "Chrome DevTools telemetry is active.";
  return `${answer.opened ? "Opened" : "Closed"} visual Chrome DevTools Inspector (${answer.target}).`;
}
