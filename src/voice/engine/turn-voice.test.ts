/*
 * Checks how emotion and mode shape pace and pitch, that voice and speed hold until the reply is
 * reset, and when a breath is put before a sentence. Each test has an engine of its own, so no
 * lock or emotion carries over.
 */
import { expect, it } from "vitest";
import { defaultSettings } from "#settings/default-settings.ts";
import { wrapNormalized24kPcm16ToWav } from "../synthesis/wav-shaping.ts";
import { createVoiceEngine } from "../voice-parts.ts";

it.each([
  ["excited", "concise", 1.05, 1.06],
  ["calm", "concise", 0.95, 0.98],
  ["excited", "whisper_companion", 0.7912, 0.893],
  ["", "concise", 0.98, 1.01],
] as const)("gives %j in %s its pace and pitch", (emotion, mode, rate, pitch) => {
  const engine = createVoiceEngine();
  engine.emitStatus({ activeEmotion: emotion, activeVoiceMode: mode });
  const params = engine.getEmotionalVoiceParams(defaultSettings);
  expect([params.rate, params.pitch]).toEqual([expect.closeTo(rate), expect.closeTo(pitch)]);
});

it("keeps one voice and speed for a whole reply", () => {
  const engine = createVoiceEngine();
  engine.activeSpokenEmotion = "excited";
  engine.activeBotVoiceProfile = { baseRate: 2 };
  // The base rate of 2 gives 2.1, which the pace cuts to 1.3 and the lock to 1.08. `voiceRate` has
  // no part in it.
  const first = engine.getLockedKokoroParams({ ...defaultSettings, voiceRate: 2 }, "af_bella");
  engine.activeBotVoiceProfile = null;
  expect(first).toEqual({ voice: "af_heart", speed: 1.08 });
  engine.activeSpokenEmotion = "calm";
  expect(engine.getLockedKokoroParams(defaultSettings, "am_puck")).toEqual(first);
  engine.resetStreamingSpeech();
  // The reset also replaces the emotion, hence 0.98 and not the 0.95 of "calm".
  expect(engine.getLockedKokoroParams(defaultSettings, "am_puck")).toEqual({ voice: "am_puck", speed: 0.98 });
});

it("breathes before a long sentence, and leaves sound that it doesn't know alone", () => {
  const engine = createVoiceEngine();
  const cues = { spokenText: "", wantsWhisper: false, wantsGrin: false, wantsSigh: false, wantsGasp: false, wantsIntakeBreath: false, primaryVocalGesture: null };
  const wav = wrapNormalized24kPcm16ToWav(new Int16Array([1, 2, 3]));
  const breathed = engine.prependAcousticBreathOrSighToWav(wav, cues, 11);
  const view = new DataView(breathed);
  // 7,680 bytes are 3,840 samples, or 160 ms at 24 kHz; the other 6 are the three samples given.
  // Both length fields of the header have to grow with them.
  expect([breathed.byteLength, view.getUint32(4, true), view.getUint32(40, true)]).toEqual([44 + 7_680 + 6, 36 + 7_686, 7_686]);
  const samples = new Int16Array(breathed, 44);
  expect([...samples.slice(-3)]).toEqual([1, 2, 3]);
  expect(Math.max(...samples)).toBeGreaterThan(10);
  expect(engine.prependAcousticBreathOrSighToWav(wav, { ...cues, wantsSigh: true }, 1).byteLength).toBe(44 + 17_280 + 6);
  expect(engine.prependAcousticBreathOrSighToWav(wav, cues, 10)).toBe(wav);
  // Bytes 22 and 23 hold the number of channels. This changes `wav` itself, so it comes last.
  new DataView(wav).setUint16(22, 2, true);
  expect(engine.prependAcousticBreathOrSighToWav(wav, cues, 11)).toBe(wav);
});
