/*
 * Turns a silent engine into one that speaks and listens, by copying the methods of each part onto
 * it. The window's engine imports this module when a method is called that it lacks, completes
 * itself here, and then calls the real method. Every part is given the engine itself, and so
 * shares its fields and methods with the others.
 */
import { createDeliveryModes } from "./engine/delivery-modes.ts";
import type { VoiceEngine } from "./engine/engine-context.ts";
import { createSpeakingPipeline } from "./engine/speaking-pipeline.ts";
import { createStepAndBookmarkSpeech } from "./engine/step-and-bookmark-speech.ts";
import { createStreamReader } from "./engine/stream-reader.ts";
import { createTurnVoice } from "./engine/turn-voice.ts";
import { createListening } from "./listening/listening.ts";
import { createPlayback } from "./playback/studio-audio.ts";
import { createCloudVoices } from "./synthesis/cloud-voices.ts";
import { createLocalNeuralVoice } from "./synthesis/local-neural-voice.ts";
import { createSystemVoice } from "./synthesis/system-voice.ts";
import { botVoiceEngine, createSilentEngine } from "./voice-engine.ts";
import { createKokoroSynthesis } from "./worker/kokoro-synthesis.ts";

const parts = [
  createTurnVoice, createDeliveryModes, createStepAndBookmarkSpeech, createStreamReader, createSpeakingPipeline, createPlayback, createSystemVoice,
  createLocalNeuralVoice, createCloudVoices, createKokoroSynthesis, createListening,
];

let isComplete = false;

/** From now on, the window can speak and listen. A test that spies on the engine's methods begins with this. */
export function completeBotVoiceEngine(): void {
  // A second round would replace the methods, and with them the state that parts keep in their
  // closures, such as a load under way.
  if (!isComplete) addParts(botVoiceEngine);
  isComplete = true;
}

/** One beside the window's own. @internal */
export function createVoiceEngine(): VoiceEngine {
  return addParts(createSilentEngine());
}

function addParts(engine: VoiceEngine): VoiceEngine {
  // Assigning through the window's proxy lands on the engine behind it, so from then on a method
  // is found there and no longer goes through the import.
  for (const create of parts) Object.assign(engine, create(engine));
  return engine;
}
