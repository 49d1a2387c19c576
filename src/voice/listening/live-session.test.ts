// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { defaultSettings } from "#settings/default-settings.ts";
import { saveSettings } from "#settings/settings-store.ts";
import type { VoiceEngine } from "../engine/engine-context.ts";
import { createVoiceEngine } from "../voice-parts.ts";
import { frameMs, type MicrophoneOptions } from "./microphone.ts";
import { needsRecogniserText, tooWeakText } from "./why-nobody-listens.ts";
import { waitsForName } from "./waits-for-name.ts";

/**
 * Vitest moves vi.mock above the imports, so a mock that its factory uses has to be made in
 * vi.hoisted.
 */
const { openMicrophone } = vi.hoisted(() => ({ openMicrophone: vi.fn() }));
// Files are read on the real clock.
vi.mock("#platform/data-url.ts", () => ({ toDataUrl: async () => "data:," }));
// The rest of the module stays real, frameMs included; only the opening of a microphone is
// replaced.
vi.mock("./microphone.ts", async (load) => ({ ...(await load<object>()), openMicrophone }));

let engine: VoiceEngine;
/**
 * What the session has handed to the microphone opened last; hear() feeds its frames in here.
 */
let microphone: MicrophoneOptions;
let messages: string[];
let areOwners: boolean[];
let errors: string[];
/** What the recogniser makes of the next utterances. */
let words: string;
/**
 * The fake host. Its first three fields are read anew with each call, so a test can change them
 * midway. The transcribe mock is handed over once, so putting another in its place later has no
 * effect.
 */
let shell: { isInstalled: boolean; profiles: object[]; isOwner: boolean; transcribe: ReturnType<typeof vi.fn> };

beforeEach(() => {
  vi.useFakeTimers();
  localStorage.clear();
  void saveSettings(defaultSettings);
  [messages, areOwners, errors, words] = [[], [], [], "Run the checks."];
  openMicrophone.mockImplementation(async (options: MicrophoneOptions) => {
    microphone = options;
    return { setMuted: () => {}, getSpeakerDelayMs: () => 0, close: () => {} };
  });
  // It reads the words when it is called, not when it is made, so say() can set them for each
  // utterance.
  shell = { isInstalled: true, profiles: [], isOwner: true, transcribe: vi.fn(async () => ({ ok: true, text: words })) };
  setShellBridge({
    speechModelList: async () => [{ id: "whisper", isInstalled: shell.isInstalled }],
    whisperNativeTranscribe: shell.transcribe,
    invoke: async (channel: string) => (channel.endsWith("status") ? { profiles: shell.profiles } : { ok: true, isOwner: shell.isOwner }),
  } as unknown as ShellBridge);
  engine = createVoiceEngine();
  engine.hardwareProfile = { ...engine.hardwareProfile, checked: true, canRunLocalNeural: true };
});
afterEach(() => {
  // This comes while the fake clock still stands, since the session's interval runs on it.
  engine.stopLiveVoiceSession();
  setShellBridge(null);
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

async function start(options: { isPushToTalk?: boolean } = {}): Promise<void> {
  // say() begins a new messages array each time but leaves areOwners alone, so areOwners covers
  // the whole test.
  await engine.startLiveVoiceSession({ ...options, onLiveSentence: (text, isOwners) => [messages.push(text), areOwners.push(isOwners)], onError: (message) => errors.push(message) });
  // The session looks at its state every 250 ms; after 300 it has done so at least once.
  await hear(0, 300);
}

/** Speech has gaps between its syllables. */
async function hear(loudness: number, ms: number, inGaps = 0.003): Promise<void> {
  for (let passed = 0; passed < ms; passed += frameMs) {
    // With frames of 32 ms, every eighth one is a gap: those at 224, 480, 736 and so on.
    const amplitude = passed % 256 === 224 ? inGaps : loudness;
    microphone.onFrame(new Float32Array(512).map((_, index) => amplitude * Math.sin(index)));
    // The clock moves on by one frame after each, so timers and pending promises get their turn as
    // they would between real frames.
    await vi.advanceTimersByTimeAsync(frameMs);
  }
}

/** The messages that come of it. */
async function say(text: string, ms = 1200): Promise<string[]> {
  [messages, words] = [[], text];
  await hear(0.2, ms);
  // A second of silence ends an utterance; half a second, as in the first test, doesn't.
  await hear(0, 1000);
  return messages;
}

it("makes a message of each sentence, and none of anything else", async () => {
  await start();
  // Opening the ear has already sent a second of silence to the recogniser so that it loads, and
  // that call isn't meant here.
  shell.transcribe.mockClear();
  // First a click, loud but only 60 ms long, then three seconds of a murmur. Neither may reach the
  // recogniser.
  await hear(0.2, 60);
  await hear(0.005, 3000);
  expect(shell.transcribe).not.toHaveBeenCalled();
  expect(await say("Run the checks.")).toEqual(["Run the checks."]);
  expect(await say("[BLANK_AUDIO]")).toEqual([]);

  // The gaps get the same loudness as the fan, so its noise never dips. Speech above it falls back
  // to 0.02 instead of 0.003, and its end must still be found.
  const fan = 0.02;
  [messages, words] = [[], ""];
  await hear(fan, 5000, fan);
  words = "Spoken beside a fan.";
  await hear(0.2, 1200, fan);
  await hear(fan, 1000, fan);
  expect(messages).toEqual(["Spoken beside a fan."]);

  // A breath in the middle doesn't end it.
  await hear(0.2, 600);
  await hear(0, 500);
  expect(await say("Open the shop and buy tea.")).toEqual(["Open the shop and buy tea."]);
});

it("hears nothing while muted, or while a bot speaks here or in another window", async () => {
  await start();
  engine.setMicMuted(true);
  expect(await say("Muted.")).toEqual([]);
  engine.setMicMuted(false);
  expect(await say("Not muted.")).toEqual(["Not muted."]);
  engine.acquireGlobalAudioTurnLock();
  engine.setMicPausedForBotSpeech(true);
  expect(await say("The bot's own words.")).toEqual([]);
  // Muted while the bot speaks: when the bot falls silent, that alone mustn't open the microphone
  // again.
  engine.setMicMuted(true);
  engine.stopSpeaking();
  expect(await say("Still muted.")).toEqual([]);
  // A second engine plays the other window. Nobody calls setMicPausedForBotSpeech for it here, so
  // the session has to notice the lock by itself.
  createVoiceEngine().acquireGlobalAudioTurnLock("another bot");
  await hear(0, 300);
  engine.setMicMuted(false);
  expect(await say("Another bot's words.")).toEqual([]);
  expect(engine.getStatus().statusMessage).toBe("Vyra Bot is speaking...");
});

it("wants to be called after a while, counted to the beginning of a sentence", async () => {
  await start();
  // The window opened at the start lasts 30 seconds. The sentence begins at about 27 and ends at
  // about 32, so it counts only because its beginning is compared.
  await hear(0, 27_000);
  expect(await say("A sentence of five seconds.", 5000)).toEqual(["A sentence of five seconds."]);
  // The studio hasn't answered.
  expect(waitsForName.getState()).toBe(true);
  engine.openAttentionWindow();
  await hear(0, 300);
  expect(waitsForName.getState()).toBe(false);
  // One second more than the window that the answer has opened.
  await hear(0, 31_000);
  expect(waitsForName.getState()).toBe(true);
  // Its words are recognised on this machine, as nothing else can tell whether it calls the
  // studio, and are then dropped.
  expect(await say("Dinner is ready.")).toEqual([]);
  expect(await say("Hey Vyra, how is the build?")).toEqual(["Hey Vyra, how is the build?"]);
  // The first was a follow-up whose voice nobody compared, the second called the studio by its
  // name. "Dinner is ready." has left no entry.
  expect(areOwners).toEqual([false, true]);
});

it("listens to an enrolled owner alone", async () => {
  // Set before the start, because the session asks for a voiceprint just once, when it begins.
  shell.profiles = [{}];
  await start();
  expect(await say("It's me.")).toEqual(["It's me."]);
  expect(areOwners).toEqual([true]);
  shell.isOwner = false;
  expect(await say("Somebody else.")).toEqual([]);
});

it("lets the owner hear how he sounds, without understanding that again", async () => {
  const play = vi.spyOn(HTMLAudioElement.prototype, "play").mockResolvedValue();
  await start();
  await engine.playLastRecordedMicAudio();
  expect(play).not.toHaveBeenCalled();
  await say("Run the checks.");
  // Not awaited: the playing ends only when the clock moves on, and it is say() that moves it.
  void engine.playLastRecordedMicAudio();
  expect(await say("Run the checks.")).toEqual([]);
  expect(play).toHaveBeenCalledOnce();
  // The mocked player never reports an end, so the sound runs to its longest time, the clip's
  // length and two seconds more.
  await hear(0, 3000);
  expect(await say("And the build.")).toEqual(["And the build."]);
  // The last recording belongs to the session and goes with it.
  engine.stopLiveVoiceSession();
  await engine.playLastRecordedMicAudio();
  expect(play).toHaveBeenCalledOnce();
});

it("takes all that is said while the button is held as one message", async () => {
  await start({ isPushToTalk: true });
  await say("Buy tea. And milk.");
  // He may have something to add to what is being answered.
  engine.acquireGlobalAudioTurnLock();
  engine.setMicPausedForBotSpeech(true);
  await hear(0.2, 300);
  // Neither the silence after the first sentences nor the bot's turn has sent anything; only the
  // release does.
  expect(messages).toEqual([]);
  await engine.finishLiveVoiceSession();
  expect(messages).toEqual(["Buy tea. And milk."]);
  expect(engine.isLiveSession).toBe(false);
});

it.each([false, true])("lets the owner finish before a bot begins; with the button held: %s", async (isPushToTalk) => {
  const heard: string[] = [];
  engine.speakSentenceWithSystemPromise = async (text) => void heard.push(text);
  await start({ isPushToTalk });
  await hear(0.2, 800);
  // It is queued between two halves of one utterance, so it has to wait until the owner has been
  // understood.
  engine.enqueueLiveSentence("The first one is done.", { ...defaultSettings, ttsEngine: "system" });
  await hear(0.2, 800);
  expect(heard).toEqual([]);
  // With the button held, silence doesn't end the utterance, so letting go has to.
  if (isPushToTalk) await engine.finishLiveVoiceSession();
  else await hear(0, 1000);
  await vi.advanceTimersByTimeAsync(500);
  expect([messages, heard]).toEqual([["Run the checks."], ["The first one is done."]]);
});

it("obeys what is meant for the speech itself", async () => {
  await start();
  engine.advanceInstructionalStep = vi.fn(() => ({ ok: true, stepNumber: 2, totalSteps: 2, spokenText: "" }) as const);
  engine.repeatInstructionalStep = vi.fn(() => ({ ok: true, stepNumber: 2, totalSteps: 2, spokenText: "" }) as const);
  engine.resumeBookmarkedSpeech = vi.fn(() => true);
  expect(await say("Next step.")).toEqual(["Next step."]);
  // Steps in the queue aren't enough: until the mode is instructional, such words are a message
  // like any other.
  engine.instructionalStepsQueue = ["Open it.", "Close it."];
  expect(await say("Say that again.")).toHaveLength(1);
  engine.activeVoiceMode = "instructional";
  expect([await say("Hey Vyra, done, next step, please."), await say("Repeat that."), await say("Keep reading")]).toEqual([[], [], []]);
  for (const method of [engine.advanceInstructionalStep, engine.repeatInstructionalStep, engine.resumeBookmarkedSpeech]) expect(method).toHaveBeenCalledOnce();
  // The words of a command inside a longer question don't make it one.
  expect(await say("What is the next step of the plan?")).toHaveLength(1);
  expect(await say("Yes, I'm ready.")).toHaveLength(1);
  // Before this a yes was a message; now that the bot has asked about the next step, it is the
  // answer to that.
  engine.emitStatus({ currentSpokenSentence: "Ready for Step 2, or want me to repeat that?" });
  expect([await say("Yes, please."), await say("Yes, I did that. What now?"), await say("No, repeat that.")]).toEqual([[], [], []]);
  // Once for "next step" before, and once for each yes; "No, repeat that." doesn't go on.
  expect(engine.advanceInstructionalStep).toHaveBeenCalledTimes(3);
});

it("goes on to the gateway where the browser's recogniser can't reach its service", async () => {
  shell.isInstalled = false;
  vi.spyOn(BrandConfig, "activeCloudGatewayUrl", "get").mockReturnValue("https://gateway.test");
  const parts = [{ text: "Hm.", thought: true }, { text: "Run" }, { text: "the checks." }];
  const answer = vi.fn(async () => Response.json({ ok: true, data: { candidates: [{ content: { parts } }] } }));
  vi.stubGlobal("fetch", answer);
  vi.stubGlobal("webkitSpeechRecognition", class {
    onerror = (_event: { error: string }) => {};
    /**
     * The error comes after the start, as from a service that can't be reached, and sends the
     * session on to its next way.
     */
    start = () => setTimeout(() => this.onerror({ error: "network" }), 100);
    abort = () => {};
  });
  await engine.startLiveVoiceSession({ onLiveSentence: (text) => messages.push(text), onError: (message) => errors.push(message) });
  await vi.advanceTimersByTimeAsync(500);
  // The text for the fake host is empty because nobody asks it: the words come from the gateway's
  // answer, without the part marked as thought.
  expect([await say(""), errors]).toEqual([["Run the checks."], []]);
  // The window has run out, so the next utterance isn't sent at all: the session ends with a
  // reason, and the gateway has been asked once.
  await hear(0, 31_000);
  expect([await say(""), errors]).toEqual([[], [expect.stringContaining("had paused")]]);
  expect(answer).toHaveBeenCalledOnce();
});

it("lets nobody outside hear an owner who wants local models only", async () => {
  const Recognition = vi.fn();
  vi.stubGlobal("webkitSpeechRecognition", Recognition);
  shell.isInstalled = false;
  void saveSettings({ ...defaultSettings, strictLocalOnlyMode: true });
  await engine.startLiveVoiceSession({ onLiveSentence: () => {}, onError: (message) => errors.push(message) });
  expect(errors).toEqual([needsRecogniserText]);
  // It isn't enough that no words arrive: the browser's recogniser mustn't even be made.
  expect(Recognition).not.toHaveBeenCalled();
  expect(engine.isLiveSession).toBe(false);
  // The download would change nothing here.
  engine.hardwareProfile = { ...engine.hardwareProfile, canRunLocalNeural: false };
  await engine.startLiveVoiceSession({ onLiveSentence: () => {}, onError: (message) => errors.push(message) });
  expect(errors.at(-1)).toBe(tooWeakText);
});
