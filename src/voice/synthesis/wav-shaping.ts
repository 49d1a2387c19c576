// Not built yet.
export function extractNormalized24kPcm16FromWav(wav: ArrayBuffer): Int16Array<ArrayBuffer> {
  const isFloat = new DataView(wav).getUint16(20, true) === 3;
  if (!isFloat) return new Int16Array(wav.slice(44));
  return Int16Array.from(new Float32Array(wav.slice(44)), (sample) => Math.round(Math.max(-1, Math.min(1, sample)) * 32_767));
}

export function wrapNormalized24kPcm16ToWav(samples: Int16Array): ArrayBuffer {
  const wav = new ArrayBuffer(44 + samples.length * 2);
  const view = new DataView(wav);
  const text = (offset: number, letters: string) => [...letters].forEach((letter, index) => view.setUint8(offset + index, letter.charCodeAt(0)));
  text(0, "RIFF");
  view.setUint32(4, wav.byteLength - 8, true);
  text(8, "WAVEfmt ");
  view.setUint32(16, 16, true);
  view.setUint16(20, 1, true);
  view.setUint16(22, 1, true);
  view.setUint32(24, 24_000, true);
  view.setUint32(28, 48_000, true);
  view.setUint16(32, 2, true);
  view.setUint16(34, 16, true);
  text(36, "data");
  view.setUint32(40, samples.length * 2, true);
  new Int16Array(wav, 44).set(samples);
  return wav;
}
