import { bindActiveBotVoice } from "#bots/voices/active-bot-binding.ts";
import { shorten } from "#common/text/shorten.ts";
import { observable, type Listener } from "#platform/state/observable.ts";
import { onBroadcast, sendBroadcast, windowId } from "#platform/windows/broadcast.ts";
import { windowFlashAttention } from "#platform/windows/window-attention.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { personaId, platformPersonaStore } from "./platform-persona.ts";
import { buildRelayAcknowledgement, reduceToSpeakableText } from "./speakable-text.ts";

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
  /** One line for the screen, where the text's beginning doesn't serve. */
  previewText?: string;
  settings: AppSettings;
  /** The owner waits for it: he has asked, or the chat is with this program. */
  isAwaited: boolean;
  /** The program can't go on without him. */
  isBlocker?: boolean;
}

/** What a program wants to say: the newest only. */
export interface PlatformAttentionAlert {
  reason: "needs_approval" | "finished";
  /** One line for the screen. */
  previewText: string;
  spokenText: string;
}

interface VoicesState {
  /** By the persona's id. */
  alerts: Readonly<Partial<Record<string, PlatformAttentionAlert>>>;
  /** Whose voice sounds at the moment, in whichever window; "" for nobody's. */
  speakerId: string;
}

const longestPreview = 140;
/** Somebody else may have begun to speak at the same moment. */
const breathMs = 220;
/** A window that crashes doesn't tell that it has ended, and a recording never does. */
const missedEndMs = 2_000;
const waiting = new Set<string>();
const state = observable<VoicesState>({ alerts: {}, speakerId: "" });
let isListening = false;
let speakerWatch: ReturnType<typeof setInterval> | undefined;

/** Lets coding programs speak, each in its own voice. */
export const platformVoiceAnnouncer = {
  getState: state.getState,
  subscribe(listener: Listener<VoicesState>): () => void {
    listen();
    return state.subscribe(listener);
  },

  /** At once when the owner waits for it and nobody else speaks. Otherwise it waits for the others, or until he turns to the program. */
  async speakPlatformReply({ platformId, markdown, previewText, settings, isAwaited, isBlocker = false }: PlatformReply): Promise<boolean> {
    const id = personaId(platformId);
    // Where nothing is heard, the screens still show who needs the owner.
    const spokenText = isHeard(settings) ? speakable(id, markdown, settings, isBlocker) : "";
    if (isAwaited && !spokenText) {
      // It stands in the chat, which he may not be looking at.
      windowFlashAttention(true, id);
      return false;
    }
    if (isAwaited && !botVoiceEngine.isAnotherBotSpeaking(id)) {
      clearPendingAlert(id);
      return playWithPersonaVoice(id, spokenText, settings);
    }
    const preview = previewText || reduceToSpeakableText(markdown, "short_summary", { voiceMode: "concise", speechVerbosity: settings.speechVerbosity });
    markPlatformNeedsAttention(id, {
      reason: isBlocker ? "needs_approval" : "finished", previewText: shorten(preview || "Finished update", longestPreview), spokenText,
    });
    if (isAwaited) speakAfterOthers(id, settings);
    return false;
  },

  /** The owner has turned to the program. Unless he has asked to hear it now, it lets others finish. */
  async consumeAndSpeakPendingAlert(platformId: string, settings: AppSettings, { allowPreemptLocalSpeaker = false } = {}): Promise<boolean> {
    const id = personaId(platformId);
    if (!state.getState().alerts[id]) return false;
    if (!allowPreemptLocalSpeaker && botVoiceEngine.isAnotherBotSpeaking(id)) {
      speakAfterOthers(id, settings);
      return false;
    }
    const text = clearPendingAlert(id);
    return text !== "" && platformPersonaStore.getPersona(id).voiceEnabled && playWithPersonaVoice(id, text, settings);
  },

  /** What the alert is about is settled. The program may want something else by now. */
  callOff(platformId: string, alert: PlatformAttentionAlert): void {
    const id = personaId(platformId);
    if (state.getState().alerts[id] === alert) clearPendingAlert(id);
  },

  async speakTaskStartConfirmation({ platformId, platformName, promptText, transport, settings }: TaskStartConfirmation): Promise<boolean> {
    const id = personaId(platformId);
    clearPendingAlert(id);
    if (!platformPersonaStore.getPersona(id).voiceEnabled || !isHeard(settings) || botVoiceEngine.isAnotherBotSpeaking(id)) return false;
    return playWithPersonaVoice(id, buildRelayAcknowledgement(platformName, promptText, transport), settings);
  },

  /** How far the program is. Later, that is worth nothing: it waits for nobody. */
  async speakNavigationCalloutWithActivePersona({ platformId, markdown, settings }: Pick<PlatformReply, "platformId" | "markdown" | "settings">): Promise<boolean> {
    const id = personaId(platformId);
    const text = speakable(id, markdown, settings, false, true);
    return text !== "" && isHeard(settings) && !botVoiceEngine.isAnotherBotSpeaking(id) && playWithPersonaVoice(id, text, settings);
  },

  /** Lets the owner hear what he has chosen. */
  previewPersonaVoice: (platformId: string, settings: AppSettings): Promise<boolean> =>
    playWithPersonaVoice(personaId(platformId), "Hello! I am docked and ready to code with you using your local voice model.", { ...settings, voiceEnabled: true }),
};

/** Follows what programs say and want to say in all windows, from the first use on. */
function listen(): void {
  if (isListening) return;
  isListening = true;
  onBroadcast("daravor_platform_persona", (signal) => {
    const { type, platformId } = signal;
    if (type === "stop_speech") silence(platformId);
    else if (signal.windowId !== windowId) setAlert(platformId, type === "attention_alert" ? signal : undefined);
  });
  onBroadcast("vyra_swarm_bus", (signal) => {
    if (signal.type !== "swarm:bridge-message") setSpeaker(signal.type === "swarm:voice-speaking-start" ? signal.botId : "");
  });
}

function silence(id: string): void {
  if (botVoiceEngine.activeBotId === id) botVoiceEngine.stopSpeaking();
  // The window in which it spoke may have been closed.
  if (state.getState().speakerId === id) setSpeaker("");
}

function setSpeaker(speakerId: string): void {
  clearInterval(speakerWatch);
  if (speakerId) speakerWatch = setInterval(() => botVoiceEngine.getActiveGlobalSpeaker() ?? setSpeaker(""), missedEndMs);
  state.update((current) => (current.speakerId === speakerId ? current : { ...current, speakerId }));
}

function setAlert(id: string, alert: PlatformAttentionAlert | undefined): void {
  windowFlashAttention(alert !== undefined, id);
  state.update((current) => ({ ...current, alerts: { ...current.alerts, [id]: alert } }));
}

function speakable(id: string, markdown: string, { speechVerbosity }: AppSettings, isBlocker: boolean, isCallout = false): string {
  const { voiceEnabled, speechMode } = platformPersonaStore.getPersona(id);
  const { activeVoiceMode } = botVoiceEngine;
  const voiceMode = isCallout && activeVoiceMode !== "copilot_silent" ? "navigator_live" : activeVoiceMode;
  return voiceEnabled ? reduceToSpeakableText(markdown, speechMode, { voiceMode, speechVerbosity, isBlocker }) : "";
}

function isHeard({ voiceEnabled, autoSpeak }: AppSettings): boolean {
  return voiceEnabled && (autoSpeak || botVoiceEngine.isLiveSession);
}

/** Every window shows it, until the owner turns to the program in one of them. */
function markPlatformNeedsAttention(id: string, alert: PlatformAttentionAlert): void {
  listen();
  setAlert(id, alert);
  sendBroadcast("daravor_platform_persona", { type: "attention_alert", platformId: id, windowId, ...alert });
}

/** Gives what is to be heard. */
function clearPendingAlert(id: string): string {
  const alert = state.getState().alerts[id];
  if (!alert) return "";
  setAlert(id, undefined);
  sendBroadcast("daravor_platform_persona", { type: "attention_cleared", platformId: id, windowId });
  return alert.spokenText;
}

function speakAfterOthers(id: string, settings: AppSettings): void {
  if (waiting.has(id)) return;
  waiting.add(id);
  let isSilenceWanted = false;
  const speakSoon = () => setTimeout(() => {
    if (botVoiceEngine.isAnotherBotSpeaking(id) || !waiting.delete(id)) return;
    stopListening();
    clearInterval(watch);
    // Whoever has silenced the studio doesn't want to hear the next one instead.
    if (!isSilenceWanted) void platformVoiceAnnouncer.consumeAndSpeakPendingAlert(id, settings);
  }, breathMs);
  const stopListening = onBroadcast("vyra_swarm_bus", (signal) => {
    if (signal.type !== "swarm:voice-speaking-end") return;
    isSilenceWanted = signal.isStopped === true;
    speakSoon();
  });
  const watch = setInterval(speakSoon, missedEndMs);
}

/** Gives true once all has been said. */
async function playWithPersonaVoice(id: string, text: string, settings: AppSettings): Promise<boolean> {
  listen();
  const giveBack = () => bindActiveBotVoice();
  botVoiceEngine.setActiveBotVoiceProfile(platformPersonaStore.getPersona(id).voiceProfile, id);
  botVoiceEngine.giveBackVoice = giveBack;
  try {
    await botVoiceEngine.speak(text, settings, { speakerBotId: id, splitFirstClauseForLowLatency: true });
  } finally {
    // Else the studio's own voice would take over in the middle of what is said next.
    if (botVoiceEngine.giveBackVoice === giveBack) giveBack();
  }
  return true;
}
