// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { completeBotVoiceEngine } from "#voice/voice-parts.ts";
import { changeMicrophone, recordUndisturbed, toggleLiveVoice } from "./live-voice.ts";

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

it("takes nothing for a message that the owner reads aloud to teach his voice", async () => {
  toggleLiveVoice(() => {});
  const heard = await recordUndisturbed(async () => botVoiceEngine.isLiveSession);
  expect([heard, botVoiceEngine.isLiveSession]).toEqual([false, true]);
  toggleLiveVoice(() => {});
  await recordUndisturbed(async () => {});
  expect(botVoiceEngine.isLiveSession).toBe(false);
});
