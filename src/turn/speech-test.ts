import { botManager } from "#bots/manager/bot-manager.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { directPlatformRelay } from "#workbench/platforms/direct-platform-relay.ts";
import type { SendChatOptions } from "./send-chat-options.ts";

/**
 * Whether a turn may be heard on this device. The answer is to be asked for again before every piece of
 * text, for the owner may have turned to another bot, or another bot may have begun to speak.
 */
export function speechTest(options: SendChatOptions): (isKeptHere: boolean) => boolean {
  const isSilent = options.suppressDesktopSpeaker === true || options.isRemoteIncoming === true;
  const startBotId = botManager.getActiveBot()?.id;
  return (isKeptHere) => {
    if (isSilent) return false;
    if (!isKeptHere && directPlatformRelay.getActiveDirectPlatform()) return false;
    if (startBotId && botManager.getActiveBot()?.id !== startBotId) return false;
    return !botVoiceEngine.isAnotherBotSpeaking(startBotId ?? "main");
  };
}
