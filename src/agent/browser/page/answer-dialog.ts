import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";

/** Answers what the page asks. Without a text, a prompt keeps the one it came with. */
export async function answerDialog(agent: DockedBrowserAgent, accept: boolean, text?: string): Promise<void> {
  if (agent.viewMode !== "chrome") {
    agent.pageDialogs.delete(agent.activeTabId);
    await agent.getActiveWebview()?.answerDialog(accept, text);
  } else if (text === undefined) await agent.pressKeyInRealChrome(accept ? "Enter" : "Escape");
  else await getShellBridge()?.chromeInput?.({ type: "insertText", text });
}
