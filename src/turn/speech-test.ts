import { botManager } from "#bots/manager/bot-manager.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { directPlatformRelay } from "#workbench/platforms/direct-platform-relay.ts";
import type { RoutedMessage } from "./routed-message.ts";
import { isSilent } from "./send-chat-options.ts";

/**
 * Whether a turn may be heard on this device. The answer is to be asked for again before every piece of
 * text, for the owner may have turned to another bot, or another bot may have begun to speak.
 */
export function speechTest({ options, activeBotId, isKeptHere }: RoutedMessage): () => boolean {
  return () => {
    if (isSilent(options)) return false;
    if (!isKeptHere && directPlatformRelay.getActiveDirectPlatform()) return false;
    if (activeBotId && botManager.getActiveBot()?.id !== activeBotId) return false;
    return !botVoiceEngine.isAnotherBotSpeaking(activeBotId ?? "main");
  };
}
