import { botManager } from "#bots/manager/bot-manager.ts";
import { findSession, getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import { sendChatMessage } from "#turn/send-chat-message.ts";
import { activateBot, openBotConversation } from "#turn/sessions/open-bot-conversation.ts";

/** A bot's app says something to its bot, in that bot's chat. No word of it is the owner's, and the chat shows so. */
export function sendAppPrompt(botId: string, prompt: string): void {
  const bot = botManager.getState().activeBotId === botId ? botManager.getActiveBot() : activateBot(botId);
  if (!bot) return;
  if (findSession(getCurrentChatSessionId())?.botId !== botId) openBotConversation(bot);
  void sendChatMessage(prompt, undefined, { isWorkspacePrompt: true, compactDisplayLabel: `From the app of ${bot.icon} ${bot.name}:\n${prompt}` });
}
