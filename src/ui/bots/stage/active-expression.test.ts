// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { onBroadcast, sendBroadcast, type BroadcastMessage } from "#platform/windows/broadcast.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { activeExpression } from "./active-expression.ts";
import { activeGaze } from "./face-voice.ts";

/**
 * An rms of 0.2 is over the 0.025 that counts as heard, and a mouth at 0.8 gives an open scale of
 * at least 1.29 at any moment of the idle breath and the shimmer. The limit for "talking" is 0.85,
 * so no tick can land on "talk_small".
 */
const loud = { active: true, rms: 0.2, mouthOpenY: 0.8, mouthFormX: 0.4, pitchAccent: 0 };
const features = vi.fn(() => loud);
// Its parts would load only with the first word.
botVoiceEngine.getBotOutputAudioFeatures = features;
/**
 * Emptied with splice wherever it is run, so that no subscription is ended twice. A second call
 * would count the same face down again.
 */
const ends: (() => void)[] = [];
const follow = () => {
  const seen: string[] = [];
  ends.push(activeExpression.subscribe((frame) => seen.push(frame)));
  return seen;
};

// The clock is faked along with the timers, because a mouth holds its picture for 70 ms by
// performance.now().
beforeEach(() => void vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "setInterval", "clearInterval", "performance"] }));
afterEach(() => {
  for (const end of ends.splice(0)) end();
  botVoiceEngine.emitStatus({ isSpeaking: false });
  features.mockReturnValue(loud);
  vi.useRealTimers();
  history.replaceState(null, "", "/");
});

it("speaks, laughs and blinks in all its places at once, and rests when nobody sees it", () => {
  const [rail, header] = [follow(), follow()];
  botVoiceEngine.emitStatus({ isSpeaking: true });
  vi.advanceTimersByTime(200);
  expect(activeExpression.getState()).toBe("talking");
  // The mouth stays at 0.8, but 0.01 is under the noise limit: the bot still counts as speaking
  // while its mouth closes.
  features.mockReturnValue({ ...loud, rms: 0.01 });
  vi.advanceTimersByTime(200);
  expect(activeExpression.getState()).toBe("neutral");
  sendWindowEvent("daravor-vocal-gesture", { gesture: "giggle", intensity: 1, durationMs: 500, timestamp: 0 });
  expect(activeExpression.getState()).toBe("happy");
  botVoiceEngine.emitStatus({ isSpeaking: false });
  // The giggle ends after 500 ms and the first blink comes at a fixed 2400 ms; only later blinks
  // are random. That makes the first five pictures certain.
  vi.advanceTimersByTime(10_000);
  expect(rail).toEqual(header);
  expect(rail.slice(0, 5)).toEqual(["talking", "neutral", "happy", "neutral", "blink"]);

  for (const end of ends.splice(0)) end();
  // The first end leaves one face. The second stops the blinks, the mood and the ticker.
  expect(vi.getTimerCount()).toBe(0);
});

it("keeps still for an owner who wants that, and still shows who speaks", () => {
  document.documentElement.dataset["motion"] = "none";
  const seen = follow();
  vi.advanceTimersByTime(20_000);
  botVoiceEngine.emitStatus({ isSpeaking: true });
  vi.advanceTimersByTime(1000);
  botVoiceEngine.emitStatus({ isSpeaking: false });
  // Removed before the check, so that a failure doesn't leave it to the next test.
  delete document.documentElement.dataset["motion"];
  expect(seen).toEqual(["talk_small", "neutral"]);
});

it.each([["?popoutCompanion=1", "main"], ["?popout=platform:cursor", "platform:cursor"]])("moves in the window %s as the studio's window tells it", async (address, botId) => {
  vi.useRealTimers();
  const sent: BroadcastMessage<"daravor_companion_sync">[] = [];
  ends.push(onBroadcast("daravor_companion_sync", (message) => sent.push(message)));
  activeGaze.update({ lookX: 0.5, lookY: 0, headRoll: 0.5 });
  follow();
  botVoiceEngine.emitStatus({ isSpeaking: true });
  await vi.waitFor(() => expect(sent[0]).toMatchObject({ type: "COMPANION_VOICE_SYNC", mouthOpenY: 0.8, lookX: 0.5 }));
  for (const end of ends.splice(0)) end();
  botVoiceEngine.emitStatus({ isSpeaking: false });

  // The address is read when the first face subscribes, so it has to change before that.
  history.replaceState(null, "", `/${address}`);
  follow();
  const [message] = sent;
  if (!message) throw new Error("Nothing was sent");
  // The gaze moves because -1 differs from the 0.5 known so far.
  sendBroadcast("daravor_companion_sync", { ...message, botId, lookX: -1 } as typeof message);
  await vi.waitFor(() => expect(activeExpression.getState()).toBe("talking"));
  expect(activeGaze.getState().lookX).toBe(-1);
});
