import { botManager } from "#bots/manager/bot-manager.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import type { ExtendedTool } from "./extended-tools.ts";

/** The turn ends with the question, and the owner's answer begins the next one. */
export const askUser: ExtendedTool = async (action, { logActivity }) => {
  const question = actionText(action, "question", "text", "content", "query").trim();
  if (!question) return '⚠️ ask_user needs a "question".';
  logActivity(action.tool, `Asked: ${question.slice(0, 160)}`);
  return botManager.pauseActiveTaskForUser(question);
};
