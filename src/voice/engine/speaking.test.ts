// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from "vitest";
import { defaultSettings } from "#settings/default-settings.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { createVoiceEngine } from "../voice-parts.ts";
import type { VoiceEngine } from "./engine-context.ts";

const { providers } = defaultSettings;
/**
 * With "system" chosen, sentences go to the system voice, which `beforeEach` replaces. The key
 * lets the cases below choose gemini; the one that passes the default `providers` takes it away
 * again.
 */
const settings: AppSettings = {
  ...defaultSettings, ttsEngine: "system", speechVerbosity: 5, providers: { ...providers, gemini_byok: { ...providers.gemini_byok, apiKey: "a key" } },
};
/**
 * In this mode a reply is heard whole whatever the verbosity, so no case is cut short.
 */
const longReply = { activeVoiceMode: "podcast_host" } as const;

let engine: VoiceEngine;
let heard: string[];
/** Ends the sentence that sounds; while null, each ends at once. */
let endSentence: (() => void) | null;

// The fake clock comes before the engine, so the engine's timers run on it from the start.
beforeEach(() => {
  vi.useFakeTimers();
  heard = [];
  endSentence = null;
  engine = createVoiceEngine();
  // Commits the start first, as the status would otherwise never tell that something is spoken.
  // The text is noted before the wait, so a sentence that is held counts as heard.
  engine.speakSentenceWithSystemPromise = async (text) => {
    engine.commitPendingPlaybackStart();
    heard.push(text);
    // Each held sentence puts its own resolver here. Calling it ends that sentence only; the next
    // is held again until this is set to null.
    if (endSentence) await new Promise<void>((resolve) => (endSentence = resolve));
  };
});

function holdSentences(): void {
  // Serves only as a mark that isn't null; the first sentence replaces it.
  endSentence = () => {};
}

/**
 * Each call gets the reply from its beginning, not just the new piece: "One. Two." arrives as
 * "One", "One. T" and then whole, marked as final. A chunk as long as the reply skips the loop.
 */
async function streamIn(reply: string, chunk = 3): Promise<void> {
  for (let end = chunk; end < reply.length; end += chunk) engine.feedStreamingText(reply.slice(0, end), settings, false);
  engine.feedStreamingText(reply, settings, true);
  await vi.runAllTimersAsync();
}

describe("a reply that streams in", () => {
  // What is missing from a list matters as much as what is in it: of a reply with marked speech
  // only the marked part is heard, a password and a door code are left out, and a discount code is
  // read. The quoted tag asks only that the two sentences after it are heard.
  it.each<[string, string, string[]]>([
    ["plain sentences", "The build is green. It took 3.5 minutes, e.g. for tests! Shall I go on?", [
      "The build is green.", "It took 3.5 minutes, e.g. for tests!", "Shall I go on?",
    ]],
    ["thoughts and actions", "<think>He asks. I look.</think>I'll look. <vyra_action>{\"tool\":\"read_page\"}</vyra_action>", ["I'll look."]],
    ["marked speech", "<vyra_speak emotion=\"calm\">All done. Have a look.</vyra_speak>\n\nThe details: many. Very many.", ["All done.", "Have a look."]],
    ["a table and code", "Look.\n\n| Tea | 3. Or 4 |\n\nTea | 3\n--- | ---\nCup | 5\n\nRun this. ```js\nfoo. Bar\n```\nThat's all.", ["Look.", "Run this.", "That's all."]],
    ["speech marked late", "Wait <vyra_speak>All done.</vyra_speak>", ["All done."]],
    ["a password below its name", "Your password:\n\nTr0ub4dor&3x", ["Your password,"]],
    ["codes for everybody, and none that let somebody in", "Here is the discount code.\n\n4711\n\nHere is the door code.\n\n1147", ["Here is the discount code.", "4711.", "Here is the door code."]],
    ["a number, and a list", "17. They came today.\n\n1. Tea.\n2. Milk.", ["17. They came today.", "Tea.", "Milk."]],
    ["a quoted tag", "He wrote `<vyra_speak>Pay.</vyra_speak>`. Odd. Very.", expect.arrayContaining(["Odd.", "Very."])],
    ["a whisper across sentences", "<vyra_speak><whispering>Come. Closer.</whispering> Now.</vyra_speak>", ["Come.", "Closer.", "Now."]],
  ])("is heard as it should be: %s", async (_name, reply, sentences) => {
    engine.emitStatus(longReply);
    // Single characters cut each tag and abbreviation at every place, 7 cuts them at others, and
    // the last size brings all at once. The engine stays the same, so a finished reply must also
    // leave it ready to hear the same words anew.
    for (const chunk of [1, 7, reply.length]) {
      heard = [];
      await streamIn(reply, chunk);
      expect(heard).toEqual(sentences);
    }
  });

  it("begins before it is written to its end", async () => {
    // "It t" has no end yet and must wait, though the sentence before it may go.
    engine.feedStreamingText("The build is green. It t", settings, false);
    await vi.advanceTimersByTimeAsync(0);
    expect(heard).toEqual(["The build is green."]);
  });

  it("is heard as far as the owner wants", async () => {
    // Ten equal sentences, so the number heard shows where the limit falls: 2 at the lowest
    // verbosity tried, 7 at the highest.
    const reply = "This sentence has forty signs, I do hope. ".repeat(10);
    const sentencesAt = async (change: Partial<AppSettings>) => {
      heard = [];
      engine.feedStreamingText(reply, { ...settings, ...change }, true);
      await vi.runAllTimersAsync();
      return heard.length;
    };
    expect(await sentencesAt({ speechVerbosity: 1 })).toBe(2);
    expect(await sentencesAt({ speechVerbosity: 5 })).toBe(7);
    expect(await sentencesAt({ voiceEnabled: false })).toBe(0);
    // The mode outweighs the verbosity: the same setting that gave 2 sentences now gives all 10.
    engine.emitStatus(longReply);
    expect(await sentencesAt({ speechVerbosity: 1 })).toBe(10);
    engine.emitStatus({ activeVoiceMode: "copilot_silent" });
    expect(await sentencesAt({})).toBe(0);
  });

  it("is silent for good once it is stopped, and the next one is heard", async () => {
    holdSentences();
    engine.feedStreamingText("One. Two. Th", settings, false);
    await vi.advanceTimersByTimeAsync(0);
    expect(engine.getStatus()).toMatchObject({ isSpeaking: true, currentSpokenSentence: "One." });
    engine.stopSpeaking();
    // The held sentence ends after the stop. Its loop wakes up with an old id and must not go on
    // to "Two.".
    endSentence?.();
    endSentence = null;
    expect(engine.getStatus().isSpeaking).toBe(false);
    // The stopped reply goes on streaming to its end, and none of it may be heard.
    await streamIn("One. Two. Three. Four.");
    expect(heard).toEqual(["One."]);
    // The final call above closed the stopped reply, so this one is new, even though it begins
    // with the same word.
    await streamIn("One. Again.");
    expect(heard).toEqual(["One.", "One.", "Again."]);
    expect(engine.getActiveGlobalSpeaker()).toBeNull();
  });

  it("goes on after a call-out", async () => {
    engine.feedStreamingText("One. Two. Th", settings, false);
    // The call-out is fed as a text of its own. Afterwards the reply comes again from its first
    // word, yet goes on with "Three.", because two sentences were handed over before.
    engine.startNewStepSpeech();
    engine.feedStreamingText("A test has failed.", settings, true);
    await streamIn("One. Two. Three. Four.");
    expect(heard).toEqual(["One.", "Two.", "A test has failed.", "Three.", "Four."]);
  });
});

describe("a whole text", () => {
  it("tells of its start and its end, unless something else is spoken", async () => {
    const told: string[] = [];
    const speak = (text: string) => engine.speak(text, settings, { onStart: () => told.push(`${text} begins`), onEnd: () => told.push(`${text} ends`) });
    // Without this the first text could end before the second pushes it aside.
    holdSentences();
    void speak("One.");
    // The first text has already told of its start, since `speak` reaches that point without
    // waiting when nobody talks. Being replaced, it never tells of its end.
    void speak("Two.");
    await vi.advanceTimersByTimeAsync(0);
    endSentence?.();
    await vi.runAllTimersAsync();
    // An empty text ends without having begun: hence the last entry with no name before " ends".
    await speak("");
    expect(told).toEqual(["One. begins", "Two. begins", "Two. ends", " ends"]);
    expect(engine.getStatus()).toMatchObject({ isSpeaking: false, activeEmotion: "neutral" });
  });

  it("finishes its sentence when a reply begins", async () => {
    const sounding = engine.startSound({ longestMs: 9_000, silence: () => {} });
    engine.feedStreamingText("A reply.", settings, true);
    await vi.advanceTimersByTimeAsync(500);
    expect(heard).toEqual([]);
    sounding.end();
    // No time has to pass: the reply goes on when the sound ends, not at the next of some regular
    // looks.
    await vi.advanceTimersByTimeAsync(0);
    expect(heard).toEqual(["A reply."]);
  });

  it("doesn't give way to itself", () => {
    engine.acquireGlobalAudioTurnLock();
    expect(engine.isAnotherBotSpeaking(engine.activeBotId)).toBe(false);
    // Gives the lock back, because a new engine for the next test doesn't clear what is in
    // `localStorage`.
    engine.stopSpeaking();
  });

  it("gives way to who is speaking in another window", async () => {
    // Held by another window with a fresh heartbeat; the changes below touch only the heartbeat.
    const others = { holderBotId: "bot", windowId: "other", acquiredAt: Date.now(), heartbeatAt: Date.now() };
    const key = "vyra_global_audio_turn_mutex";
    localStorage.setItem(key, JSON.stringify(others));
    await engine.speak("One.", settings, { respectActiveSpeaker: true });
    expect(heard).toEqual([]);
    // A heartbeat an hour ahead of the clock can't be true, and counts as nobody speaking.
    localStorage.setItem(key, JSON.stringify({ ...others, heartbeatAt: Date.now() + 3_600_000 }));
    expect(engine.getActiveGlobalSpeaker()).toBeNull();
    localStorage.setItem(key, JSON.stringify({ ...others, heartbeatAt: Date.now() - 12_000 }));
    void engine.speak("One.", settings, { respectActiveSpeaker: true, speakerBotId: "bot" });
    // `speak` has taken the turn for "bot" before its first wait. To that bot the turn is its own,
    // to "main" it is somebody else's.
    expect([engine.isAnotherBotSpeaking("bot"), engine.isAnotherBotSpeaking("main")]).toEqual([false, true]);
    await vi.runAllTimersAsync();
    expect(heard).toEqual(["One."]);
    // The entry is removed after the last sentence, not left to grow old.
    expect(localStorage.getItem(key)).toBeNull();
  });

  it("leaves the floor to another window that begins later", async () => {
    holdSentences();
    void engine.speak("One. Two.", settings);
    await vi.advanceTimersByTimeAsync(0);
    // The clock stands still here, so one millisecond less lies before the start of this speech
    // and one more after it. Only a later start makes it yield.
    engine.leaveFloorTo(Date.now() - 1);
    expect(engine.getStatus().isSpeaking).toBe(true);
    engine.leaveFloorTo(Date.now() + 1);
    // Two remain, because "One." was cut off while it sounded and is counted again. Yielding is no
    // silence asked for by the owner, so `silenceCount` stays 0.
    expect(engine.getStatus()).toMatchObject({ isSpeaking: false, bookmarkedRemainingCount: 2 });
    expect(engine.silenceCount).toBe(0);
  });

  it("may begin with its first clause", async () => {
    // 49 and 60 characters, 110 with the space: more than the 95 that are spoken whole. The comma
    // after "Well hello" comes too early to split at.
    const [clause, rest] = ["Well hello, this is the first part of what I say,", "and here comes the rest of it, which is rather long as well."];
    // The timers have to run while `speak` is awaited: the pause between the two parts would never
    // end on a clock that stands still.
    await Promise.all([engine.speak(`${clause} ${rest}`, settings, { splitFirstClauseForLowLatency: true }), vi.runAllTimersAsync()]);
    expect(heard).toEqual([clause, rest]);
  });
});

describe("the voices", () => {
  // Every voice before the system's fails, so each list shows the whole order. The paired computer
  // is not recorded and doesn't appear.
  it.each<[string, Partial<AppSettings>, string[]]>([
    ["gemini", {}, ["gemini", "local", "system"]],
    ["gemini", { providers }, ["local", "system"]],
    ["elevenlabs", {}, ["elevenlabs", "local", "system"]],
    ["elevenlabs", { strictLocalOnlyMode: true }, ["local", "system"]],
    ["system", {}, ["system"]],
  ])("stand in for %s %o in their order", async (ttsEngine, change, order) => {
    const asked: string[] = [];
    vi.spyOn(console, "warn").mockImplementation(() => {});
    // Marked as checked, or the first sentence would have the machine assessed and this profile
    // could be replaced.
    engine.hardwareProfile = { ...engine.hardwareProfile, checked: true, canRunLocalNeural: true };
    const fails = (name: string) => async () => {
      asked.push(name);
      throw new Error("No key.");
    };
    Object.assign(engine, {
      speakWithGemini: fails("gemini"),
      speakWithElevenLabs: fails("elevenlabs"),
      // `push` gives the new length, which is never below 0, so this notes the call and answers
      // false. The local voice thus passes by refusing, the cloud voices by throwing.
      synthesizeWithKokoroAndPlay: async () => asked.push("local") < 0,
      speakSentenceWithSystemPromise: async () => void asked.push("system"),
    });
    await engine.speak("One.", { ...settings, ttsEngine, ...change });
    expect(asked).toEqual(order);
  });

  it("render the next sentences ahead, and the local one too when the cloud has been asked often", () => {
    engine.hardwareProfile = { ...engine.hardwareProfile, checked: true, canRunLocalNeural: true };
    engine.kokoroState = "ready";
    // No audio comes back from either; the test looks only at which sentences were asked for.
    const cloud = vi.spyOn(engine, "synthesizeGeminiWavBlob").mockResolvedValue(null);
    const local = vi.spyOn(engine, "synthesizeKokoroSentenceBlob").mockResolvedValue(null);
    const lookAhead = () => engine.triggerLookaheadPrefetch({ ...settings, ttsEngine: "gemini" }, engine.speechAbortId);
    const rendered = () => [...cloud.mock.calls.map(([sentence]) => `cloud: ${sentence}`), ...local.mock.calls.map(([sentence]) => sentence)];

    engine.streamingSentenceQueue = ["One.", "Two.", "Three."];
    lookAhead();
    // The second look finds "One." already asked for and doesn't ask again.
    lookAhead();
    expect(rendered()).toEqual(["cloud: One."]);
    engine.streamingSentenceQueue.shift();
    // After two calls in this turn, the local model renders what waits as well: both sentences,
    // while the cloud gets only the next one.
    engine.uncachedCloudCallsInCurrentTurn = 2;
    lookAhead();
    expect(rendered()).toEqual(["cloud: One.", "cloud: Two.", "Two.", "Three."]);

    // What stood by and wasn't needed makes room.
    const many = Array.from({ length: 12 }, (_, index) => `Sentence ${index}.`);
    for (engine.streamingSentenceQueue = many; engine.streamingSentenceQueue.length > 0; engine.streamingSentenceQueue = engine.streamingSentenceQueue.slice(1)) lookAhead();
    // Each of the twelve is asked for once: renderings that were never played don't use up the
    // room for later ones.
    expect(cloud.mock.calls.map(([sentence]) => sentence)).toEqual(["One.", "Two.", ...many]);
  });
});
