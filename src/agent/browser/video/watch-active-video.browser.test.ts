import { expect, it } from "vitest";
import { page, preparePage } from "../../../../tests/world/plain-browser.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { watchActiveVideoInFull } from "./watch-active-video.ts";

preparePage();

const agent = {
  lastReadFrames: [[]], currentUrl: "http://lessons.test/1",
  execScriptInPage: (script: string) => page.evaluate(script),
  refreshPageFacts: async () => "", waitIfUserInControl: async () => {}, showWork: () => {},
} as unknown as DockedBrowserAgent;

it("stops the video as soon as the owner has said no", async () => {
  await page.setContent("<canvas></canvas><video muted width=300 height=150></video>");
  await page.evaluate("document.querySelector('canvas').getContext('2d'); document.querySelector('video').srcObject = document.querySelector('canvas').captureStream(9)");
  const isPaused = () => page.evaluate("document.querySelector('video').paused");
  let hasSaidNo = false;
  const watched = watchActiveVideoInFull(agent, { longestMs: 60_000, signal: new AbortController().signal, isDenied: () => hasSaidNo });
  await expect.poll(isPaused).toBe(false);
  hasSaidNo = true;
  expect(await watched).toEqual({ problem: "The owner has said no to it." });
  expect(await isPaused()).toBe(true);
});
