/*
 * Puts off loading the voices module until a voice operation is called. Each method imports it,
 * builds the operations over a core that also knows the coding programs, and passes its arguments
 * on. A failed import therefore rejects the call that needed it.
 */
import type { BotManagerCore } from "../bot-manager-core.ts";
import type { BotManager, BotVoiceOperations } from "../bot-manager-types.ts";
import { withPlatforms } from "../platform-studio.ts";

/** They load with the first voice that is changed: opening the studio needs none of it. */
export function createVoiceOperations(core: BotManagerCore, manager: BotManager): BotVoiceOperations {
  // The import is cached after the first time, but createBotVoices runs at each call: what it
  // keeps in its own closure doesn't last from one call to the next.
  const load = async () => (await import("../../voices/bot-voices.ts")).createBotVoices(withPlatforms(core), manager);
  return {
    updateBotVoiceProfile: async (...given) => (await load()).updateBotVoiceProfile(...given),
    forgetBotVoice: async (...given) => (await load()).forgetBotVoice(...given),
    autoCreateAndInstallVoicesForAllBots: async (...given) => (await load()).autoCreateAndInstallVoicesForAllBots(...given),
    takeBackVoicesForAllBots: async () => (await load()).takeBackVoicesForAllBots(),
    updateBotTraitsAndMood: async (...given) => (await load()).updateBotTraitsAndMood(...given),
    createAndInstallVoiceForBot: async (...given) => (await load()).createAndInstallVoiceForBot(...given),
    importOrCloneVoiceForBot: async (...given) => (await load()).importOrCloneVoiceForBot(...given),
    getVoiceProfileForAvatarFace: async (...given) => (await load()).getVoiceProfileForAvatarFace(...given),
    getSavedCustomVoices: async () => (await load()).getSavedCustomVoices(),
  };
}
