import { z } from "zod";
import { botManager } from "#bots/manager/bot-manager.ts";
import { botRecordSchema, type BotRecord } from "#bots/manager/bot-records.ts";
import type { PlatformFace } from "#bots/manager/platform-studio.ts";
import { faceBundleSchema } from "#common/bots/face-bundle.ts";
import { entriesByName } from "#common/stored/entries.ts";
import { withoutUndefined } from "#common/without-undefined.ts";
import { botVoiceProfileSchema, type BotVoiceProfile } from "#common/voice/voice-profile.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { sendBroadcast, windowId } from "#platform/windows/broadcast.ts";
import { resolveVoicePersona } from "#voice/catalogue/voice-personas.ts";

/** How much the owner wants to hear of a coding program; by default as much as of the studio's own replies. */
const platformSpeechModes = ["follow_vyra_voice", "short_summary", "smart_skip_code", "full_reply", "muted"] as const;
export type PlatformSpeechMode = (typeof platformSpeechModes)[number];

/** What the owner says to a program waits in the text field until he has read it, or is sent at once. */
const dictationSubmitModes = ["paste_review", "auto_send"] as const;

/** Where its face shows while the owner talks to it. */
const facePlacements = ["auto", "hidden"] as const;

/** How a coding program shows up in the chat, how it looks and how it sounds. */
export interface PlatformPersona extends PlatformFace {
  facePlacement: (typeof facePlacements)[number];
  /** "unified_bot": it shares the studio's chat. */
  chatMode: string;
  win32RelayAutoSubmit: boolean;
  voiceProfile: BotVoiceProfile;
  voiceEnabled: boolean;
  speechMode: PlatformSpeechMode;
  dictationSubmitMode: (typeof dictationSubmitModes)[number];
}

type PersonaChange = Partial<Pick<PlatformPersona, "voiceProfile" | "voiceEnabled" | "speechMode" | "dictationSubmitMode" | "facePlacement">> & PlatformFace;

/** What the owner has changed. */
const personas = storedRecord({
  key: "daravor_platform_personas_v1",
  schema: entriesByName(z.object({
    facePresetId: z.string().optional().catch(undefined),
    avatarDisplayMode: botRecordSchema.shape.avatarDisplayMode.catch(undefined),
    customAvatarUrl: z.string().optional().catch(undefined),
    customFrames: faceBundleSchema.optional().catch(undefined),
    customFacePrompt: z.string().optional().catch(undefined),
    facePlacement: z.enum(facePlacements).optional().catch(undefined),
    voiceProfile: botVoiceProfileSchema.optional().catch(undefined),
    voiceEnabled: z.boolean().optional().catch(undefined),
    speechMode: z.enum(platformSpeechModes).optional().catch(undefined),
    dictationSubmitMode: z.enum(dictationSubmitModes).optional().catch(undefined),
  })),
  initial: {},
});

/** Each program looks and sounds different from the start. The first word that its name holds decides. */
const platformPersonaDefaults: readonly [word: string, geminiVoiceName: string, facePresetId: string][] = [
  ["zerudoravoz", "Kore", "coder_matrix"], ["cursor", "Orus", "3d_hologram"], ["claude", "Despina", "wealth_oracle"], ["windsurf", "Zephyr", "guardian_halo"],
  ["vscode", "Alnilam", "gamer_valkyrie"], ["codex", "Puck", "coder_matrix"], ["", "Charon", "coder_matrix"],
];
/** The page's store is small. Longer pictures stand beside the portraits. */
const longestStoredFrames = 20_000;

export const platformPersonaStore = {
  getState: personas.getState,
  subscribe: personas.subscribe,

  getPersona(platformId: string): PlatformPersona {
    const {
      voiceProfile = {}, voiceEnabled = true, speechMode = "follow_vyra_voice", dictationSubmitMode = "paste_review", facePlacement = "auto", ...face
    } = personas.getState()[personaId(platformId)] ?? {};
    const [, usualVoice, usualFace] = platformPersonaDefaults.find(([word]) => platformId.toLowerCase().includes(word)) ?? [];
    const { geminiVoiceName, kokoroVoiceId } = resolveVoicePersona(usualVoice);
    return {
      ...face, facePresetId: face.facePresetId || usualFace, facePlacement,
      chatMode: "unified_bot", win32RelayAutoSubmit: false, voiceEnabled: voiceEnabled && speechMode !== "muted", speechMode, dictationSubmitMode,
      voiceProfile: { engine: "kokoro", geminiVoiceName, kokoroVoiceId, basePitch: 1, baseRate: 1, ...withoutUndefined(voiceProfile) },
    };
  },

  updatePersona(platformId: string, change: PersonaChange): void {
    const id = personaId(platformId);
    if (change.voiceEnabled === false || change.speechMode === "muted") stopPlatformSpeech(id);
    personas.update((current) => ({ ...current, [id]: { ...current[id], ...change } }));
  },

  toggleVoiceEnabled(platformId: string): void {
    const { voiceEnabled, speechMode } = platformPersonaStore.getPersona(platformId);
    const isMuted = !voiceEnabled && speechMode === "muted";
    platformPersonaStore.updatePersona(platformId, { voiceEnabled: !voiceEnabled, ...(isMuted && { speechMode: "follow_vyra_voice" }) });
  },
};

botManager.registerPlatformStudioBridge({
  findBot: (id) => botOfPlatform({ id, name: "The program" }),
  findBots: () => Object.keys(personas.getState()).map((id) => botOfPlatform({ id, name: "The program" })),
  updateFace(id, { customFrames, ...face }) {
    const isShort = JSON.stringify(customFrames ?? "").length < longestStoredFrames;
    platformPersonaStore.updatePersona(id, { ...face, customFrames: isShort ? customFrames : undefined });
  },
  updateVoice: (id, voiceProfile) => platformPersonaStore.updatePersona(id, { voiceProfile }),
});

/** The program as a bot would be: where both are shown, they look alike. */
export function botOfPlatform({ id, name }: Record<"id" | "name", string>): BotRecord {
  const { facePresetId, avatarDisplayMode, customAvatarUrl, customFrames, customFacePrompt, voiceProfile } = platformPersonaStore.getPersona(id);
  return {
    id: personaId(id), name, icon: "💻", badge: "Coding program", category: "coding", shortDescription: "A software engineer", systemPrompt: "", customFeatures: [], trustedUrls: [],
    facePresetId, avatarDisplayMode, customAvatarUrl, customFrames, customFacePrompt, voiceProfile,
  };
}

/** In whichever window it speaks. */
export function stopPlatformSpeech(platformId: string): void {
  sendBroadcast("daravor_platform_persona", { type: "stop_speech", platformId: personaId(platformId), windowId });
}

export function personaId(platformId: string): string {
  return platformId.startsWith("platform:") ? platformId : `platform:${platformId}`;
}
