/*
 * Plays rendered speech, one sound at a time. A blob is decoded while the sound before it may
 * still be going, then waits for its end and runs at the chosen pace through the studio chain, or
 * through an audio element where there is no context or decoding fails. The current sound is
 * shared state: the lip sync, silencing, waiting and the suspension of the idle context depend on
 * it. Speech whose abort number is out of date is dropped before it starts.
 */
import { silencePhone } from "#platform/phone/phone-speech.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { paceOf } from "../engine/chosen-voice.ts";
import type { PlaybackMethods, VoiceEngine } from "../engine/engine-context.ts";
import { changePace } from "./change-pace.ts";
import { createLipSync } from "./lip-sync.ts";
import { createOneSound } from "./one-sound.ts";
import { buildStudioChain } from "./studio-chain.ts";
import { createStudioContext } from "./studio-context.ts";
import { toneOf } from "./voice-tone.ts";

/** A device that has gone away never says that the sound has ended. */
const sparePlayMs = 2000;
const longestElementMs = 120_000;

export function createPlayback(engine: VoiceEngine): PlaybackMethods {
  const oneSound = createOneSound();
  const { getStudioAudioContext, scheduleStudioCtxIdleSuspend } = createStudioContext(() => oneSound.current() !== null);
  const isStale = (abortId: number) => abortId !== engine.speechAbortId;

  return {
    ...createLipSync(engine, oneSound.current),
    startSound: oneSound.start,
    silencePlayback() {
      oneSound.current()?.end();
      // It may still speak when it should have finished.
      silencePhone();
    },
    waitForSilence: async () => oneSound.current()?.ended,
    scheduleStudioCtxIdleSuspend,

    async playAudioBlob(blob, abortId, rate = 1, emotion = "", wantsGrin = false) {
      const context = await getStudioAudioContext();
      // Decoding takes over the buffer it gets, but the blob keeps its bytes for the element. A
      // failure ends as undefined, like a missing context.
      const samples = await blob.arrayBuffer().then((content) => context?.decodeAudioData(content)).catch(() => undefined);
      if (!isStale(abortId)) await engine.waitForSilence();
      // Checked again, since the number may have changed during the wait. Asking for the context
      // has stopped the idle timer, so it must be set again even here.
      if (isStale(abortId)) return scheduleStudioCtxIdleSuspend();
      const pace = rate * paceOf(loadSettings());
      if (context && samples) {
        const tone = toneOf(engine.activeBotVoiceProfile, { isWhispered: emotion.includes("whisper"), wantsGrin });
        await playSamples(context, atPace(samples, pace), tone);
      } else {
        await playThroughElement(blob, abortId, pace);
      }
      scheduleStudioCtxIdleSuspend();
    },
  };

  async function playSamples(context: AudioContext, samples: AudioBuffer, tone: ReturnType<typeof toneOf>): Promise<void> {
    const { source, analyser, teardown } = buildStudioChain(context, samples, tone);
    // A lower pitch rate lasts longer: 3 seconds at 0.9 take 3333 ms, and the limit becomes 5333
    // ms.
    const longestMs = (samples.duration / tone.pitchRate) * 1000 + sparePlayMs;
    const sound = oneSound.start({ silence: teardown, longestMs, analyser });
    source.onended = sound.end;
    source.start();
    engine.commitPendingPlaybackStart();
    await sound.ended;
  }

  /** Plays formats that can't be taken apart, and where the page has no audio context. */
  async function playThroughElement(blob: Blob, abortId: number, rate: number): Promise<void> {
    const address = URL.createObjectURL(blob);
    const audio = new Audio(address);
    audio.playbackRate = rate;
    const sound = oneSound.start({
      longestMs: longestElementMs,
      silence() {
        audio.pause();
        URL.revokeObjectURL(address);
      },
    });
    audio.onended = sound.end;
    audio.onerror = sound.end;
    try {
      await audio.play();
      if (!isStale(abortId)) engine.commitPendingPlaybackStart();
    } catch {
      // Without this a refused play would hold up the next sentence until the two minutes are
      // over.
      sound.end();
    }
    await sound.ended;
  }
}

function atPace(samples: AudioBuffer, pace: number): AudioBuffer {
  if (pace === 1) return samples;
  const { sampleRate } = samples;
  // The first channel alone is kept, so a paced sound is mono.
  const paced = changePace(samples.getChannelData(0), sampleRate, pace);
  // An audio buffer of length 0 can't be made.
  const buffer = new AudioBuffer({ length: Math.max(1, paced.length), sampleRate });
  buffer.copyToChannel(paced, 0);
  return buffer;
}
