import { botManager } from "#bots/manager/bot-manager.ts";
import { findSession, getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import { updateSettings } from "#settings/settings-store.ts";
import { openBotConversation, speakAlert } from "#turn/sessions/open-bot-conversation.ts";

/** The owner presses a bot in the sidebar: it becomes the active one and opens its chat. */
export function chooseBot(botId: string): void {
  const wasActive = botManager.getState().activeBotId === botId;
  const bot = activateBot(botId);
  void botManager.openBotWorkspaceUi(botId);
  // Its own chat stays; but with another bot's chat on screen, nothing would seem to happen.
  const isItsChat = findSession(getCurrentChatSessionId())?.botId === botId;
  if (bot && (!wasActive || !isItsChat)) openBotConversation(bot);
}

/** The bot says what it has been waiting to say, too. */
export function activateBot(botId: string) {
  const { spokenText } = botManager.consumePendingSpokenAlert(botId);
  void botManager.selectBot(botId, setPersonality, true);
  const bot = botManager.getState().bots.find(({ id }) => id === botId);
  if (bot) speakAlert(bot, spokenText);
  return bot;
}

function setPersonality(personality: string): void {
  void updateSettings((settings) => ({ ...settings, botPersonality: personality, personality }));
}
