import { onBroadcast, windowId } from "#platform/windows/broadcast.ts";
import { isPopoutCompanionWindow } from "#platform/windows/companion-window.ts";
import { whenIdle } from "#platform/windows/when-idle.ts";
import { onWindowEvent } from "#platform/windows/window-events.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { ownersVoiceMode } from "./catalogue/delivery-modes.ts";
import { botVoiceEngine } from "./voice-engine.ts";

/** Gives back what silences the window: others would wait for a speaker that is gone. */
export function startVoice(): () => void {
  let couldSpeak = speaksByItself(loadSettings());
  takeMode(loadSettings());
  const stops = [
    onWindowEvent("daravor-settings-updated", (settings) => {
      takeMode(settings);
      const canSpeak = speaksByItself(settings);
      if (couldSpeak && !canSpeak) botVoiceEngine.stopSpeaking();
      couldSpeak = canSpeak;
    }),
    onBroadcast("vyra_swarm_bus", (signal) => {
      if (signal.type === "swarm:voice-speaking-start" && signal.windowId !== windowId) botVoiceEngine.leaveFloorTo(signal.timestamp);
    }),
    whenIdle(() => void prepareLocalVoice()),
    () => botVoiceEngine.stopLiveVoiceSession(),
    // Who waits in another window may begin: its owner has closed this one, and hasn't asked for silence.
    () => botVoiceEngine.stopSpeaking({ makesRoom: true }),
  ];
  return () => stops.forEach((stop) => stop());
}

function speaksByItself({ voiceEnabled, autoSpeak }: AppSettings): boolean {
  return voiceEnabled && autoSpeak;
}

function takeMode(settings: AppSettings): void {
  const activeVoiceMode = ownersVoiceMode(settings);
  const { isVoiceModeEphemeral } = botVoiceEngine;
  if (!isVoiceModeEphemeral && activeVoiceMode !== botVoiceEngine.activeVoiceMode) botVoiceEngine.emitStatus({ activeVoiceMode });
}

/** The first reply would wait for the model, which takes seconds to load. */
async function prepareLocalVoice(): Promise<void> {
  if (isPopoutCompanionWindow()) return;
  const { completeBotVoiceEngine } = await import("./voice-parts.ts");
  completeBotVoiceEngine();
  await botVoiceEngine.assessHardwareCapability();
  const settings = loadSettings();
  if (speaksByItself(settings) && settings.ttsEngine !== "system") botVoiceEngine.initKokoroWorker();
}
