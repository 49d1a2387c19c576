// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { performStreamCue } from "./obs-connection.ts";
import { evaluateStreamVoiceOrGestureTrigger } from "./stream-cues.ts";

/**
 * Vitest lifts vi.mock above the imports, so the state its factory uses must be hoisted as well.
 */
const obs = vi.hoisted(() => ({ scene: "" }));
vi.mock("obs-websocket-js/json", () => ({
  default: class {
    identified = true;
    async connect() {}
    async disconnect() {}
    async call(request: string, { sceneName }: { sceneName?: string } = {}) {
      if (request === "SetCurrentProgramScene") obs.scene = sceneName ?? "";
      return { currentProgramSceneName: obs.scene };
    }
  },
}));

it("shows the second of two replays to its end", async () => {
  vi.useFakeTimers();
  const replay = evaluateStreamVoiceOrGestureTrigger({ voiceTranscript: "instant replay" });
  await performStreamCue(replay);
  await vi.advanceTimersByTimeAsync(50_000);
  await performStreamCue(replay);
  // The first replay would end at 60 s, the second at 110 s. It is now 105 s: had the first timer
  // not been cleared, the scene would already have changed. Ten seconds later, the second has run
  // out.
  await vi.advanceTimersByTimeAsync(55_000);
  expect(obs.scene).toBe(replay.obsScene);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(obs.scene).toBe(replay.sceneAfterReplay);
  vi.useRealTimers();
});
