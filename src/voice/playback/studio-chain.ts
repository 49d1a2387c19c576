/*
 * Builds the audio graph for one sound. The samples pass the tone's filters, a compressor, a soft
 * limiter and an analyser on their way to the loudspeaker; with reverb, a second path leaves after
 * the compressor and joins the first at the limiter. The nodes belong to one playback and are
 * taken apart by teardown, while the noise for the reverb is made once per context and used again.
 */
import { BrandConfig } from "#settings/brand-config.ts";
import type { VoiceTone } from "./voice-tone.ts";

export interface StudioChain {
  source: AudioBufferSourceNode;
  analyser: AnalyserNode;
  /** Ends it for good, within one moment of the audio device. */
  teardown: () => void;
}

const preset = BrandConfig.masteringPreset.oriwen;
const reverbSeconds = 0.35;
/** What is too loud is rounded off: cut off, it would crackle. */
const softLimit = Float32Array.from({ length: 1025 }, (_, index) => softened((index - 512) / 512));
const impulses = new WeakMap<BaseAudioContext, AudioBuffer>();

/** Equaliser, compressor, a little room and a limiter, from the samples to the loudspeaker. */
export function buildStudioChain(context: BaseAudioContext, samples: AudioBuffer, tone: VoiceTone): StudioChain {
  const source = new AudioBufferSourceNode(context, { buffer: samples, playbackRate: tone.pitchRate });
  const compressor = new DynamicsCompressorNode(context, {
    threshold: preset.compressorThresholdDb,
    knee: preset.compressorKneeDb,
    ratio: preset.compressorRatio,
    attack: preset.compressorAttackSec,
    release: preset.compressorReleaseSec,
  });
  const limiter = new WaveShaperNode(context, { curve: softLimit });
  const analyser = new AnalyserNode(context, { fftSize: 1024 });
  const line = [source, ...tone.bands.map((band) => new BiquadFilterNode(context, band)), compressor, limiter, analyser];
  const room = tone.reverb > 0 ? [new ConvolverNode(context, { buffer: impulseOf(context) }), new GainNode(context, { gain: tone.reverb })] : [];
  connect([...line, context.destination]);
  if (room.length > 0) connect([compressor, ...room, limiter]);

  return {
    source,
    analyser,
    teardown() {
      // Otherwise stop() would still report an end after the chain is gone.
      source.onended = null;
      // Throws on a source that hasn't been started, so teardown needs start() before it.
      source.stop();
      for (const node of [...line, ...room]) node.disconnect();
    },
  };
}

function connect(nodes: AudioNode[]): void {
  nodes.reduce((from, to) => from.connect(to));
}

function softened(level: number): number {
  const knee = 0.8;
  const over = Math.abs(level) - knee;
  // Above 0.8 the rest is squeezed: 1 becomes 0.8 + 0.2 * tanh(1), about 0.95.
  return over <= 0 ? level : Math.sign(level) * (knee + (1 - knee) * Math.tanh(over / (1 - knee)));
}

function impulseOf(context: BaseAudioContext): AudioBuffer {
  const known = impulses.get(context);
  if (known) return known;
  const impulse = context.createBuffer(1, Math.ceil(context.sampleRate * reverbSeconds), context.sampleRate);
  const echo = impulse.getChannelData(0);
  // Noise that fades with the cube: halfway through, an eighth of its strength is left.
  for (const index of echo.keys()) echo[index] = (Math.random() * 2 - 1) * (1 - index / echo.length) ** 3;
  impulses.set(context, impulse);
  return impulse;
}
