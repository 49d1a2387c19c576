// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { expect, it, vi } from "vitest";
import { loadSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { completeBotVoiceEngine } from "#voice/voice-parts.ts";
import { platformVoiceAnnouncer } from "./platform-voice-announcer.ts";

completeBotVoiceEngine();
/**
 * With either flag off and no live session, the announcer would only flash the window and speak
 * nothing.
 */
const settings = { ...loadSettings(), voiceEnabled: true, autoSpeak: true };

it.each<[string, () => unknown]>([
  ["question", () => botVoiceEngine.speak("May I push? It is ready.", settings)],
  ["call-out", () => botVoiceEngine.speakProjectDirectorCallout("May I push? It is ready.", settings)],
])("the studio's %s that breaks into what a program says sounds like the studio", async (_kind, speak) => {
  vi.useFakeTimers();
  const heard: string[] = [];
  vi.spyOn(botVoiceEngine, "speakSingleSentence").mockImplementation(async (sentence) => {
    // The profile is read as each sentence starts, so a voice handed back too late shows up as
    // "program" before the studio's words.
    heard.push(`${botVoiceEngine.activeBotVoiceProfile ? "program" : "studio"}: ${sentence}`);
    await botVoiceEngine.startSound({ longestMs: 1000, silence: () => {} }).ended;
  });
  // Awaiting this would hang, as the faked clock moves only in the steps below.
  void platformVoiceAnnouncer.speakPlatformReply({ platformId: "cursor", markdown: "The cart is done. It works.", settings, isAwaited: true });
  // Half of the 1000 ms given to the sound, so the first sentence is still being said.
  await vi.advanceTimersByTimeAsync(500);
  speak();
  await vi.advanceTimersByTimeAsync(9_000);
  vi.useRealTimers();
  // "It works." must stay unsaid: the interrupted reply doesn't resume.
  expect(heard).toEqual(["program: The cart is done.", "studio: May I push?", "studio: It is ready."]);
});
