import { z } from "zod";
import { bindActiveBotVoice } from "#bots/voices/active-bot-binding.ts";
import { withoutUndefined } from "#common/without-undefined.ts";
import { botVoiceProfileSchema, type BotVoiceProfile } from "#common/voice/voice-profile.ts";
import { observable } from "#platform/state/observable.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { onBroadcast } from "#platform/windows/broadcast.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { resolveVoicePersona } from "#voice/catalogue/voice-personas.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { buildRelayAcknowledgement, platformSpeechModes, reduceToSpeakableText, type PlatformSpeechMode } from "./speakable-text.ts";

/** How a coding program shows up in the chat, and how it sounds. */
export interface PlatformPersona {
  /** "unified_bot": it shares the studio's chat. */
  chatMode: string;
  win32RelayAutoSubmit: boolean;
  voiceProfile: BotVoiceProfile;
  speechMode: PlatformSpeechMode;
}

/** What the owner has changed. */
const personas = storedRecord({
  key: "daravor_platform_personas_v1",
  schema: z.record(z.string(), z.object({
    voiceProfile: botVoiceProfileSchema.optional().catch(undefined),
    speechMode: z.enum(platformSpeechModes).optional().catch(undefined),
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
    const { voiceProfile = {}, speechMode = "follow_vyra_voice" } = personas.getState()[personaId(platformId)] ?? {};
    const [, usualVoice] = usualVoices.find(([word]) => platformId.toLowerCase().includes(word)) ?? [];
    const { geminiVoiceName, kokoroVoiceId } = resolveVoicePersona(usualVoice);
    return {
      chatMode: "unified_bot", win32RelayAutoSubmit: false, speechMode,
      voiceProfile: { engine: "kokoro", geminiVoiceName, kokoroVoiceId, basePitch: 1, baseRate: 1, ...withoutUndefined(voiceProfile) },
    };
  },

  updatePersona(platformId: string, change: Partial<Pick<PlatformPersona, "voiceProfile" | "speechMode">>): void {
    const id = personaId(platformId);
    if (change.speechMode === "muted") platformVoiceAnnouncer.stopSpeaking(platformId);
    personas.update((current) => ({ ...current, [id]: { ...current[id], ...change } }));
  },
};

export interface TaskStartConfirmation {
  platformId: string;
  platformName: string;
  promptText: string;
  transport: string;
  settings: AppSettings;
}

interface PlatformReply {
  platformId: string;
  markdown: string;
  settings: AppSettings;
  /** The owner waits for it: he has asked, or the chat is with this program. */
  isAwaited: boolean;
  /** The program can't go on without him. */
  isBlocker?: boolean;
}

/** What a program wants to say, by its persona's id: the newest only. */
const alerts = observable<Readonly<Partial<Record<string, string>>>>({});
/** Somebody else may have begun to speak at the same moment. */
const breathMs = 220;
let speeches = 0;

/** Lets coding programs speak, each in its own voice. */
export const platformVoiceAnnouncer = {
  alerts,

  /** At once when the owner waits for it and nobody else speaks. Otherwise it waits for the others, or until he turns to the program. */
  async speakPlatformReply({ platformId, markdown, settings, isAwaited, isBlocker }: PlatformReply): Promise<boolean> {
    const id = personaId(platformId);
    const { speechMode } = platformPersonaStore.getPersona(id);
    const { speechVerbosity } = settings;
    const text = reduceToSpeakableText(markdown, speechMode, { voiceMode: botVoiceEngine.activeVoiceMode, speechVerbosity, isBlocker });
    if (!text || !isHeard(settings)) return false;
    if (isAwaited && !botVoiceEngine.isAnotherBotSpeaking(id)) return speakAs(id, text, settings);
    alerts.update((others) => ({ ...others, [id]: text }));
    if (isAwaited) speakAfterOthers(id, settings);
    return false;
  },

  /** The owner has turned to the program. */
  async consumeAndSpeakPendingAlert(platformId: string, settings: AppSettings): Promise<boolean> {
    const id = personaId(platformId);
    const text = takeAlert(id);
    return text !== "" && speakAs(id, text, settings);
  },

  async speakTaskStartConfirmation({ platformId, platformName, promptText, transport, settings }: TaskStartConfirmation): Promise<boolean> {
    const id = personaId(platformId);
    takeAlert(id);
    const isMuted = platformPersonaStore.getPersona(id).speechMode === "muted";
    if (isMuted || !isHeard(settings) || botVoiceEngine.isAnotherBotSpeaking(id)) return false;
    return speakAs(id, buildRelayAcknowledgement(platformName, promptText, transport), settings);
  },

  /** Lets the owner hear what he has chosen. */
  previewPersonaVoice: (platformId: string, settings: AppSettings): Promise<boolean> =>
    speakAs(personaId(platformId), "Hello! I am docked and ready to code with you using your local voice model.", { ...settings, voiceEnabled: true }),

  stopSpeaking(platformId: string): void {
    takeAlert(personaId(platformId));
    if (botVoiceEngine.activeBotId === personaId(platformId)) botVoiceEngine.stopSpeaking();
  },
};

function personaId(platformId: string): string {
  return platformId.startsWith("platform:") ? platformId : `platform:${platformId}`;
}

function isHeard({ voiceEnabled, autoSpeak }: AppSettings): boolean {
  return voiceEnabled && (autoSpeak || botVoiceEngine.isLiveSession);
}

function takeAlert(id: string): string {
  const { [id]: text = "", ...others } = alerts.getState();
  if (text) alerts.update(others);
  return text;
}

function speakAfterOthers(id: string, settings: AppSettings): void {
  const stop = onBroadcast("vyra_swarm_bus", (signal) => {
    if (signal.type !== "swarm:voice-speaking-end") return;
    setTimeout(() => {
      if (botVoiceEngine.isAnotherBotSpeaking(id)) return;
      stop();
      // Whoever has silenced the studio doesn't want to hear the next one instead.
      if (!signal.isStopped) void platformVoiceAnnouncer.consumeAndSpeakPendingAlert(id, settings);
    }, breathMs);
  });
}

/** Gives true once all has been said. */
async function speakAs(id: string, text: string, settings: AppSettings): Promise<boolean> {
  const speech = ++speeches;
  botVoiceEngine.setActiveBotVoiceProfile(platformPersonaStore.getPersona(id).voiceProfile, id);
  try {
    await botVoiceEngine.speak(text, settings, { speakerBotId: id, splitFirstClauseForLowLatency: true });
  } finally {
    // Else the studio's own voice would take over in the middle of what a program says next.
    if (speech === speeches) bindActiveBotVoice();
  }
  return true;
}
