// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { loadSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { hearReplies, silenceReplies } from "./speech-switch.ts";

/**
 * Both settings are read afresh on each call, in the order voiceEnabled, autoSpeak.
 */
const heard = () => [loadSettings().voiceEnabled, loadSettings().autoSpeak];

it("silences a talk by microphone, too, and brings back only what was silenced", () => {
  silenceReplies();
  expect(heard()).toEqual([true, false]);
  botVoiceEngine.emitStatus({ isLiveSession: true });
  // During a live session only voiceEnabled is cleared, and hearReplies then leaves autoSpeak at
  // false. Outside a session, hearReplies turns both on.
  silenceReplies();
  expect(heard()).toEqual([false, false]);
  hearReplies();
  expect(heard()).toEqual([true, false]);
  botVoiceEngine.emitStatus({ isLiveSession: false });
  hearReplies();
  expect(heard()).toEqual([true, true]);
});
