/*
 * Checks the stages that decide whether a sound is meant for the studio: loud enough, real words
 * and not a recogniser's invention, a call by name, and the attention that stays open for a while
 * after one. The tables set near misses side by side, so a looser or stricter rule shows up at
 * once. Times are passed in as numbers, and no test has to wait.
 */
import { describe, expect, it } from "vitest";
import { evaluateNearFieldGate, ListeningAttentionGate, type UtteranceFacts } from "./attention-gate.ts";
import { callBotsByName } from "./bot-calls.ts";
import { botCalledIn, detectWhisperHallucination, isWakePhrase, withoutWakePhrase } from "./heard-words.ts";

it("hears who speaks near the microphone", () => {
  expect(evaluateNearFieldGate(new Float32Array())).toMatchObject({ passed: false, dbfs: -120, reason: "empty_audio_frame" });
  // For a constant signal, 20 · log10(0.05) is about -26 dBFS, well above the floor of -38.
  expect(evaluateNearFieldGate(new Float32Array(9).fill(0.05))).toMatchObject({ passed: true, dbfs: -26, peakAbs: 0.05, floorDbfs: -38 });
  expect(evaluateNearFieldGate(new Float32Array(9).fill(0.05), { customFloorDbfs: -20 })).toMatchObject({ passed: false, floorDbfs: -20 });
  // 0.011 is about -39.2 dBFS. That lies above the -45 asked for and still fails, so a low custom
  // floor alone doesn't let a faint sound in.
  expect(evaluateNearFieldGate(new Float32Array(9).fill(0.011), { customFloorDbfs: -45 })).toMatchObject({ passed: false, dbfs: -39.2 });
});

// Repetition alone is no proof: four times "you" is taken for silence, three times isn't, and four
// times "stop" stays a command. Likewise, "subtitles" or "subscribe" within a real request must
// get through.
it.each<[string, boolean]>([
  ["", true], [" ... ", true], ["[BLANK_AUDIO]", true], ["(wind blowing)", true], ["Thanks for watching!", true], ["Untertitel im Auftrag des ZDF, 2020", true],
  ["Thank you. Thank you. Bye.", true], ["Thank you. Go on.", false], ["you, you, you, you", true], ["you you you", false], ["Stop, stop, stop, stop!", false], ["Ja.", false], ["да", false], ["(Nur) diese Datei", false],
  ["Add subtitles to the film", false], ["Write Maria: thank you for watching the dog.", false], ["Have it transcribed by Friday.", false],
  ["Add subtitles by tomorrow", false], ["Subtitles by the Amara.org community", true], ["Don't forget to like and subscribe!", true], ["停", false], ["Subscribe me to the mailing list of the shop", false],
])("takes %j for silence: %s", (transcript, isHallucination) => {
  expect(detectWhisperHallucination(transcript).isHallucination).toBe(isHallucination);
});

// The name has to be addressed, not just mentioned, and a greeting without a known name isn't
// enough.
it.each([["Hey Vera, open the shop", true], ["Vyra, weiter", true], ["Vera has written", false], ["Hi Mark", false], ["Hey Orwin, next", true]])("is called by %j: %s", (text, isCalled) => {
  expect(isWakePhrase(text)).toBe(isCalled);
});

// "Hey, Will, run" is a call and "Hey, will you come" is a question. Where nobody is called, the
// text has to come back whole.
it.each([
  ["Hey Max, open the shop", "max", "open the shop"],
  ["Open the shop, hey Max.", "max", "Open the shop"],
  ["Hey Max Power, open the shop", "power", "open the shop"],
  ["Hallo Orsela, weiter", "vyra", "weiter"],
  ["Hey, Will, run the checks", "will", "run the checks"],
  ["Hey, will you come to dinner?", undefined, "Hey, will you come to dinner?"],
  ["Hey Zoe Marie, open the shop", "zoe", "open the shop"],
  ["Max has written", undefined, "Max has written"],
  ["Hey Maxine, open the shop", undefined, "Hey Maxine, open the shop"],
  // That is the studio, whichever bot speaks for it.
  ["Hey Vyra, go on", undefined, "go on"],
  ["Hey Vyra Bot, approve", undefined, "approve"],
])("%j calls the bot %s", (text, botId, rest) => {
  // The names are kept outside the functions under test, which get only the text. "Max" stands
  // before "Max Power" here, yet the longer name has to win, whatever the order.
  callBotsByName([{ id: "vyra", name: "Vyra Bot (Orsela)" }, { id: "max", name: "Max" }, { id: "will", name: "Will" }, { id: "power", name: "Max Power" }, { id: "zoe", name: "Zoë-Marie" }]);
  expect([botCalledIn(text), withoutWakePhrase(text)]).toEqual([botId, rest]);
  // A call to the studio wakes it although no bot is named, so the two results differ in the last
  // two rows.
  expect(isWakePhrase(text)).toBe(botId !== undefined || text.includes("Vyra"));
});

describe("attention", () => {
  // Each row names only what differs from a near sound at 30,000 ms. A voice known not to be the
  // owner's is blocked even while the window is open.
  it.each<[string, Partial<UtteranceFacts>, string]>([
    ["push_to_talk", { pushToTalkHeld: true, nearFieldPassed: false }, "push_to_talk_active"],
    ["push_to_talk", {}, "push_to_talk_not_held"],
    ["always_listening", { nearFieldPassed: false }, "blocked_far_field_dbfs_gate"],
    ["always_listening", {}, "always_listening_near_field_ok"],
    ["smart_attention", { nowMs: 500, ownerVoiceprintMatched: false }, "blocked_non_owner_voiceprint"],
    ["smart_attention", { nowMs: 500 }, "smart_attention_window_open"],
    ["smart_attention", { wakeWordTriggered: true }, "wake_phrase_opened_window"],
    ["smart_attention", { ownerVoiceprintMatched: true }, "standby_owner_voiceprint_wake_check"],
    ["smart_attention", {}, "zero_whisper_idle_standby"],
  ])("in %s with %j: %s", (mode, facts, reason) => {
    const gate = new ListeningAttentionGate({ mode: mode as "smart_attention", windowMs: 500 });
    // Opened at 0, the window is long over at 30,000 ms; only the rows with 500 fall within it.
    gate.openAttentionWindow(0);
    expect(gate.shouldInvokeWhisperForUtterance({ nowMs: 30_000, nearFieldPassed: true, ...facts }).reason).toBe(reason);
  });

  it("goes on while the studio answers, and then wants to be called", () => {
    const gate = new ListeningAttentionGate();
    gate.setWindowMs(500);
    const heard = (transcript: string, nowMs: number, ownerVoiceprintMatched?: boolean) => gate.evaluateTranscriptTurn(transcript, { nowMs, ownerVoiceprintMatched });
    expect(heard("Open the shop", 0)).toEqual({ accepted: false, reason: "standby_no_wake_phrase", cleanedTranscript: "" });
    // The transcript is trimmed, but the wake phrase stays in it.
    expect(heard(" Hey Vyra, open the shop ", 0)).toEqual({ accepted: true, reason: "wake_phrase_matched", cleanedTranscript: "Hey Vyra, open the shop" });
    // The 500 ms set above aren't taken as they are: a turn at 2,999 ms still counts. It doesn't
    // prolong the window either, or the one at 3,000 would pass.
    expect([heard("And the mail", 2_999).accepted, heard("And the news", 3_000).accepted]).toEqual([true, false]);

    // Plays a conversation: the window opens every ten seconds, as after an answer, and somebody
    // speaks two seconds later without a call.
    const answered = (count: number, isKnown?: boolean) => Array.from({ length: count }, (_, index) => {
      gate.openAttentionWindow(index * 10_000);
      return heard("And then?", index * 10_000 + 2_000, isKnown).accepted;
    });
    // A voice known to be the owner's can go on through all nine rounds. Without that knowledge,
    // the last four of nine are refused, although the window was opened anew for each.
    expect(answered(9, true)).not.toContain(false);
    // A film never calls it.
    expect(answered(9).slice(-4)).toEqual([false, false, false, false]);
    // A call by name makes it listen again after those refusals. If the call weren't accepted,
    // `false` would stand here in place of the list.
    expect(heard("Vyra, go on", 0).accepted && answered(1)).toEqual([true]);
  });
});
