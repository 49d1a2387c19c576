// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { KokoroSynthesisRequest, SpeechModelState } from "#common/operations/voice-operations.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { defaultSettings } from "#settings/default-settings.ts";
import type { VoiceEngine } from "../engine/engine-context.ts";
import { createVoiceEngine } from "../voice-parts.ts";
import { shapeTextPunctuationForEmotion } from "./emotion-shaping.ts";
import { wrapNormalized24kPcm16ToWav } from "./wav-shaping.ts";

/**
 * The engine is named outright, so a sentence of the system's voice in these tests means that the
 * local one gave way.
 */
const settings: AppSettings = { ...defaultSettings, ttsEngine: "kokoro", speechVerbosity: 5 };
/**
 * 4800 samples at 24 kHz are 0.2 seconds of sound, and 9000 keeps them from being silence. The
 * host answers in base64, hence the conversion.
 */
const wavBase64 = btoa(String.fromCharCode(...new Uint8Array(wrapNormalized24kPcm16ToWav(new Int16Array(4800).fill(9000)))));

let engine: VoiceEngine;
let model: SpeechModelState;
let tellProgress: (state: SpeechModelState) => void;
/**
 * Requests to the host and sentences of the system's voice go into one list, so a test can check
 * their order across both voices.
 */
let asked: string[];
let synthesize: (request: KokoroSynthesisRequest) => Promise<{ ok: true; wavBase64: string; engine: string } | { ok: false; error: string }>;
/**
 * Left undefined, the model loads at once; a test that needs a slow load puts a pending promise
 * here.
 */
let preload: Promise<void> | undefined;
let played: number;
let forgotten: number;

beforeEach(async () => {
  model = { id: "kokoro-q8", bytes: 9, receivedBytes: 9, isInstalled: true, isDownloading: false };
  [asked, played, forgotten, preload] = [[], 0, 0, undefined];
  synthesize = async () => ({ ok: true, wavBase64, engine: "Kokoro Q8" });
  // Just the methods that these tests need are given, which is why the object is cast to the whole
  // bridge.
  setShellBridge({
    getVoiceHardwareProfile: async () => ({ totalMemoryGb: 16, freeMemoryGb: 8, cpuCores: 8, cpuModel: "" }),
    // Reads the variable anew at each call, so a test can install or remove the model by assigning
    // to it.
    speechModelList: async () => [model],
    kokoroNativePreload: async () => {
      await preload;
      return { ok: true, engine: "Kokoro Q8" };
    },
    kokoroNativeSynthesize: (request: KokoroSynthesisRequest) => {
      asked.push(`${request.priority}: ${request.text}`);
      return synthesize(request);
    },
    kokoroNativeForgetQueue: async () => void forgotten++,
    onSpeechModelProgress: (listener: typeof tellProgress) => {
      // Kept so that a test can report progress itself, as the host would.
      tellProgress = listener;
      return () => {};
    },
  } as Partial<ShellBridge> as ShellBridge);
  engine = createVoiceEngine();
  // Playing takes no time here, so the next piece is wanted as soon as the one before is ready.
  engine.playAudioBlob = async () => void played++;
  engine.speakSentenceWithSystemPromise = async (text) => void asked.push(`system: ${text}`);
  // The bridge has to be set before this, since the hardware is judged by what it reports.
  await engine.assessHardwareCapability();
});
afterEach(() => {
  vi.useRealTimers();
  setShellBridge(null);
});

// Three requests for three sentences show that the sound rendered ahead is the one played: a
// sentence whose prefetched sound was not found would be asked for a second time, as high.
it("renders what comes next while a sentence sounds, each once", async () => {
  await engine.waitForKokoroReady(5000);
  await engine.speak("The build is green. It took four minutes. Shall I go on?", settings);
  expect(asked).toEqual([
    expect.stringMatching(/^high: The build is green/), expect.stringMatching(/^prefetch: It took four minutes/), expect.stringMatching(/^prefetch: Shall I go on/),
  ]);
  expect(played).toBe(3);
});

// Without an emotion given, the first two sentences take the two demonstrated ones and the third
// falls back to excited. The look-ahead has to render with the next sentence's mood, not with the
// present one.
it("demonstrates itself as it speaks otherwise: each sentence in its mood, rendered once, and ahead", async () => {
  const moods: string[] = [];
  synthesize = async ({ emotion }) => {
    moods.push(emotion);
    return { ok: true, wavBase64, engine: "" };
  };
  await engine.waitForKokoroReady(5000);
  await engine.auditionLocalRustEmotionalVoice("This is my voice. It costs nothing. You can go on.", settings);
  expect(asked).toEqual([expect.stringMatching(/^high: This/), expect.stringMatching(/^prefetch: It costs/), expect.stringMatching(/^prefetch: You can/)]);
  expect(moods).toEqual(["flirty_pro", "empathetic", "excited"]);
});

// The second sentence is triumphant in both modes. The third, which has no colour of its own,
// tells them apart: concise goes back to the mood from before, storyteller stays in the last one.
it.each([
  ["concise", ["flirty_pro", "triumphant", "flirty_pro"]],
  ["storyteller", ["flirty_pro", "triumphant", "triumphant"]],
] as const)("colours in the mode %s only what the words colour", async (activeVoiceMode, moods) => {
  const rendered: string[] = [];
  synthesize = async ({ emotion }) => {
    rendered.push(emotion);
    return { ok: true, wavBase64, engine: "" };
  };
  await engine.waitForKokoroReady(5000);
  // Sent before speaking, as this is the mood that the first sentence starts from.
  engine.emitStatus({ activeVoiceMode, activeEmotion: "flirty_pro" });
  await engine.speak("I changed the page. The hero picture is new. It loads in a second.", settings);
  expect(rendered).toEqual(moods);
});

// The first sentence has 66 characters, which at the initial 20 ms each makes 1320 ms, more than
// the short wait of 700. Its second clause needs 31 × 20 = 620 ms and is ready long before the
// first has been heard. Both clauses are high, as somebody waits for them; the look-ahead comes
// after.
it("begins a long sentence with its first clause, and leaves nothing of it out", async () => {
  await engine.waitForKokoroReady(5000);
  await engine.speak("Now that the build is green again, we can go on with the new page. Fine?", settings);
  expect(asked).toEqual(["high: Now that the build is green again,", "high: we can go on with the new page.", "prefetch: Fine?"]);
  expect(played).toBe(3);
});

it("lets the system's voice finish a sentence, and not begin it anew", async () => {
  vi.spyOn(console, "warn").mockReturnValueOnce();
  // Only the second clause begins with "we", so the first one sounds and the failure comes in the
  // middle of the sentence.
  synthesize = async ({ text }) => (text.startsWith("we") ? { ok: false, error: "It has ended." } : { ok: true, wavBase64, engine: "" });
  await engine.waitForKokoroReady(5000);
  await engine.speak("Now that the build is green again, we can go on with the new page.", settings);
  // One piece was played, and the system's voice gets just the clause that was still unheard.
  expect([played, asked.at(-1)]).toEqual([1, "system: we can go on with the new page."]);
});

it("leaves the owner to the system's voice at once until he has the model, and then speaks itself", async () => {
  model = { ...model, isInstalled: false };
  // No time passes while it speaks.
  vi.useFakeTimers();
  await engine.speak("Not yet.", settings);
  vi.useRealTimers();
  expect(asked).toEqual(["system: Not yet."]);
  model = { ...model, isInstalled: true };
  // The report alone has to make the engine load the model: nothing is spoken until it is ready.
  tellProgress(model);
  await vi.waitUntil(() => engine.kokoroState === "ready");
  await engine.speak("Now.", settings);
  expect(played).toBe(1);
});

// The model needs 12 seconds. That is beyond the 2200 ms of patience where the system has a voice,
// and within the 60 seconds where it has none.
it.each([
  { voices: [{} as SpeechSynthesisVoice], speaker: "system" },
  { voices: [], speaker: "local" },
])("leaves a sentence to the system's voice while the model loads slowly, if there is one: $speaker", async ({ voices, speaker }) => {
  vi.useFakeTimers();
  engine.getAvailableVoices = () => voices;
  preload = new Promise((resolve) => setTimeout(resolve, 12_000));
  // Both run together, because the speech waits on the fake clock and would not end if it were
  // awaited before the clock moves.
  await Promise.all([engine.speak("Hello.", settings), vi.advanceTimersByTimeAsync(13_000)]);
  expect(asked).toEqual([expect.stringContaining(speaker === "system" ? "system: Hello" : "high: Hello")]);
});

// The second request is the retry after a short pause. When that fails too, nothing has been heard
// yet, so the system's voice gets the whole sentence.
it("asks a failing host twice, then the system's voice speaks", async () => {
  vi.spyOn(console, "warn").mockReturnValueOnce();
  synthesize = async () => ({ ok: false, error: "It has ended." });
  await engine.speak("Anyone there?", settings);
  expect(asked).toEqual([expect.stringMatching(/^high/), expect.stringMatching(/^high/), "system: Anyone there?"]);
});

it("plays nothing after a stop, and has the rest of the queue forgotten", async () => {
  let answer = () => {};
  // The host's answer is held back until the test gives it, so that the stop falls between the
  // request and its sound.
  synthesize = () => new Promise((resolve) => (answer = () => resolve({ ok: true, wavBase64, engine: "" })));
  const speech = engine.speak("One. Two. Three.", settings);
  await vi.waitUntil(() => asked.length > 0);
  engine.stopSpeaking();
  answer();
  await speech;
  // The sound that arrives late is dropped. The look-ahead for "Two." has waited out its short
  // delay, found the speech stale and not asked the host.
  expect({ played, forgotten, asked }).toEqual({ played: 0, forgotten: 1, asked: [expect.stringMatching(/^high: One/)] });
});

// A sad or calm voice lingers at a comma, which becomes three dots. Excitement turns a full stop
// into an exclamation mark, but leaves three dots alone, and a whisper loses its exclamation
// marks. The number multiplies the speed of the voice.
it.each<[string, boolean, string, string, number]>([
  ["sad", false, "I looked, and it is gone.", "I looked... and it is gone...", 0.9],
  ["excited", false, "It works.", "It works!", 1.06],
  ["excited", false, "Well...", "Well...", 1.06],
  ["calm", true, "Come, I show you!!", "Come... I show you.", 0.92],
  ["", false, "As it is.", "As it is.", 0.98],
])("shapes a sentence for the emotion %j (whispered: %s)", (emotion, isWhisper, text, shapedText, speedMultiplier) => {
  expect(shapeTextPunctuationForEmotion(text, emotion, isWhisper)).toEqual({ shapedText, speedMultiplier });
});
