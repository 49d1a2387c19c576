/*
 * Turns an utterance into the bytes of a WAV file. One object per utterance settles voice, style
 * and speed in its constructor, and a recursive function hands it text, cutting that in two
 * whenever it has too many tokens. The inherited generate makes tokens of the text and calls the
 * overridden generate_from_ids, which checks their number, blends a style row for that length and
 * runs the model. The filter runs on each piece before the pieces are joined, so each piece fades
 * at its own ends.
 */
import { RawAudio, Tensor, type PreTrainedTokenizer, type StyleTextToSpeech2Model } from "@huggingface/transformers";
import { KokoroTTS } from "kokoro-js";
import { blendStyles, styleSize, type StyleAdmixture } from "./blend-styles.ts";
import { emotionHelperVoice, emotionStyle, type EmotionStyle } from "./emotion-style.ts";
import type { Utterance } from "./utterance.ts";
import { applyWarmthFilter } from "./warmth-filter.ts";

/** What the local voice works with, in the host's process as in the page's worker. */
export interface KokoroParts {
  model: StyleTextToSpeech2Model;
  tokenizer: PreTrainedTokenizer;
  /** The whole table of a voice: a row for each length of text. */
  readVoice(id: string): Promise<Float32Array>;
}

const samplesPerSecond = 24_000;
const voiceRows = 510;
/** The model takes no more sounds than this, and would drop the rest without a word. */
const mostTokens = 512;
const ownVoices = ["", "aoede_local_hd", "oriwen_signature_hd"];

/** Speaks one text, as a WAV file. */
export async function renderUtterance(parts: KokoroParts, utterance: Utterance): Promise<ArrayBuffer> {
  const samples = await renderSamples(new KokoroUtterance(parts, utterance), utterance.text);
  return new RawAudio(samples, samplesPerSecond).toWav();
}

/**
 * Tries the whole text first, since the number of tokens is known only once the text is tokenised.
 * A half that is still too long is cut again by the same path.
 */
async function renderSamples(speaker: KokoroUtterance, text: string): Promise<Float32Array> {
  try {
    return await speaker.render(text);
  } catch (error) {
    if (!(error instanceof TooManySounds)) throw error;
  }
  const cut = middleBreak(text);
  // The awaits run in order: the second half starts only when the first is done.
  const [first, second] = [await renderSamples(speaker, text.slice(0, cut)), await renderSamples(speaker, text.slice(cut))];
  const joined = new Float32Array(first.length + second.length);
  joined.set(first);
  joined.set(second, first.length);
  return joined;
}

/** After the comma that is nearest to the middle, else after the blank. */
function middleBreak(text: string): number {
  // In "Hello, my dear friend" the middle is 10.5 and the only comma break is at 7, so the cut
  // leaves "Hello, " and "my dear friend". Blanks count only where no such mark is found.
  const middle = text.length / 2;
  for (const mark of [/[,;:—]\s/g, /\s/g]) {
    // A break at the very end is left out: the first part would be the whole text again, and the
    // recursion wouldn't end.
    const breaks = [...text.matchAll(mark)].map(({ index, 0: found }) => index + found.length).filter((at) => at < text.length);
    const [nearest] = breaks.toSorted((one, other) => Math.abs(one - middle) - Math.abs(other - middle));
    if (nearest) return nearest;
  }
  return Math.ceil(middle);
}

/**
 * A class of its own, so that the one failure that cutting can cure is told from all others.
 */
class TooManySounds extends Error {}

class KokoroUtterance extends KokoroTTS {
  readonly #readVoice: KokoroParts["readVoice"];
  readonly #voice: string;
  readonly #baseVoice: string;
  readonly #helperVoice: string;
  readonly #style: EmotionStyle;
  readonly #speed: number;

  constructor({ model, tokenizer, readVoice }: KokoroParts, { voice, speed, isWhisper, emotion }: Utterance) {
    super(model, tokenizer);
    this.#readVoice = readVoice;
    this.#voice = voice.trim();
    this.#baseVoice = ownVoices.includes(this.#voice) ? "af_heart" : this.#voice;
    if (!(this.#baseVoice in this.voices)) throw new Error(`There is no local voice "${this.#baseVoice}".`);
    const felt = emotion.toLowerCase() || "flirty_pro";
    this.#helperVoice = emotionHelperVoice(this.#baseVoice, felt, isWhisper);
    this.#style = emotionStyle(felt, isWhisper);
    const ownSpeed = this.#voice === "oriwen_signature_hd" ? 0.96 : 1;
    // A speed of 0 falls back to the voice's own. The limits hold after the style's multiplier:
    // 1.3 times 1.1 would be 1.43 and becomes 1.35.
    this.#speed = Math.min(1.35, Math.max(0.75, (speed || ownSpeed) * this.#style.speedMultiplier));
  }

  async render(text: string): Promise<Float32Array> {
    // No speed is passed, because the override below takes it from the field.
    const { audio } = await this.generate(text, { voice: this.#baseVoice as keyof KokoroTTS["voices"] });
    applyWarmthFilter(audio, this.#style);
    return audio;
  }

  override async generate_from_ids(inputIds: Tensor): Promise<RawAudio> {
    const tokens = inputIds.dims.at(-1) ?? 0;
    // Exactly 512 counts as too many as well, since a text that the tokenizer has cut to its limit
    // has that length too.
    if (tokens >= mostTokens) throw new TooManySounds();
    const { waveform } = await this.model({
      input_ids: inputIds,
      style: new Tensor("float32", await this.#blendFor(tokens), [1, styleSize]),
      speed: new Tensor("float32", [this.#speed], [1]),
    });
    return new RawAudio(waveform.data, samplesPerSecond);
  }

  async #blendFor(tokens: number): Promise<Float32Array> {
    // The tokens at both ends don't count: 9 tokens take row 7. The row stays within 0 and 509, so
    // the slice never leaves a full table.
    const start = Math.min(Math.max(tokens - 2, 0), voiceRows - 1) * styleSize;
    // subarray gives a view of the table and no copy, so writing to a row would change the voice
    // itself.
    const rowOf = async (id: string) => (await this.#readVoice(id)).subarray(start, start + styleSize);
    // Voices that only colour it may be missing.
    const colourOf = (id: string) => rowOf(id).catch(() => undefined);
    const helper = this.#helperVoice === this.#baseVoice ? undefined : await colourOf(this.#helperVoice);
    // The base row is read without a catch: if it is missing, the render fails.
    return blendStyles(await rowOf(this.#baseVoice), await this.#admixture(colourOf), helper, this.#style);
  }

  async #admixture(colourOf: (id: string) => Promise<Float32Array | undefined>): Promise<StyleAdmixture | undefined> {
    const isSignature = this.#voice === "oriwen_signature_hd";
    // Base voices other than af_heart get no admixture. A voice that couldn't be read gives
    // undefined too, which the next line passes on.
    const style = isSignature ? await colourOf("am_fenrir") : this.#baseVoice === "af_heart" ? await colourOf("af_aoede") : undefined;
    return style && (isSignature ? { style, timbreWeight: 0.3, prosodyWeight: 0.18 } : { style, timbreWeight: 0.22, prosodyWeight: 0.22 });
  }
}
