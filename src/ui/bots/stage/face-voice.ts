import { knownBots } from "#bots/manager/known-bots.ts";
import { onBroadcast, openBroadcast, type BroadcastMessage } from "#platform/windows/broadcast.ts";
import { observable } from "#platform/state/observable.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { agentOfWindow, isCompanionFace } from "#platform/windows/companion-window.ts";
import { programOfWindow } from "#platform/windows/main-window.ts";

const tickMs = 33;
/** Below this a sound is only noise. */
const leastRms = 0.025;
const closed = { speakingLevel: 0, mouthOpenY: 0, mouthFormX: 0, pitchAccent: 0 };

/** The mouth of the bot that speaks. Whoever draws reads it; changing thirty times a second, it is no state of a screen. */
export const faceVoice = { isSpeaking: false, ...closed };

/** Where the active bot looks: shares of its reach to the right and down, and how far its head leans. */
export const activeGaze = observable({ lookX: 0, lookY: 0, headRoll: 0 });

/**
 * Keeps `faceVoice` up to date, and tells after each change. A window that shows only a face has no voice: the studio's own
 * windows tell it theirs. For a coding program with a window the studio speaks, too, unless it is closed. Gives back what ends it.
 */
export function followFaceVoice(onMove: () => void): () => void {
  const isFaceOnly = isCompanionFace();
  const endMeasuring = isFaceOnly ? undefined : measure(onMove);
  const endListening = isFaceOnly || programOfWindow() ? listen(onMove) : undefined;
  return () => {
    endMeasuring?.();
    endListening?.();
  };
}

function measure(onMove: () => void): () => void {
  const companions = openBroadcast("daravor_companion_sync");
  let ticker: ReturnType<typeof setInterval> | undefined;

  function follow(): void {
    const { isSpeaking } = botVoiceEngine.getStatus();
    if (isSpeaking) ticker ??= setInterval(follow, tickMs);
    else {
      clearInterval(ticker);
      ticker = undefined;
    }
    const { active, rms, mouthOpenY, mouthFormX, pitchAccent } = botVoiceEngine.getBotOutputAudioFeatures();
    const isHeard = isSpeaking && active && rms >= leastRms;
    Object.assign(faceVoice, { isSpeaking }, isHeard ? { speakingLevel: rms, mouthOpenY, mouthFormX, pitchAccent } : closed);
    companions.send(voiceMessage());
    onMove();
  }

  const end = botVoiceEngine.subscribe(follow);
  if (botVoiceEngine.getStatus().isSpeaking) follow();
  return () => {
    end();
    clearInterval(ticker);
    companions.close();
  };
}

function voiceMessage(): BroadcastMessage<"daravor_companion_sync"> {
  const { isSpeaking: _, ...mouth } = faceVoice;
  const voiceState = botVoiceEngine.getStatus();
  return {
    type: "COMPANION_VOICE_SYNC", botId: botVoiceEngine.activeBotId, voiceState, activeVoiceMode: voiceState.activeVoiceMode, ...mouth, ...activeGaze.getState(),
  };
}

function listen(onMove: () => void): () => void {
  let told = activeGaze.getState();
  return onBroadcast("daravor_companion_sync", (message) => {
    if (message.type !== "COMPANION_VOICE_SYNC" || !isOwnVoice(message.botId)) return;
    const { voiceState, speakingLevel, mouthOpenY, mouthFormX, pitchAccent, lookX, lookY, headRoll } = message;
    Object.assign(faceVoice, { isSpeaking: isSpeaking(voiceState), speakingLevel, mouthOpenY, mouthFormX, pitchAccent });
    // As long as the face over there rests, this one may follow the pointer in its own window.
    if (lookX !== told.lookX || lookY !== told.lookY || headRoll !== told.headRoll) activeGaze.update((told = { lookX, lookY, headRoll }));
    onMove();
  });
}

/** Other bots and coding programs speak in this browser, too. "main" is the voice of nobody in particular. */
function isOwnVoice(speakerId: string): boolean {
  return speakerId === "main" || speakerId === (agentOfWindow() ?? programOfWindow() ?? knownBots.getState().activeBotId);
}

function isSpeaking(voiceState: unknown): boolean {
  return typeof voiceState === "object" && voiceState !== null && "isSpeaking" in voiceState && voiceState.isSpeaking === true;
}
