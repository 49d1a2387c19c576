import { z } from "zod";
import { entriesByName } from "#common/stored/entries.ts";
import { withoutUndefined } from "#common/without-undefined.ts";
import { botVoiceProfileSchema, type BotVoiceProfile } from "#common/voice/voice-profile.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { sendBroadcast, windowId } from "#platform/windows/broadcast.ts";
import { resolveVoicePersona } from "#voice/catalogue/voice-personas.ts";
import { platformSpeechModes, type PlatformSpeechMode } from "./speakable-text.ts";

/** What the owner says to a program waits in the text field until he has read it, or is sent at once. */
const dictationSubmitModes = ["paste_review", "auto_send"] as const;

/** How a coding program shows up in the chat, and how it sounds. */
export interface PlatformPersona {
  /** "unified_bot": it shares the studio's chat. */
  chatMode: string;
  win32RelayAutoSubmit: boolean;
  voiceProfile: BotVoiceProfile;
  voiceEnabled: boolean;
  speechMode: PlatformSpeechMode;
  dictationSubmitMode: (typeof dictationSubmitModes)[number];
}

type PersonaChange = Partial<Pick<PlatformPersona, "voiceProfile" | "voiceEnabled" | "speechMode" | "dictationSubmitMode">>;

/** What the owner has changed. */
const personas = storedRecord({
  key: "daravor_platform_personas_v1",
  schema: entriesByName(z.object({
    voiceProfile: botVoiceProfileSchema.optional().catch(undefined),
    voiceEnabled: z.boolean().optional().catch(undefined),
    speechMode: z.enum(platformSpeechModes).optional().catch(undefined),
    dictationSubmitMode: z.enum(dictationSubmitModes).optional().catch(undefined),
  })),
  initial: {},
});

/** Each program sounds different from the start. The first word that its name holds decides. */
const usualVoices: readonly [word: string, geminiVoiceName: string][] = [
  ["zerudoravoz", "Kore"], ["cursor", "Orus"], ["claude", "Despina"], ["windsurf", "Zephyr"], ["vscode", "Alnilam"], ["codex", "Puck"], ["", "Charon"],
];

export const platformPersonaStore = {
  getState: personas.getState,
  subscribe: personas.subscribe,

  getPersona(platformId: string): PlatformPersona {
    const {
      voiceProfile = {}, voiceEnabled = true, speechMode = "follow_vyra_voice", dictationSubmitMode = "paste_review",
    } = personas.getState()[personaId(platformId)] ?? {};
    const [, usualVoice] = usualVoices.find(([word]) => platformId.toLowerCase().includes(word)) ?? [];
    const { geminiVoiceName, kokoroVoiceId } = resolveVoicePersona(usualVoice);
    return {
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

/** In whichever window it speaks. */
export function stopPlatformSpeech(platformId: string): void {
  sendBroadcast("daravor_platform_persona", { type: "stop_speech", platformId: personaId(platformId), windowId });
}

export function personaId(platformId: string): string {
  return platformId.startsWith("platform:") ? platformId : `platform:${platformId}`;
}
