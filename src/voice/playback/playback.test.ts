// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import { defaultSettings } from "#settings/default-settings.ts";
import { saveSettings } from "#settings/settings-store.ts";
import type { VoiceEngine } from "../engine/engine-context.ts";
import { createVoiceEngine } from "../voice-parts.ts";
import { toneOf } from "./voice-tone.ts";

let engine: VoiceEngine;
beforeEach(() => {
  // Limits of 9 seconds cost no real time: timers run when a test moves the clock.
  vi.useFakeTimers();
  engine = createVoiceEngine();
});

it("lets one voice sound at a time, and a broken loudspeaker hold nobody up", async () => {
  const log: string[] = [];
  const start = (name: string, longestMs = 9000) => {
    const { ended } = engine.startSound({ longestMs, silence: () => log.push(`${name} is silenced`) });
    void ended.then(() => log.push(`${name} has ended`));
  };
  start("first");
  start("second", 500);
  // Moves no time, but lets the promise callbacks run that write "has ended".
  await vi.advanceTimersByTimeAsync(0);
  expect(log.splice(0)).toEqual(["first is silenced", "first has ended"]);
  await vi.advanceTimersByTimeAsync(500);
  expect(log.splice(0)).toEqual(["second is silenced", "second has ended"]);
  // The second sound ended by its limit, so there is nothing left to silence a second time.
  engine.silencePlayback();
  expect(log).toEqual([]);
});

it("stops speaking, and goes on with the next sound, where one can't be silenced", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  const silence = () => { throw new Error("The device is gone."); };
  // Starting the second sound ends the first, whose silence throws; its end must be told all the
  // same.
  const sounds = [engine.startSound({ longestMs: 9000, silence }), engine.startSound({ longestMs: 9000, silence })];
  engine.stopSpeaking();
  await expect(Promise.all(sounds.map(({ ended }) => ended))).resolves.toHaveLength(2);
});

it.each([
  ["Ma", 0, { targetOpenY: 0, isBilabialStop: true }],
  ["so", 0, { targetOpenY: 0.15, isSibilant: true }],
  ["oak", 0, { targetFormX: -0.65 }],
  ["aye", 0, { targetFormX: 0.55 }],
  ["able", 0, { targetFormX: 0.35 }],
  ["Yes, no", 250, { targetOpenY: 0, isSibilant: false }],
  ["It is all right now", 1000, { isSibilant: true }],
  ["Yes", 1000, { targetOpenY: 0, targetFormX: 0 }],
  ["", 0, { targetOpenY: 0, targetFormX: 0 }],
])("shapes the mouth for %j after %i ms", (currentSpokenSentence, ms, target) => {
  // At pace 1 and 14.5 letters a second, 250 ms is letter 3, the comma of "Yes, no", and 1000 ms
  // is letter 14, the "t" of "right". For "Yes" that is past the end, and the mouth is closed.
  engine.emitStatus({ currentSpokenSentence });
  expect(engine.evaluateTextPhonemeTarget(engine.sentenceStartedAtMs + ms)).toMatchObject(target);
});

it("moves the mouth only while something sounds", async () => {
  engine.emitStatus({ currentSpokenSentence: "aaaaaaaaaaaaaaaaaaaa" });
  expect(engine.getBotOutputAudioFeatures()).toMatchObject({ active: false, mouthOpenY: 0 });
  const sound = engine.startSound({ longestMs: 9000, silence: () => {} });
  await vi.advanceTimersByTimeAsync(33);
  // An "a" opens to between 0.52 and 0.86 and this sound has no analyser, so the first half step
  // lands between 0.17 and 0.39.
  expect(engine.getBotOutputAudioFeatures()).toMatchObject({ active: true, mouthOpenY: expect.closeTo(0.3, 0) });
  sound.end();
  await vi.advanceTimersByTimeAsync(33);
  expect(engine.getBotOutputAudioFeatures()).toMatchObject({ active: false, rms: 0, mouthOpenY: 0 });
});

it("plays every voice as fast as the owner wants to hear it", async () => {
  void saveSettings({ ...defaultSettings, voiceRate: 1.5 });
  const play = vi.spyOn(HTMLAudioElement.prototype, "play").mockResolvedValue();
  void engine.playAudioBlob(new Blob(["a voice"]), engine.speechAbortId);
  await vi.waitFor(() => expect(play).toHaveBeenCalledOnce());
  expect(play.mock.contexts[0]).toMatchObject({ playbackRate: 1.5 });
  engine.silencePlayback();
});

it("keeps a stranger's voice from being louder than anybody wants", () => {
  // A full slider adds 4 dB: 3.4 + 4 gives 7.4 for the smile band, while 900 and -896 are cut to
  // 12 and -12. The zeros are the highpass, which has no gain, and the idle whisper and grin
  // bands.
  const { bands } = toneOf({ eqWarmthDb: 900, eqAirDb: -900, femininity: 100 }, { isWhispered: false, wantsGrin: false });
  expect(bands.map(({ gain = 0 }) => gain)).toEqual([0, 12, 7.4, -12, 0, 0]);
});
