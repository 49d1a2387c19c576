import type { BotVoiceProfile } from "#common/voice/voice-profile.ts";
import type { FacedBot } from "../faces/face-choice.ts";
import type { BotManagerCore } from "./bot-manager-core.ts";
import type { BotRecord } from "./bot-records.ts";

export type PlatformFace = Omit<FacedBot, "id" | "category"> & Pick<BotRecord, "customFacePrompt">;

/** Coding programs have faces and voices as bots do, but are none: what keeps them stands behind this. */
export interface PlatformStudioBridge {
  /** The program as a bot would be. */
  findBot(platformBotId: string): BotRecord;
  /** Those that the owner has changed. */
  findBots(): BotRecord[];
  updateFace(platformBotId: string, face: PlatformFace): void;
  updateVoice(platformBotId: string, voice: BotVoiceProfile): void;
}

const platformPrefix = "platform:";

export function isPlatformBot(botId: string): boolean {
  return botId.startsWith(platformPrefix);
}

/** Whom faces and voices belong to. */
export interface FacedBots extends Pick<BotManagerCore, "getState" | "find" | "changeBot" | "save" | "emit"> {
  findWearers(): readonly BotRecord[];
}

/** The manager's bots, and the coding programs beside them. */
export function withPlatforms(core: BotManagerCore): FacedBots {
  const bridgeTo = (botId: string | null) => (botId && isPlatformBot(botId) ? core.platformStudio : null);
  return {
    getState: core.getState,
    findWearers: () => [...core.getState().bots, ...(core.platformStudio?.findBots() ?? [])],
    find: (botId) => (botId && bridgeTo(botId)?.findBot(botId)) || core.find(botId),
    changeBot(botId, change) {
      const bridge = bridgeTo(botId);
      if (!bridge) return core.changeBot(botId, change);
      const before = bridge.findBot(botId);
      const { facePresetId, avatarDisplayMode, customAvatarUrl, customFrames, customFacePrompt, voiceProfile = {} } = change(before);
      bridge.updateFace(botId, { facePresetId, avatarDisplayMode, customAvatarUrl, customFrames, customFacePrompt });
      if (voiceProfile !== before.voiceProfile) bridge.updateVoice(botId, voiceProfile);
    },
    save: () => core.save(),
    emit: () => core.emit(),
  };
}
