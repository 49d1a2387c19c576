import { botManager } from "#bots/manager/bot-manager.ts";
import { botOfChat } from "#bots/manager/bot-of-chat.ts";
import { findSession, getCurrentChatSessionId, whenChatsAreThere } from "#conversation/session/chat-store.ts";
import { updateSettings } from "#settings/settings-store.ts";
import { activateBot, openBotConversation } from "#turn/sessions/open-bot-conversation.ts";
import { startNewChatSession } from "#turn/sessions/start-new-chat-session.ts";
import { arrangePanes } from "../../frame/arrange-panes.ts";
import { frameLayout } from "../../frame/frame-layout.ts";
import { getViewport } from "../../kit/hooks/use-viewport.ts";
import { showAppOfChosen } from "./app-of-chosen-bot.ts";

/** The bot becomes the active one and opens its chat. */
export function chooseBot(botId: string): void {
  frameLayout.uncoverChat();
  const wasActive = botManager.getState().activeBotId === botId;
  const bot = activateBot(botId, applyPersonality);
  const { dockSide } = arrangePanes(frameLayout.getState(), getViewport(), { width: innerWidth, height: innerHeight });
  // He has chosen the bot to talk with it.
  void showAppOfChosen(botId, dockSide !== "over");
  // Its own chat stays; but with another bot's chat on screen, nothing would seem to happen.
  const isItsChat = findSession(getCurrentChatSessionId())?.botId === botId;
  if (bot && (!wasActive || !isItsChat)) openBotConversation(bot);
}

/** For the project on screen, also where he has talked with it in another one. */
export function beginChatWith(botId: string): void {
  frameLayout.uncoverChat();
  if (activateBot(botId, applyPersonality)) whenChatsAreThere(() => void startNewChatSession(botId));
}

export function activateBotOfChat(sessionId: string): void {
  const bot = botOfChat(sessionId);
  if (bot && bot.id !== botManager.getState().activeBotId) activateBot(bot.id, applyPersonality);
}

/** One that the owner has written himself stays until he chooses another: it isn't this bot's alone. */
export function applyPersonality(personality: string): void {
  void updateSettings((settings) => {
    const isOwners = (id: string) => settings.customPersonalities?.some((persona) => persona.id === id);
    return isOwners(settings.botPersonality) && !isOwners(personality) ? settings : { ...settings, botPersonality: personality, personality };
  });
}
