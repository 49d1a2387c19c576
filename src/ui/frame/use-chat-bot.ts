import { botManager } from "#bots/manager/bot-manager.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { useServiceState } from "../kit/hooks/use-service-state.ts";

/** Who answers in the chat on screen. The first message of all begins a chat with the active bot. */
export function useChatBot(): BotRecord | undefined {
  const botId = useServiceState(chatStore, ({ sessions, activeSessionId }) => sessions.find(({ id }) => id === activeSessionId)?.botId);
  return useServiceState(botManager, ({ bots, activeBotId }) => bots.find(({ id }) => id === (botId || activeBotId)));
}
