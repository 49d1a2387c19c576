/*
 * Puts the engine's listening methods together from the live session, the reader of recordings and
 * some single functions. What needs the engine gets it here; the rest is passed on as it is.
 */
import type { ListeningMethods, VoiceEngine } from "../engine/engine-context.ts";
import { createRecordingReader } from "./attached-recording.ts";
import { createLiveSession } from "./live-session.ts";
import { getAvailableMicrophones } from "./microphone.ts";
import { calibrateNearFieldNoiseFloorInteractive } from "./noise-floor.ts";
import { obeyTypedCommand } from "./spoken-commands.ts";
import { enrollOwnerVoiceprintInteractive } from "./voiceprint.ts";

export function createListening(engine: VoiceEngine): ListeningMethods {
  return {
    ...createLiveSession(engine),
    ...createRecordingReader(engine),
    obeyTypedCommand: (words, lastReply) => obeyTypedCommand(engine, words, lastReply),
    getAvailableMicrophones,
    calibrateNearFieldNoiseFloorInteractive,
    enrollOwnerVoiceprintInteractive,
  };
}
