// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { completeBotVoiceEngine } from "#voice/voice-parts.ts";
import { changeMicrophone, toggleLiveVoice } from "./live-voice.ts";

it("stays muted when the owner takes another microphone", () => {
  completeBotVoiceEngine();
  vi.useFakeTimers();
  toggleLiveVoice(() => {});
  botVoiceEngine.setMicMuted(true);
  changeMicrophone();
  expect(botVoiceEngine.getStatus()).toMatchObject({ isLiveSession: true, isMicMuted: true });
  toggleLiveVoice(() => {});
  expect(botVoiceEngine.isLiveSession).toBe(false);
});
