import { botOrCofounder } from "#bots/catalogue/official-bot-catalogue.ts";
import { knownBots } from "#bots/manager/known-bots.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { useServiceState } from "../kit/hooks/use-service-state.ts";

/** Whether a reply is on its way in the chat on screen. */
export function useIsChatBusy(): boolean {
  return useServiceState(chatStore, ({ busySessionId, activeSessionId }) => busySessionId !== null && busySessionId === activeSessionId);
}

/** Who answers in the chat on screen. The first message of all begins a chat with the active bot. */
export function useChatBot(): BotRecord | undefined {
  return useBotOf(useServiceState(chatStore, ({ activeSessionId }) => activeSessionId));
}

/** Who works in any chat, or answers in the one on screen. */
export function useBotAtWork(): BotRecord | undefined {
  return useBotOf(useServiceState(chatStore, ({ busySessionId, activeSessionId }) => busySessionId ?? activeSessionId));
}

function useBotOf(chatId: string | null): BotRecord | undefined {
  const botId = useServiceState(chatStore, ({ sessions }) => sessions.find(({ id }) => id === chatId)?.botId);
  return useServiceState(knownBots, ({ bots, activeBotId }) => botOrCofounder(bots, botId || activeBotId));
}
