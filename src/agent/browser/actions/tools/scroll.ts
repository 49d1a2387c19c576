import { actionText } from "#conversation/protocol/agent-action.ts";
import { scrollPage } from "../../page/scroll-page.ts";
import { callInPage } from "../../page/script-methods.ts";
import { withPage, type ToolHandler } from "../tool-step.ts";

export const scroll: ToolHandler = async (step) => {
  const { agent, action, signal } = step;
  const direction = actionText(action, "direction", "text").toLowerCase() || "down";
  const answer = await callInPage(agent, scrollPage, [direction, actionText(action, "target")]);
  signal.throwIfAborted();
  await agent.waitForNetworkAndDomIdle();
  if (!answer.ok) return `❌ The page can't be scrolled: ${answer.error}`;
  agent.logActivity(action.tool, `Scrolled ${direction} on ${agent.currentTitle || agent.currentUrl}`);
  return withPage(step, answer.value ? `✅ Scrolled ${direction}.` : `⚠️ The page does not go further ${direction}.`);
};
