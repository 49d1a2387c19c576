/*
 * Checks that a recording with two channels reaches the recogniser as one, with neither side lost.
 * The recogniser and the decoder are replaced, so only the mixing is real.
 */
import { afterEach, expect, it, vi } from "vitest";
import { createVoiceEngine } from "../voice-parts.ts";

const { transcribeLocally } = vi.hoisted(() => ({ transcribeLocally: vi.fn(async (_samples: Float32Array) => "Please call me back.") }));
vi.mock("./local-recogniser.ts", async (load) => ({ ...(await load<object>()), hasLocalRecogniser: async () => true, transcribeLocally }));
afterEach(() => vi.unstubAllGlobals());

it("hears both sides of a recorded call", async () => {
  const sides = [Float32Array.of(0.5, 0, 0), Float32Array.of(0, 0, -0.5)];
  vi.stubGlobal("OfflineAudioContext", class {
    decodeAudioData = async () => ({ length: 3, numberOfChannels: 2, getChannelData: (side: number) => sides[side] });
  });
  expect(await createVoiceEngine().transcribeAudioFileOrBuffer(new Blob(["call"]))).toBe("Please call me back.");
  // Each sample is the mean of both sides: (0.5 + 0) / 2 = 0.25, and (0 - 0.5) / 2 = -0.25.
  expect([...(transcribeLocally.mock.calls[0]?.[0] ?? [])]).toEqual([0.25, 0, -0.25]);
});
