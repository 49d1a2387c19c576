import { botManager } from "#bots/manager/bot-manager.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { getDefaultVoiceProfileForBot } from "#bots/voices/voice-profile.ts";
import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import type { ChatSession } from "#conversation/session/chat-types.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { newSession } from "./new-session.ts";

/** Opens a bot's own chat, made where there is none yet. */
export function openBotConversation(bot: BotRecord): void {
  const existing = findSession(bot.conversationId ?? "") ?? chatStore.getState().sessions.find(({ botId }) => botId === bot.id);
  const session = existing ?? addBotSession(bot);
  chatStore.setActiveSession(session.id);
  if (bot.conversationId !== session.id) botManager.setBotConversationId(bot.id, session.id);
}

/** The owner chose a bot: it takes the floor, and says what it has been waiting to say. */
export function selectBotForChat(botId: string): void {
  const { spokenText } = botManager.consumePendingSpokenAlert(botId);
  botManager.selectBot(botId, undefined, true);
  const bot = botManager.getState().bots.find(({ id }) => id === botId);
  if (!bot) return;
  openBotConversation(bot);
  speakAlert(bot, spokenText);
}

export function speakAlert(bot: BotRecord, text: string | null): void {
  if (!text) return;
  botVoiceEngine.setActiveBotVoiceProfile(bot.voiceProfile ?? getDefaultVoiceProfileForBot(bot), bot.id);
  botVoiceEngine.speak(text, loadSettings(), { speakerBotId: bot.id, splitFirstClauseForLowLatency: true });
}

function addBotSession(bot: BotRecord): ChatSession {
  const session = newSession({ id: `session_bot_${bot.id}_${Date.now()}`, title: `${bot.icon} ${bot.name}`, botId: bot.id });
  chatStore.updateSessions((sessions) => [session, ...sessions]);
  return session;
}
