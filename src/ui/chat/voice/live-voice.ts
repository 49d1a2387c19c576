import { observable } from "#platform/state/observable.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";

/** Why the studio doesn't hear the owner, until he tries again; "" for no reason. */
export const voiceError = observable<string>("");

/** The owner holds the microphone button: what he says until he lets go is one message. */
export const isTalkHeld = observable<boolean>(false);

/** With the chat that he has said it in. */
export type SendText = (text: string, sessionId: string) => void;

let currentSend: SendText = () => {};

/** Begins to listen, or ends that and silences the bot. */
export function toggleLiveVoice(send: SendText): void {
  voiceError.update("");
  if (!botVoiceEngine.isLiveSession) return listen(send);
  botVoiceEngine.stopSpeaking();
  botVoiceEngine.stopLiveVoiceSession();
}

/** All that he says until `finishLiveVoiceSession` is one message. False when the studio listens already. */
export function listenWhileHeld(send: SendText): boolean {
  if (botVoiceEngine.isLiveSession) return false;
  voiceError.update("");
  listen(send, true);
  return true;
}

/** A session that runs goes on with the microphone that the owner has just chosen. */
export function changeMicrophone(): void {
  interruptListening()();
}

/** For a recording of the owner or of his room: no bot speaks into it, and none of it becomes a message. */
export async function recordUndisturbed<Result>(record: () => Promise<Result>): Promise<Result> {
  botVoiceEngine.stopSpeaking();
  const goOn = interruptListening();
  // A reply may come meanwhile.
  botVoiceEngine.isRecording = true;
  try {
    return await record();
  } finally {
    botVoiceEngine.isRecording = false;
    goOn();
  }
}

/** Ends a session that runs; the answer takes it up again. */
function interruptListening(): () => void {
  const { isLiveSession, isMicMuted } = botVoiceEngine;
  if (!isLiveSession) return () => {};
  botVoiceEngine.stopLiveVoiceSession();
  return () => {
    if (botVoiceEngine.isLiveSession) return;
    listen(currentSend);
    if (isMicMuted) botVoiceEngine.setMicMuted(true);
  };
}

function listen(send: SendText, isPushToTalk = false): void {
  currentSend = send;
  isTalkHeld.update(isPushToTalk);
  void botVoiceEngine.startLiveVoiceSession({
    selectedMicId: loadSettings().selectedMicId || undefined,
    isPushToTalk,
    onLiveSentence: (text, isOwners, begunAt) =>
      void import("./spoken-sentence.ts").then(({ routeSpokenSentence }) => routeSpokenSentence(text, { isOwners, begunAt }, send)),
    onError: voiceError.update,
  });
}
