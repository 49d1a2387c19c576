// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from "vitest";
import { defaultSettings } from "#settings/default-settings.ts";
import { loadSettings, saveSettings } from "#settings/settings-store.ts";
import { createVoiceEngine } from "../voice-parts.ts";
import type { VoiceEngine } from "./engine-context.ts";

const settings = { ...defaultSettings, ttsEngine: "system" };

let engine: VoiceEngine;
let heard: string[];
/**
 * While this is set, a sentence sounds until it is called; null lets each end at once.
 */
let endSentence: (() => void) | null;

beforeEach(() => {
  vi.useFakeTimers();
  // Some of the methods tested take no settings and go by the saved ones, so those of the test
  // before must not remain.
  void saveSettings(settings);
  heard = [];
  endSentence = null;
  engine = createVoiceEngine();
  // Commits the start as a voice does, then notes the words, so a held sentence is noted as well.
  engine.speakSentenceWithSystemPromise = async (text) => {
    engine.commitPendingPlaybackStart();
    heard.push(text);
    if (endSentence) await new Promise<void>((resolve) => (endSentence = resolve));
  };
});

/**
 * Runs `act` without awaiting it, since its promise may depend on timers that only the next line
 * moves. What was heard before is forgotten, so the result holds just the words that `act` brought
 * about.
 */
async function heardAfter(act: () => unknown): Promise<string> {
  heard = [];
  act();
  await vi.runAllTimersAsync();
  return heard.join(" ");
}

/**
 * Reads both anew at each call; the second is true for a mode that lasts only for the turn.
 */
const modeNow = () => [engine.activeVoiceMode, engine.isVoiceModeEphemeral];

describe("the way of speaking", () => {
  it("follows the owner's words for a turn", async () => {
    const told = (words: string) => engine.getDynamicVoiceModePromptInjection(words);
    expect(told("How is the build?")).toBe("");
    expect(told("Tell me a story")).toContain('mode="storyteller"');
    // Empty words are no new question and leave the mode alone.
    told("");
    expect(modeNow()).toEqual(["storyteller", true]);
    await heardAfter(() => engine.feedStreamingText('<vyra_speak mode="concise">It rained. The end.</vyra_speak>', settings, true));
    expect(modeNow()).toEqual(["concise", false]);

    // All of it was heard before the model had ended it.
    told("Tell me a story");
    // Everything is spoken, but the reply isn't final: the mode must hold, since more may come.
    // The final call adds no words and still has to end it.
    await heardAfter(() => engine.feedStreamingText("It rained. The end.\n", settings, false));
    expect(modeNow()).toEqual(["storyteller", true]);
    await heardAfter(() => engine.feedStreamingText("It rained. The end.\n", settings, true));
    expect(modeNow()).toEqual(["concise", false]);

    told("Tell me a story");
    engine.stopSpeaking();
    // A stop ends the mode only after a while. The new request comes before that and must call the
    // ending off, which is why the mode still stands a minute later.
    vi.advanceTimersByTime(4_000);
    told("Tell me another story");
    vi.advanceTimersByTime(60_000);
    expect(modeNow()).toEqual(["storyteller", true]);
    engine.stopSpeaking();
    // Without a new request, the mode is gone by now.
    vi.advanceTimersByTime(4_500);
    expect(modeNow()).toEqual(["concise", false]);

    // When replies aren't spoken, there is no way of speaking to tell the model about.
    void saveSettings({ ...settings, autoSpeak: false });
    expect(told("Tell me a story")).toBe("");
  });

  it("ends with the reply when he hasn't asked for a lasting one, even if that was stopped", () => {
    const modeAfter = (words: string) => {
      engine.getDynamicVoiceModePromptInjection(words);
      return engine.activeVoiceMode;
    };
    expect(modeAfter("Tell me a story")).toBe("storyteller");
    engine.stopSpeaking();
    // No time has passed since the stop: the next question ends the mode by itself, without
    // waiting for the timer.
    expect(modeAfter("How is the build?")).toBe("concise");
    // A mode the model chose lasts for its reply only. One the owner asked for in the same matter,
    // as in the line after, outlasts his next question.
    engine.triggerEmotionAndTextGesture('<vyra_speak mode="brainstorm">Or that?');
    expect([engine.activeVoiceMode, modeAfter("How is the build?")]).toEqual(["brainstorm", "concise"]);
    expect([modeAfter("Let's brainstorm"), modeAfter("And a shop?")]).toEqual(["brainstorm", "brainstorm"]);
  });

  it("stays as the owner chose it until he chooses another", () => {
    // False makes it lasting, and it is saved. The tag of the reply below may then set emotion and
    // gesture, but not the mode.
    engine.setVoiceDeliveryMode("podcast_host", false);
    engine.triggerEmotionAndTextGesture('<vyra_speak emotion="calm" mode="concise">Yes, done.');
    expect([...modeNow(), engine.activeSpokenEmotion, engine.activeGesture]).toEqual(["podcast_host", false, "calm", "nod_yes"]);
    expect(loadSettings().voiceDeliveryMode).toBe("podcast_host");
    // Long enough for the nod to have ended.
    vi.advanceTimersByTime(2_400);
    expect(engine.activeGesture).toBe("none");
    // The owner's own words do change a lasting mode, and the saved setting with it.
    engine.getDynamicVoiceModePromptInjection("Back to normal");
    expect([...modeNow(), loadSettings().voiceDeliveryMode]).toEqual(["concise", false, "concise"]);
  });

  // The first words alone don't decide: "No problem" is no refusal, "Absolutely not" is one, and
  // the German "Nah" means near. Marks around a word, as in "**Nope.**", don't hide it.
  it.each([
    ["No problem, done.", "none"], ["**Nope.**", "shake_no"], ["Absolutely not.", "shake_no"], ["Absolutely!", "nod_yes"], ["It depends.", "shrug"],
    ["<sigh> Ugh.", "sigh"], ["Nah am Ziel und fertig.", "none"],
  ])("makes the head go with %j: %s", (text, gesture) => {
    expect(engine.detectGestureFromText(text, "calm")).toBe(gesture);
    // The same text moves nothing while a story is told.
    engine.activeVoiceMode = "storyteller";
    expect(engine.detectGestureFromText(text, "calm")).toBe("none");
  });
});

describe("a walkthrough", () => {
  // One sentence before three numbered steps: it is spoken together with the first step and not
  // counted as one.
  const reply = "It is easy.\n1. Open the lid.\n2. Remove the filter.\n3. Close it.";

  it("is heard step by step", async () => {
    engine.getDynamicVoiceModePromptInjection("Walk me through it");
    // The whole reply is final, yet only its first step is heard. The others wait for the owner.
    expect(await heardAfter(() => engine.feedStreamingText(reply, settings, true))).toBe(
      "It is easy. Step 1, Open the lid. Ready for Step 2, or want me to repeat that?",
    );
    expect(await heardAfter(() => engine.advanceInstructionalStep())).toBe("Step 2, Remove the filter. Ready for Step 3, or want me to repeat that?");
    // Repeating doesn't move on: the advance after it gives step 3, not step 4.
    expect(await heardAfter(() => engine.repeatInstructionalStep())).toContain("Repeating Step 2. Step 2, Remove the filter.");
    let outcome;
    // The result is caught inside, because `heardAfter` gives back only the words.
    expect(await heardAfter(() => (outcome = engine.advanceInstructionalStep()))).toContain("That completes the final step!");
    expect(outcome).toEqual({ ok: true, stepNumber: 3, totalSteps: 3, spokenText: "Step 3: Close it.", completedAll: true });
    // After the last step the mode is over, and a further advance is refused.
    expect([...modeNow(), engine.advanceInstructionalStep().ok]).toEqual(["concise", false, false]);
  });

  it("waits while the owner asks something else", async () => {
    engine.getDynamicVoiceModePromptInjection("Walk me through it");
    await heardAfter(() => engine.feedStreamingText(reply, settings, true));
    // An ordinary question ends the mode but not the walkthrough, which keeps its place: step 2
    // comes next, with no need to ask for it all again.
    engine.getDynamicVoiceModePromptInjection("What is a filter?");
    expect(modeNow()).toEqual(["concise", false]);
    expect(await heardAfter(() => engine.advanceInstructionalStep())).toContain("Remove the filter.");
  });

  it("goes on with what is typed below it, and not below another reply", async () => {
    engine.getDynamicVoiceModePromptInjection("Walk me through it");
    await heardAfter(() => engine.feedStreamingText(reply, settings, true));
    // "Yes" counts only right below the reply with the steps. Below another text, or with a
    // further question at its end, it may answer that instead and is not taken as a command.
    expect(["Shall I send the offer?", `${reply}\nOr shall I do it for you?`].map((last) => engine.obeyTypedCommand("Yes", last))).toEqual([false, false]);
    expect(await heardAfter(() => engine.obeyTypedCommand("Yes", reply))).toContain("Remove the filter.");
  });
});

it("goes on where it was put aside", async () => {
  expect(engine.resumeBookmarkedSpeech()).toBe(false);
  endSentence = () => {};
  const read = (reply: string, isFinal: boolean) => engine.feedStreamingText(reply, { ...settings, speechVerbosity: 5 }, isFinal);
  // "F" is not a sentence yet. "One." sounds while two more wait, which makes the 3 that are put
  // aside.
  read("One. Two. Three. F", false);
  await vi.advanceTimersByTimeAsync(0);
  expect(engine.bookmarkCurrentSpeechQueue()).toBe(true);
  expect(engine.getStatus()).toMatchObject({ isSpeaking: false, hasBookmarkedSpeech: true, bookmarkedMode: "verbatim_reader", bookmarkedRemainingCount: 3 });
  // The reply goes on being written while it is put aside: "Four." and "Five." join the rest and
  // are not spoken now.
  read("One. Two. Three. Four. ", false);
  read("One. Two. Three. Four. Five.", true);
  endSentence();
  endSentence = null;
  // "One." was cut off while it sounded, so it is heard again from its beginning.
  expect(await heardAfter(() => engine.resumeBookmarkedSpeech())).toBe("One. Two. Three. Four. Five.");
  expect([engine.bookmarkCurrentSpeechQueue(), engine.resumeBookmarkedSpeech()]).toEqual([false, false]);

  endSentence = () => {};
  // A whole text keeps its remaining sentences elsewhere than a streamed one, and has to be put
  // aside just as well.
  void engine.speak("Six. Seven.", settings);
  await vi.advanceTimersByTimeAsync(0);
  expect(engine.bookmarkCurrentSpeechQueue()).toBe(true);
  endSentence = null;
  expect(await heardAfter(() => engine.resumeBookmarkedSpeech())).toBe("Six. Seven.");
});

describe("the director", () => {
  // Runs at a middle verbosity unless told otherwise; each call waits until the call-out has been
  // heard to its end.
  const say = (text: string, speechVerbosity = 3, isBlockerOrFinalVerdict = false) =>
    heardAfter(() => engine.speakProjectDirectorCallout(text, { ...settings, speechVerbosity }, { isBlockerOrFinalVerdict }));

  it("says as much as the owner wants to hear", async () => {
    // At the lowest verbosity a mere beginning is not worth a word, while the failure below is.
    // Addresses are turned into words that can be listened to, without their query.
    expect(await say("Starting on `http://localhost:5173/`", 1)).toBe("");
    expect(await say("A test failed on http://localhost:5173/admin/users and https://shop.test/a?b=c", 1)).toBe(
      "A test failed on local test server admin users and shop.test",
    );
    expect(await say("[🔒 HUMAN-APPROVAL-LOCK] Pay the hoster?", 1)).toBe("human approval lock Pay the hoster?");
    expect(await say("Three errors are left.", 1)).toBe("Three errors are left.");
    // The slash in "3/5" is no path and stays as it is.
    expect(await say("3/5 routes on http://localhost:5173/")).toBe("3/5 routes on local test server port 5173");
    // 990 characters go in, and at most 320 may be spoken.
    expect((await say("many words ".repeat(90), 2)).length).toBeLessThanOrEqual(320);
    expect(engine.activeVoiceMode).toBe("project_director");
  });

  it("breaks the silence only for what can't wait", async () => {
    engine.setVoiceDeliveryMode("copilot_silent", false);
    // Failures that are heard at the lowest verbosity otherwise are kept back in the silent mode.
    expect(await say("A test failed.")).toBe("");
    // The flag decides, not the words or the verbosity. The mode is silent again afterwards, so
    // the exception holds for this one call-out.
    expect(await say("The login is in the way.", 1, true)).toBe("The login is in the way.");
    expect(modeNow()).toEqual(["copilot_silent", false]);
  });
});
