// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { extractVideoKeyframes } from "./video-keyframes.ts";

it.each([["a file", 90], ["what a browser has recorded, whose length nobody knows before its end", Infinity]])("tells how long a sound is: %s", async (_, told) => {
  // Has just what extractVideoKeyframes touches when it draws no frames.
  const player = Object.assign(new EventTarget(), { duration: told, removeAttribute() {}, load() {} });
  Object.defineProperties(player, {
    src: {
      set() {
        setTimeout(() => player.dispatchEvent(new Event("loadedmetadata")));
      },
    },
    currentTime: {
      set(time: number) {
        // Only a seek past the end reveals the length, so the recorded case passes only if
        // durationOf makes one.
        if (time > 90) player.duration = 90;
        setTimeout(() => player.dispatchEvent(new Event("seeked")));
      },
    },
  });
  // Holds for one call: the canvas that drawFrames makes next is happy-dom's own.
  vi.spyOn(document, "createElement").mockReturnValueOnce(player as never);
  expect(await extractVideoKeyframes(new Blob(), 0)).toEqual({ keyframes: [], durationSec: 90 });
});
