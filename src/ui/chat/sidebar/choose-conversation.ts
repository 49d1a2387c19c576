import { botManager } from "#bots/manager/bot-manager.ts";
import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { activateBot } from "./choose-bot.ts";
import { projectOfChat } from "./project-of-chat.ts";

/** Opens a chat, and turns the studio to the bot and the project that it belongs to. */
export function chooseConversation(sessionId: string): void {
  chatStore.setActiveSession(sessionId);
  const session = findSession(sessionId);
  if (!session) return;
  if (session.botId !== botManager.getState().activeBotId) activateBot(session.botId);
  const project = projectOfChat(session, projectHub.getState().projects);
  if (project) void projectHub.selectProject(project.id);
}
