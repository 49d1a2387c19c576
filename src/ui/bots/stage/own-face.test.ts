// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { afterEach, expect, it, vi } from "vitest";
import { broadcastCustomFramesUpdate } from "#bots/faces/announce-face.ts";
import { builtInFace } from "#bots/faces/face-choice.ts";
import { saveFace } from "#bots/faces/saved-faces.ts";
import type { FaceBundle } from "#common/bots/face-bundle.ts";
import { moveLandmark, usualPoints } from "./face-points.ts";
import { followOwnFace } from "./own-face.ts";

let end = () => {};
afterEach(() => end());

function show(botId: string, portrait: string, customFrames?: FaceBundle): FaceBundle[] {
  const shown: FaceBundle[] = [];
  end = followOwnFace({ botId, portrait, customFrames, needsPoints: false }, (face) => shown.push(face));
  return shown;
}

it("keeps what the owner has shown of a portrait, whatever pictures come with it", async () => {
  const portrait = "data:image/png;base64,ann";
  const calibration = moveLandmark(usualPoints, "mouth", 0.3, 0.7);
  await saveFace("ann", portrait, { neutral: portrait, calibration });
  const whole = { ...builtInFace("anime_3d"), neutral: portrait };
  const shown = show("ann", portrait, whole);
  await vi.waitFor(() => expect(shown).toEqual([{ ...whole, calibration }]));
});

it("takes new pictures of its bot or portrait, and nobody else's, until it goes away", async () => {
  const shown = show("bob", "bob.png");
  await vi.waitFor(() => expect(shown).toEqual([{ neutral: "bob.png" }]));
  const speaking = { neutral: "bob.png", talking: "talk.png" };
  broadcastCustomFramesUpdate("ann", "ann.png", { neutral: "ann.png" });
  broadcastCustomFramesUpdate("twin", "bob.png", speaking);
  await vi.waitFor(() => expect(shown.at(-1)).toEqual(speaking));
  expect(shown.map(({ neutral }) => neutral)).not.toContain("ann.png");
  end();
  const { length } = shown;
  broadcastCustomFramesUpdate("bob", "bob.png");
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(shown).toHaveLength(length);
});
