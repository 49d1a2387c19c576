/*
 * Turns WAV files, bare samples and microphone sound into WAV files with one plain 44-byte header.
 * Reading goes through findSamples, which locates the format and the samples among the chunks;
 * writing goes through wavFile, which copies its input into a new file. In between, sound is
 * trimmed first and faded second, so that the fades land on the ends that are heard. Trimming
 * returns a view and fading writes in place, both on a private copy, so the caller's buffer stays
 * unchanged.
 */
import { decodeBase64 } from "#common/decode-base64.ts";

interface WavFormat {
  /** 1 for whole numbers, 3 for floating point. */
  encoding: number;
  channels: number;
  sampleRate: number;
  bits: number;
}

type Samples = Int16Array<ArrayBuffer> | Float32Array<ArrayBuffer>;

const headerLength = 44;
/**
 * Also fills in for header fields that are zero, and for a file whose format chunk isn't found.
 */
const speechFormat: WavFormat = { encoding: 1, channels: 1, sampleRate: 24_000, bits: 16 };

/** Some services append a statement of origin, which would be heard as a crackle. */
const originMarks = /C2PA|c2pa|jumd|jumb/;
/**
 * In bytes. Just this much of the end is searched, so sample bytes further forward that happen to
 * spell a mark cut nothing off.
 */
const longestOrigin = 16_384;

/** In seconds of sound. */
const shortestToTrim = 0.08;
const [keptBefore, keptAfter, shortestKept] = [0.02, 0.055, 0.04];
const [fadeIn, fadeOut] = [0.01, 0.015];

/** The same sound with a plain header, without silence around it, and with soft ends. What isn't such a file comes back as it is. */
export function sanitizeAndTrimWavBuffer(file: ArrayBuffer): ArrayBuffer {
  const found = file.byteLength > headerLength ? findSamples(new DataView(file)) : null;
  if (!found) return file;
  const { format, start } = found;
  const frameLength = Math.max(2, (format.bits / 8) * format.channels);
  const length = withoutOrigin(new Uint8Array(file, start, found.length));
  const frames = Math.floor(length / frameLength);
  // With so few frames the caller gets the same buffer back, not a copy.
  if (frames <= 4) return file;

  // The copy starts at offset 0, as typed arrays need an offset that is a multiple of their sample
  // size. It also keeps the fades out of the caller's file.
  const data = file.slice(start, start + frames * frameLength);
  const samples = samplesOf(data, format);
  // Other encodings can't be trimmed or faded, but they still lose their extra chunks and any
  // statement of origin.
  if (!samples) return wavFile(data, format);
  const trimmed = withoutSilence(samples, format);
  softenEnds(trimmed, format);
  return wavFile(trimmed, format);
}

/** Sound to put together: one channel, 24,000 samples a second. */
export function extractNormalized24kPcm16FromWav(file: ArrayBuffer): Int16Array<ArrayBuffer> {
  if (file.byteLength <= headerLength) return new Int16Array();
  const clean = sanitizeAndTrimWavBuffer(file);
  // wavFile puts the format chunk at 12 and the samples at 44, so its output needs no second
  // search.
  const format = formatAt(new DataView(clean), 12);
  const samples = samplesOf(clean.slice(headerLength), format) ?? new Int16Array();
  const whole = samples instanceof Int16Array ? samples : toWholeNumbers(samples);
  // The step is the number of source samples for each one produced: 48,000 Hz gives 2.
  return format.sampleRate === speechFormat.sampleRate ? whole : resample(whole, format.sampleRate / speechFormat.sampleRate);
}

export function wrapNormalized24kPcm16ToWav(samples: Int16Array<ArrayBuffer>): ArrayBuffer {
  return wavFile(samples, speechFormat);
}

/** What a microphone has heard, as a file. */
export function samplesToWav(samples: Float32Array, sampleRate: number): ArrayBuffer {
  return wavFile(toWholeNumbers(samples), { ...speechFormat, sampleRate });
}

/** Speech as services send it: a whole file, or nothing but samples. */
export function pcm16Base64ToWavBlob(base64: string, sampleRate = speechFormat.sampleRate): Blob {
  // The sampleRate argument counts for bare samples alone, since a whole file states its own rate.
  // MP3 is ruled out first, because whatever isn't RIFF gets wrapped as samples.
  const bytes = decodeBase64(base64);
  if (isMp3(bytes)) return new Blob([bytes], { type: "audio/mpeg" });
  const file = bytes.length > headerLength && textAt(bytes, 0) === "RIFF" ? bytes.buffer : wavFile(bytes, { ...speechFormat, sampleRate });
  return new Blob([sanitizeAndTrimWavBuffer(file)], { type: "audio/wav" });
}

function findSamples(view: DataView): { format: WavFormat; start: number; length: number } | null {
  const bytes = new Uint8Array(view.buffer);
  if (textAt(bytes, 0) !== "RIFF" || textAt(bytes, 8) !== "WAVE") return null;
  let format = speechFormat;
  // A chunk is a four-letter name, a four-byte size and its content.
  for (let chunk = 12; chunk + 8 <= view.byteLength; ) {
    const size = view.getUint32(chunk + 4, true);
    const name = textAt(bytes, chunk);
    // The declared size may exceed what is there, so it is capped at the end of the file.
    if (name === "data") return { format, start: chunk + 8, length: Math.min(size, view.byteLength - chunk - 8) };
    if (name === "fmt " && chunk + 24 <= view.byteLength) format = formatAt(view, chunk);
    // An empty chunk or one that runs past the end stops the walk, and everything after byte 44
    // then counts as samples.
    if (size === 0 || chunk + 8 + size > view.byteLength) break;
    // Chunks of odd size carry a padding byte: one of 5 bytes at 36 leads to 36 + 8 + 5 + 1 = 50.
    chunk += 8 + size + (size % 2);
  }
  return { format, start: headerLength, length: view.byteLength - headerLength };
}

function formatAt(view: DataView, chunk: number): WavFormat {
  return {
    encoding: view.getUint16(chunk + 8, true) || speechFormat.encoding,
    channels: view.getUint16(chunk + 10, true) || speechFormat.channels,
    sampleRate: view.getUint32(chunk + 12, true) || speechFormat.sampleRate,
    bits: view.getUint16(chunk + 22, true) || speechFormat.bits,
  };
}

/** The length of what comes before a statement of origin. */
function withoutOrigin(data: Uint8Array): number {
  const start = Math.max(0, data.length - longestOrigin);
  // Latin-1 gives one character for each byte, so the position found is a byte offset. A mark at
  // 9,900 leaves 9,892 bytes.
  const mark = new TextDecoder("latin1").decode(data.subarray(start)).search(originMarks);
  return mark < 0 ? data.length : Math.max(0, start + mark - 8);
}

/** Null for the encodings that nobody sends. */
function samplesOf(data: ArrayBuffer, { encoding, bits }: WavFormat): Samples | null {
  // A view, not a copy: later writes reach the data. Rounding down leaves out an incomplete last
  // sample.
  if (encoding === 1 && bits === 16) return new Int16Array(data, 0, Math.floor(data.byteLength / 2));
  return encoding === 3 && bits === 32 ? new Float32Array(data, 0, Math.floor(data.byteLength / 4)) : null;
}

function withoutSilence(samples: Samples, { channels, sampleRate }: WavFormat): Samples {
  const frames = samples.length / channels;
  if (frames <= Math.floor(sampleRate * shortestToTrim)) return samples;
  // The same level on both scales: 180 of 32,768 is about 0.0055.
  const threshold = samples instanceof Int16Array ? 180 : 0.0055;
  // Loudness is judged by the first channel of each frame.
  const isLoud = (frame: number) => Math.abs(samples[frame * channels] ?? 0) >= threshold;
  let [first, last] = [0, frames - 1];
  while (first < frames && !isLoud(first)) first++;
  while (last > first && !isLoud(last)) last--;
  // Sound that is silent throughout, or loud in a single frame, stays whole.
  if (last <= first) return samples;

  const start = Math.max(0, first - Math.floor(sampleRate * keptBefore));
  // The end is exclusive. With sound in frames 12,000 to 35,999 at 24,000 Hz, frames 11,520 up to
  // 37,320 remain.
  const end = Math.min(frames, last + 1 + Math.floor(sampleRate * keptAfter));
  return end - start < Math.floor(sampleRate * shortestKept) ? samples : samples.subarray(start * channels, end * channels);
}

/** A sound that begins or ends in the middle of a wave clicks. */
function softenEnds(samples: Samples, { channels, sampleRate }: WavFormat): void {
  const fade = (seconds: number, indexOf: (distance: number) => number) => {
    // A quarter of the samples at most, so the two fades can't overlap in a very short sound.
    const length = Math.min(Math.floor(sampleRate * seconds * channels), Math.floor(samples.length / 4));
    for (let distance = 0; distance < length; distance++) {
      // Rises smoothly from 0 at the outermost sample, through 0.5 halfway, to nearly 1.
      const loudness = 0.5 * (1 - Math.cos((Math.PI * distance) / length));
      const softened = (samples[indexOf(distance)] ?? 0) * loudness;
      samples[indexOf(distance)] = samples instanceof Int16Array ? Math.round(softened) : softened;
    }
  };
  fade(fadeIn, (distance) => distance);
  fade(fadeOut, (distance) => samples.length - 1 - distance);
}

function toWholeNumbers(samples: Float32Array): Int16Array<ArrayBuffer> {
  const whole = new Int16Array(samples.length);
  // NaN becomes 0. Without the clamp, a value beyond 1 would wrap round to the other sign when
  // stored in 16 bits.
  for (let index = 0; index < samples.length; index++) whole[index] = Math.round(Math.max(-1, Math.min(1, samples[index] || 0)) * 32_767);
  return whole;
}

function resample(samples: Int16Array<ArrayBuffer>, step: number): Int16Array<ArrayBuffer> {
  // Past the end the last sample is repeated, so the final blend has a right-hand neighbour.
  const at = (index: number) => samples[Math.min(samples.length - 1, index)] ?? 0;
  // Blends the two nearest samples. From 16,000 Hz the step is 2/3, so output 2 lies at 1.33: two
  // thirds of sample 1 and one third of sample 2. Empty input stays empty; any other gives at
  // least one sample.
  return Int16Array.from({ length: samples.length && Math.max(1, Math.round(samples.length / step)) }, (_, index) => {
    const left = Math.floor(index * step);
    const share = index * step - left;
    return Math.round(at(left) * (1 - share) + at(left + 1) * share);
  });
}

function wavFile(data: Samples | Uint8Array<ArrayBuffer> | ArrayBuffer, { encoding, channels, sampleRate, bits }: WavFormat): ArrayBuffer {
  // Trimmed samples are a view into a longer buffer, so offset and length must be respected or the
  // silence would return.
  const bytes = data instanceof ArrayBuffer ? new Uint8Array(data) : new Uint8Array(data.buffer, data.byteOffset, data.byteLength);
  const frameLength = (channels * bits) / 8;
  const file = new Uint8Array(headerLength + bytes.length);
  const view = new DataView(file.buffer);
  const write = (offset: number, text: string) => file.set(Uint8Array.from(text, (letter) => letter.charCodeAt(0)), offset);
  write(0, "RIFF");
  // This size leaves out the first eight bytes of the file.
  view.setUint32(4, headerLength - 8 + bytes.length, true);
  write(8, "WAVEfmt ");
  view.setUint32(16, 16, true);
  view.setUint16(20, encoding, true);
  view.setUint16(22, channels, true);
  view.setUint32(24, sampleRate, true);
  view.setUint32(28, sampleRate * frameLength, true);
  view.setUint16(32, frameLength, true);
  view.setUint16(34, bits, true);
  write(36, "data");
  view.setUint32(40, bytes.length, true);
  file.set(bytes, headerLength);
  return file.buffer;
}

/** A file with a title, or the beginning of a frame of layer III. Samples just below zero begin nearly alike. */
function isMp3(bytes: Uint8Array): boolean {
  const [first, second = 0] = bytes;
  // The mask tells the two apart: fb & e6 is e2, a match, while the ff of a sample of -1 gives e6.
  return bytes.length > 32 && (textAt(bytes, 0).startsWith("ID3") || (first === 0xff && (second & 0xe6) === 0xe2));
}

function textAt(bytes: Uint8Array, offset: number): string {
  return String.fromCharCode(...bytes.subarray(offset, offset + 4));
}
