// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { defaultSettings } from "#settings/default-settings.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { completeBotVoiceEngine } from "#voice/voice-parts.ts";
import { changeMicrophone, recordUndisturbed, toggleLiveVoice } from "./live-voice.ts";

// Changing the microphone ends the session and begins a new one, so the mute has to be carried
// over by hand.
it("stays muted when the owner takes another microphone", () => {
  completeBotVoiceEngine();
  vi.useFakeTimers();
  toggleLiveVoice(() => {});
  botVoiceEngine.setMicMuted(true);
  changeMicrophone();
  expect(botVoiceEngine.getStatus()).toMatchObject({ isLiveSession: true, isMicMuted: true });
  // A session runs, so this second toggle ends it and leaves the shared engine idle for the next
  // test.
  toggleLiveVoice(() => {});
  expect(botVoiceEngine.isLiveSession).toBe(false);
});

it("speaks no reply into a recording of the owner's voice", async () => {
  completeBotVoiceEngine();
  vi.useFakeTimers();
  // Stands in for real speech, so the test only counts whether a sentence was handed on.
  const speak = vi.spyOn(botVoiceEngine, "speakSingleSentence").mockResolvedValue();
  await recordUndisturbed(async () => {
    botVoiceEngine.enqueueLiveSentence("It is done.", defaultSettings);
    // Five seconds of fake time pass with the recording flag set; the sentence must still wait.
    await vi.advanceTimersByTimeAsync(5000);
    expect(speak).not.toHaveBeenCalled();
  });
  // The recording is over, and the sentence that waited is spoken once.
  await vi.advanceTimersByTimeAsync(500);
  expect(speak).toHaveBeenCalledOnce();
});

it("takes nothing for a message that the owner reads aloud to teach his voice", async () => {
  toggleLiveVoice(() => {});
  // Reads the flag inside the recording, where the session is interrupted, and again after it has
  // resumed.
  const heard = await recordUndisturbed(async () => botVoiceEngine.isLiveSession);
  expect([heard, botVoiceEngine.isLiveSession]).toEqual([false, true]);
  toggleLiveVoice(() => {});
  // With no session to interrupt, a recording must not start one afterwards.
  await recordUndisturbed(async () => {});
  expect(botVoiceEngine.isLiveSession).toBe(false);
});
