// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { completeBotVoiceEngine } from "#voice/voice-parts.ts";
import { playAlone } from "./play-alone.ts";

/**
 * Stands in for a real player: pausing only flips a flag, and play calls playAlone as the onPlay
 * handler of a player would. It is put on the page because makeRoom resumes only what is still
 * connected.
 */
function player(): HTMLMediaElement {
  let paused = true;
  const video = document.createElement("video");
  document.body.append(video);
  return Object.defineProperties(video, {
    paused: { get: () => paused },
    pause: { value: () => (paused = true) },
    play: {
      // Async, since makeRoom calls catch on the result; the body still runs at once, so paused is
      // false right after the call.
      value: async () => {
        paused = false;
        playAlone(video);
      },
    },
  });
}

it("lets one thing be heard at a time: a player or the bot", async () => {
  completeBotVoiceEngine();
  const [first, second] = [player(), player()];
  await first.play();
  await second.play();
  expect([first.paused, second.paused]).toEqual([true, false]);

  botVoiceEngine.emitStatus({ isSpeaking: true });
  expect(second.paused).toBe(true);
  botVoiceEngine.emitStatus({ isSpeaking: false });
  expect(second.paused).toBe(false);

  botVoiceEngine.emitStatus({ isSpeaking: true });
  // Starting the first player also drops the claim of the second, held back by the voice, to go on
  // afterwards.
  await first.play();
  expect(botVoiceEngine.getStatus().isSpeaking).toBe(false);
  expect([first.paused, second.paused]).toEqual([false, true]);
});
