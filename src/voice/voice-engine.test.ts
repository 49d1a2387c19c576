// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from "vitest";
import { defaultSettings } from "#settings/default-settings.ts";
import { botVoiceEngine } from "./voice-engine.ts";

afterEach(() => botVoiceEngine.stopSpeaking());

it("speaks what was asked for before it could, unless that has been stopped", async () => {
  const started = vi.fn();
  const first = botVoiceEngine.speak("One.", defaultSettings, { onStart: () => started("One.") });
  botVoiceEngine.feedStreamingText("A reply.", defaultSettings, true);
  // Both calls above noted `silenceCount` before they began to wait for the parts. The stop raises
  // it, so they find another number and speak nothing, while "Two." notes the new one.
  botVoiceEngine.stopSpeaking();
  void botVoiceEngine.speak("Two.", defaultSettings, { onStart: () => started("Two.") });
  // Resolves even though "One." was dropped.
  await first;
  await vi.waitFor(() => expect(started).toHaveBeenCalled());
  expect(started.mock.calls).toEqual([["Two."]]);
  expect(botVoiceEngine.isProcessingSentenceQueue).toBe(false);
});
