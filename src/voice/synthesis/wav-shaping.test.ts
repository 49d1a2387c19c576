/*
 * Checks the shaping of WAV sound on files built in memory. The helpers make runs of constant
 * loudness, join them, and read samples back from byte 44, where the plain header ends. The first
 * group covers trimming, fading, conversion and files that must come back untouched; the second
 * covers what arrives as base64. The expected lengths follow from 24,000 samples a second, so a
 * changed trim or fade time means working them out again.
 */
import { describe, expect, it } from "vitest";
import { extractNormalized24kPcm16FromWav, pcm16Base64ToWavBlob, sanitizeAndTrimWavBuffer, wrapNormalized24kPcm16ToWav } from "./wav-shaping.ts";

const loud = (count: number) => new Int16Array(count).fill(9000);
const joined = (...parts: Int16Array[]) => Int16Array.from(parts.flatMap((part) => [...part]));
const samplesIn = (file: ArrayBuffer) => new Int16Array(file.slice(44));
const base64 = (bytes: Uint8Array) => Buffer.from(bytes).toString("base64");

/** With the chunks that some programs write before the samples. */
function wavWithNotes(samples: Int16Array, notes: string): ArrayBuffer {
  const plain = new Uint8Array(wrapNormalized24kPcm16ToWav(Int16Array.from(samples)));
  // Goes in at byte 36, between the format and the data. "by us" has five letters, so a zero byte
  // pads it while the size field still says 5.
  const chunk = Buffer.from(`LIST\0\0\0\0${notes}${notes.length % 2 ? "\0" : ""}`);
  chunk.writeUInt32LE(notes.length, 4);
  return new Uint8Array(Buffer.concat([plain.subarray(0, 36), chunk, plain.subarray(36)])).buffer;
}

describe("a rendered sentence", () => {
  it("loses the silence around it, its notes and its clicks", () => {
    const silence = new Int16Array(12_000);
    const clean = sanitizeAndTrimWavBuffer(wavWithNotes(joined(silence, loud(24_000), silence), "by us"));
    const samples = samplesIn(clean);
    // 480 samples are the 0.02 s kept before the sound, and 1,320 the 0.055 s kept after it.
    expect(samples).toHaveLength(480 + 24_000 + 1320);
    expect(new DataView(clean).getUint32(40, true)).toBe(samples.length * 2);

    // 1,440 samples last 0.06 s, too short to trim, so just the fades show. The fade-in takes 240
    // samples, which puts sample 120 halfway, at half of 9000.
    const [short = [], half] = [samplesIn(sanitizeAndTrimWavBuffer(wrapNormalized24kPcm16ToWav(loud(1440)))), 720];
    expect([short.length, short[0], short[half], short.at(-1)]).toEqual([1440, 0, 9000, 0]);
    expect(short[120]).toBeCloseTo(4500, -1);
  });

  it("loses the statement of origin behind it", () => {
    const bytes = new Uint8Array(wrapNormalized24kPcm16ToWav(loud(5000)));
    bytes.set(Buffer.from("jumb"), bytes.length - 100);
    // The cut falls eight bytes ahead of the mark, so 100 + 8 bytes go.
    expect(sanitizeAndTrimWavBuffer(bytes.buffer).byteLength).toBe(bytes.length - 108);
  });

  it.each([
    ["without samples", wrapNormalized24kPcm16ToWav(new Int16Array())],
    ["of four samples", wrapNormalized24kPcm16ToWav(loud(4))],
    ["of another kind", new Uint8Array(500).fill(7).buffer],
  ])("stays as it is in a file %s", (_kind, file) => expect(sanitizeAndTrimWavBuffer(file)).toBe(file));

  it("comes to the common form from floating point at another rate", () => {
    const file = new ArrayBuffer(44 + 48_000 * 4);
    const view = new DataView(file);
    new Uint8Array(file).set(new Uint8Array(wrapNormalized24kPcm16ToWav(new Int16Array())));
    for (const [offset, value] of [[20, 3], [34, 32]] as const) view.setUint16(offset, value, true);
    for (const [offset, value] of [[24, 48_000], [40, 48_000 * 4]] as const) view.setUint32(offset, value, true);
    new Float32Array(file, 44).fill(0.5).fill(NaN, 24_000, 24_010).fill(7, 30_000, 30_010);
    const samples = extractNormalized24kPcm16FromWav(file);
    // Two source samples make one, so 12,002 reads the NaN at 24,004, and 15,002 reads the 7 at
    // 30,004, which is clamped.
    expect([samples.length, samples[6000], samples[12_002], samples[15_002]]).toEqual([24_000, 16_384, 0, 32_767]);
  });
});

describe("what a service sends", () => {
  // A sample of -1 is stored as ff ff, close to the ff fb that opens the MP3 below.
  const raw = new Uint8Array(new Int16Array(500).fill(9000).fill(-1, 0, 20).buffer);
  const song = Uint8Array.from({ length: 600 }, (_, index) => [0xff, 0xfb, 0x90][index] ?? index % 256);

  it.each([
    ["samples, even when they begin just below zero", raw, "audio/wav", 1044],
    ["a WAV file", new Uint8Array(wrapNormalized24kPcm16ToWav(loud(500))), "audio/wav", 1044],
    ["an MP3 file", song, "audio/mpeg", 600],
  ])("can be played: %s", (_kind, bytes, type, size) => {
    expect(pcm16Base64ToWavBlob(base64(bytes))).toMatchObject({ type, size });
  });
});
