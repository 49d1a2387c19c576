// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { afterEach, expect, it, vi } from "vitest";
import { broadcastCustomFramesUpdate } from "#bots/faces/announce-face.ts";
import type { FaceBundle } from "#common/bots/face-bundle.ts";
import { followOwnFace } from "./own-face.ts";

/**
 * Does nothing until `show` replaces it, so `afterEach` can call it in any case, even after a test
 * has ended the following itself.
 */
let end = () => {};
afterEach(() => end());

function show(botId: string, portrait: string): FaceBundle[] {
  const shown: FaceBundle[] = [];
  end = followOwnFace({ botId, portrait, customFrames: undefined, needsPoints: false }, (face) => shown.push(face));
  return shown;
}

it("takes new pictures of its bot or portrait, and nobody else's, until it goes away", async () => {
  const shown = show("bob", "bob.png");
  // The first face comes only after the search for a saved one. A matching broadcast before that
  // would make the earlier answer void, and this picture would never be shown.
  await vi.waitFor(() => expect(shown).toEqual([{ neutral: "bob.png" }]));
  const speaking = { neutral: "bob.png", talking: "talk.png" };
  broadcastCustomFramesUpdate("ann", "ann.png", { neutral: "ann.png" });
  // Another bot, but the same portrait, which is enough to match.
  broadcastCustomFramesUpdate("twin", "bob.png", speaking);
  await vi.waitFor(() => expect(shown.at(-1)).toEqual(speaking));
  expect(shown.map(({ neutral }) => neutral)).not.toContain("ann.png");
  end();
  const { length } = shown;
  broadcastCustomFramesUpdate("bob", "bob.png");
  // Leaves time for a late message to arrive.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(shown).toHaveLength(length);
});
