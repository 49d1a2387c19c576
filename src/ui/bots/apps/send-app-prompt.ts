import { botManager } from "#bots/manager/bot-manager.ts";
import { findSession, getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import { projectOfChat } from "#projects/chats/project-of-chat.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { sendChatMessage } from "#turn/send-chat-message.ts";
import { activateBot, openBotConversationIn } from "#turn/sessions/open-bot-conversation.ts";

/** A bot's app says something to its bot, in that bot's chat. No word of it is the owner's, and the chat shows so. */
export function sendAppPrompt(botId: string, workspaceId: string, prompt: string): void {
  const bot = botManager.getState().activeBotId === botId ? botManager.getActiveBot() : activateBot(botId);
  if (!bot) return;
  const { projects } = projectHub.getState();
  // From another company's chat, the bot would find none of the app's data. What is kept outside of projects, it finds from each.
  const project = projects.find(({ id }) => id === workspaceId) ?? projectOnScreen();
  const chat = findSession(getCurrentChatSessionId());
  const isThere = chat?.botId === botId && projectOfChat(chat, projects)?.id === project?.id;
  if (!isThere) openBotConversationIn(project, bot);
  void sendChatMessage(prompt, undefined, { isFromPanel: true, ownersWords: "", compactDisplayLabel: `From the app of ${bot.icon} ${bot.name}:\n${prompt}` });
}
