/*
 * Plays a finished sound through the engine, with the text, emotion and gesture for the face set
 * beforehand, because playback takes them over when it starts.
 */
import type { VoiceEngine } from "../engine/engine-context.ts";

interface Recording {
  sound: Blob;
  text: string;
  emotion: string;
  statusMessage: string;
}

/** Plays what was rendered elsewhere, with the face that belongs to it. */
export async function playRecording(engine: VoiceEngine, { sound, text, emotion, statusMessage }: Recording): Promise<void> {
  const abortId = engine.speechAbortId;
  engine.pendingPlaybackMeta = { spokenText: text, emotion, gesture: engine.detectGestureFromText(text, emotion), vocalGesture: null, statusMessage };
  await engine.playAudioBlob(sound, abortId, 1, emotion);
  // The number has changed meanwhile: the status now belongs to something else.
  if (abortId !== engine.speechAbortId) return;
  engine.emitStatus({ isSpeaking: false, statusMessage: "", activeGesture: "none", activeEmotion: "neutral" });
}
