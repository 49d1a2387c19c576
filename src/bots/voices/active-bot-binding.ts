import { callBotsByName } from "#voice/listening/bot-calls.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { botManager } from "../manager/bot-manager.ts";
import { getDefaultVoiceProfileForBot, hasOwnVoice } from "./voice-profile.ts";

/** Gives the voice engine the active bot's voice and id. To be called, too, when somebody else has borrowed the engine. */
export function bindActiveBotVoice(): void {
  const bot = botManager.getActiveBot();
  // A bot without a voice of its own speaks as the owner's settings say.
  botVoiceEngine.setActiveBotVoiceProfile(bot && hasOwnVoice(bot) ? getDefaultVoiceProfileForBot(bot) : null, bot?.id ?? "main");
}

/** Keeps it so while bots are chosen and changed, and lets the owner call each by its name. Gives back what ends that. */
export function startActiveBotVoiceBinding(): () => void {
  let bound = botManager.getActiveBot();
  let called: unknown[] = [];
  const followNames = () => {
    const { bots, activeBotId } = botManager.getState();
    if (bots === called[0] && activeBotId === called[1]) return;
    called = [bots, activeBotId];
    // Of two that are called alike, he means the one that he talks with.
    callBotsByName(bots.toSorted((one, other) => Number(other.id === activeBotId) - Number(one.id === activeBotId)));
  };
  bindActiveBotVoice();
  followNames();
  return botManager.subscribe(() => {
    followNames();
    const bot = botManager.getActiveBot();
    if (bot?.id === bound?.id && bot?.voiceProfile === bound?.voiceProfile) return;
    // Who is chosen takes the floor.
    if (bot?.id !== bound?.id && botVoiceEngine.activeBotId === (bound?.id ?? "main")) botVoiceEngine.stopSpeaking();
    bound = bot;
    // A coding program that speaks would go on in the bot's voice. It gives the engine back itself.
    if (!botVoiceEngine.activeBotId.startsWith("platform:")) bindActiveBotVoice();
  });
}
