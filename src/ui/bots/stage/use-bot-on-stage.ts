import type { BotRecord } from "#bots/manager/bot-records.ts";
import { directPlatformRelay } from "#workbench/platforms/direct-platform-relay.ts";
import { botOfPlatform, platformPersonaStore } from "#workbench/platforms/platform-persona.ts";
import { useChatBot } from "../../frame/use-chat-bot.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";

/** Who the owner talks to: a coding program, unless its face is to be hidden, or the bot of the chat on screen. */
export function useBotOnStage(): BotRecord | undefined {
  const bot = useChatBot();
  const platform = useServiceState(directPlatformRelay);
  useServiceState(platformPersonaStore);
  return platform && platformPersonaStore.getPersona(platform.id).facePlacement !== "hidden" ? botOfPlatform(platform) : bot;
}
