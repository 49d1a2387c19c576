// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, it, vi } from "vitest";
import { sayWhatWaits } from "#bots/voices/say-what-waits.ts";
import { sendBroadcast } from "#platform/windows/broadcast.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { useWaitingSpeech } from "./use-waiting-speech.ts";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
// Whether the bot speaks is read from calls to this mock; nothing is really said.
vi.mock("#bots/voices/say-what-waits.ts", () => ({ sayWhatWaits: vi.fn() }));

function BotWindow() {
  useWaitingSpeech("leo");
  return null;
}

it("speaks after a window that ended without a word, but not after one that the owner has silenced", async () => {
  vi.useFakeTimers();
  // Without the focus the hook would stay silent whatever the voice does.
  vi.spyOn(document, "hasFocus").mockReturnValue(true);
  const isAnotherSpeaking = vi.spyOn(botVoiceEngine, "isAnotherBotSpeaking").mockReturnValue(true);
  const root = createRoot(document.createElement("div"));
  await act(async () => root.render(<BotWindow />));
  // Four seconds cover two rounds of the two-second watch, enough for it to notice the other
  // speaker.
  await vi.advanceTimersByTimeAsync(4_000);
  isAnotherSpeaking.mockReturnValue(false);
  // The signal resets what the watch remembers, so its next round sees no end of speech and the
  // bot stays quiet.
  sendBroadcast("vyra_swarm_bus", { type: "swarm:voice-speaking-end", botId: "main", windowId: "other", timestamp: 0, isStopped: true });
  await vi.advanceTimersByTimeAsync(4_000);
  expect(sayWhatWaits).not.toHaveBeenCalled();

  // This time no signal comes, and the watch alone finds that the speaker is gone.
  isAnotherSpeaking.mockReturnValue(true);
  await vi.advanceTimersByTimeAsync(4_000);
  isAnotherSpeaking.mockReturnValue(false);
  await vi.advanceTimersByTimeAsync(4_000);
  expect(sayWhatWaits).toHaveBeenCalledExactlyOnceWith("leo");
  await act(async () => root.unmount());
});
