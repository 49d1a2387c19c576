import { reasonOf } from "#common/text/reason-of.ts";
import { evaluateNearFieldGate } from "./attention-gate.ts";
import type { Ear, EarOptions, Heard } from "./ear.ts";
import { frameMs, openMicrophone } from "./microphone.ts";
import { joined, UtteranceDetector, type Utterance } from "./utterances.ts";
import { voiceFocus } from "./voice-focus.ts";

export interface MicrophoneEarOptions extends EarOptions {
  deviceId?: string;
  /** All that is heard until `finish` belongs together. */
  isPushToTalk: boolean;
  /** Costs nothing but work: it may begin before it is certain that the owner has finished. */
  isFree: boolean;
  recognise(utterance: Utterance): Promise<Heard>;
  /** Called with each frame's loudness, from 0 to 1. */
  onLevel(level: number): void;
  onTranscribing(isTranscribing: boolean): void;
}

/** The room still sounds for a moment when a bot has fallen silent. */
const echoMs = 200;
/** Where speech reaches about half of the scale. */
const levelFactor = 5;

/** Cuts what a microphone hears into utterances, and has them recognised. */
export async function openMicrophoneEar(options: MicrophoneEarOptions): Promise<Ear> {
  let isClosed = false;
  let deafUntil = 0;
  let held: Float32Array[] = [];
  let early: { utterance: Utterance; heard: Promise<Heard> } | null = null;
  let lastWords = Promise.resolve();

  const floorDbfs = () => voiceFocus.getState().nearFieldThresholdDbfs;
  const detector = new UtteranceDetector({
    floorDbfs,
    onPause(utterance) {
      if (options.isFree) early = { utterance, heard: begin(utterance) };
    },
    onEnd: understand,
  });
  const microphone = await openMicrophone({
    deviceId: options.deviceId,
    noiseSuppression: true,
    onFrame(frame) {
      if (Date.now() < deafUntil) return;
      options.onLevel(Math.min(1, evaluateNearFieldGate(frame).rms * levelFactor));
      if (options.isPushToTalk) held.push(frame);
      else detector.hear(frame);
    },
    onEnded: () => options.onLost("The microphone is gone. Connect it again, or choose another one."),
  });

  return {
    setOpen(isOpen) {
      microphone.setMuted(!isOpen);
      deafUntil = isOpen ? Date.now() + echoMs + microphone.getSpeakerDelayMs() : Infinity;
      detector.forget();
      held = [];
    },
    isHearing: () => held.length > 0 || detector.isHearing,
    async finish() {
      if (held.length > 0) understand({ samples: joined(held), startedAt: Date.now() - held.length * frameMs });
      else detector.finish();
      deafUntil = Infinity;
      held = [];
      await lastWords;
    },
    close() {
      isClosed = true;
      microphone.close();
    },
  };

  function begin(utterance: Utterance): Promise<Heard> {
    const heard = options.recognise(utterance);
    // Nobody may ask for it any more.
    heard.catch(() => {});
    return heard;
  }

  /** Messages come in the order in which they were said. */
  function understand(utterance: Utterance): void {
    const recognised = early?.utterance === utterance ? early.heard : begin(utterance);
    early = null;
    options.onTranscribing(true);
    const turn = lastWords.then(() => recognised).then(
      (heard) => {
        if (!isClosed) options.onWords(heard);
      },
      (error: unknown) => {
        if (!isClosed) options.onLost(reasonOf(error));
      },
    ).finally(() => {
      if (!isClosed && lastWords === turn) options.onTranscribing(false);
    });
    lastWords = turn;
  }
}
