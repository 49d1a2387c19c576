import { evaluateNearFieldGate } from "./attention-gate.ts";
import { frameMs } from "./microphone.ts";

export interface Utterance {
  samples: Float32Array;
  /** On the clock of `Date.now()`. */
  startedAt: number;
}

interface UtteranceOptions {
  /** Of the near-field gate; undefined for its own. */
  floorDbfs(): number | undefined;
  /** He may go on. */
  onPause(utterance: Utterance): void;
  /** The same one as at the pause before, if he has said nothing since. */
  onEnd(utterance: Utterance): void;
}

const framesOf = (ms: number) => Math.round(ms / frameMs);

/** A word begins softly, before it is noticed. */
const keptBefore = framesOf(320);
/** A key or a click is shorter. */
const leastToBegin = framesOf(96);
const leastLoud = framesOf(160);
const pause = framesOf(320);
const end = framesOf(800);
const longest = framesOf(60_000);

/** The end of a word is softer than its middle. */
const [belowFloorDb, belowLoudestDb] = [6, 20];
/** Speech has gaps; what has none for this long is a fan or an engine, and speech is louder than that. */
const noiseFrames = framesOf(3000);
const aboveNoiseDb = 8;

/** Cuts what the microphone hears into what is said in one go. */
export class UtteranceDetector {
  readonly #options: UtteranceOptions;
  #frames: Float32Array[] = [];
  #isSpeaking = false;
  #loud = 0;
  #quiet = 0;
  #loudestDbfs = -120;
  #atPause: Utterance | null = null;
  #levels: number[] = [];

  constructor(options: UtteranceOptions) {
    this.#options = options;
  }

  get isHearing(): boolean {
    return this.#isSpeaking && this.#loud >= leastLoud;
  }

  hear(frame: Float32Array): void {
    const { passed, dbfs, floorDbfs } = evaluateNearFieldGate(frame, { customFloorDbfs: this.#options.floorDbfs() });
    this.#frames.push(frame);
    this.#levels.push(dbfs);
    if (this.#levels.length > noiseFrames) this.#levels.shift();
    const isAboveNoise = dbfs >= Math.min(...this.#levels) + aboveNoiseDb;
    if (!this.#isSpeaking) {
      this.#loud = passed && isAboveNoise ? this.#loud + 1 : 0;
      this.#isSpeaking = this.#loud >= leastToBegin;
      if (this.#frames.length > keptBefore + this.#loud) this.#frames.shift();
      return;
    }
    this.#loudestDbfs = Math.max(this.#loudestDbfs, dbfs);
    if (isAboveNoise && dbfs >= Math.max(floorDbfs - belowFloorDb, this.#loudestDbfs - belowLoudestDb)) {
      this.#loud++;
      this.#quiet = 0;
      this.#atPause = null;
    } else {
      this.#quiet++;
    }
    if (this.#quiet === pause && this.#loud >= leastLoud) this.#options.onPause((this.#atPause = this.#whole()));
    if (this.#quiet >= end || this.#frames.length >= longest) this.finish();
  }

  /** Nothing more comes of it. */
  finish(): void {
    const utterance = this.#isSpeaking && this.#loud >= leastLoud ? (this.#atPause ?? this.#whole()) : null;
    this.forget();
    if (utterance) this.#options.onEnd(utterance);
  }

  forget(): void {
    this.#frames = [];
    this.#isSpeaking = false;
    this.#loud = 0;
    this.#quiet = 0;
    this.#loudestDbfs = -120;
    this.#atPause = null;
  }

  #whole(): Utterance {
    return { samples: joined(this.#frames), startedAt: Date.now() - this.#frames.length * frameMs };
  }
}

export function joined(frames: readonly Float32Array[]): Float32Array {
  const samples = new Float32Array(frames.reduce((length, frame) => length + frame.length, 0));
  let filled = 0;
  for (const frame of frames) {
    samples.set(frame, filled);
    filled += frame.length;
  }
  return samples;
}
