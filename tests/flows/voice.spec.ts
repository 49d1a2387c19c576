/*
 * Notes in the page when each audio buffer starts and ends, and judges the speech by these times.
 * The recorder is installed before the studio loads, the tests read its list through `soundsIn`,
 * and `expectNoOverlap` compares neighbours in it. The list belongs to one page load, so a reload
 * starts an empty one.
 */
import type { Page } from "@playwright/test";
import { callHost } from "./call-host.ts";
import { messages, send } from "./chat-screen.ts";
import { expect, test } from "./studio-with-model.ts";

interface Sound {
  /** Both in milliseconds of the day, so that windows can be compared. */
  begins: number;
  /**
   * Null as long as the sound is playing.
   */
  ends: number | null;
}

test.beforeEach(async ({ context, page, studio }) => {
  // An init script takes effect only on pages loaded after it, so this has to precede
  // `studio.open`.
  await context.addInitScript(recordSounds);
  await studio.open(page);
  await callHost(page, "speechModelDownload", "kokoro-q8");
});

test("a reply is heard while it is still being written, and Stop silences it for good", async ({ page, model }) => {
  const story = Array.from({ length: 60 }, (_, index) => `This is sentence number ${index} of the story that I tell you.`).join(" ");
  model.say(story, { pauseMs: 60 });
  await send(page, "Tell me a story");
  await expect.poll(async () => (await soundsIn(page)).length).toBeGreaterThan(1);
  // The sentences run from 0 to 59, so the last one still missing proves that speech began before
  // the reply was complete.
  await expect(messages(page).getByText("number 59")).toBeHidden();

  await page.getByRole("button", { name: "Stop" }).click();
  await expect.poll(async () => (await soundsIn(page)).at(-1)?.ends).not.toBeNull();
  const sounds = await soundsIn(page);
  await page.waitForTimeout(1500);
  expect(await soundsIn(page)).toEqual(sounds);
  expectNoOverlap(sounds);
});

test("windows speak one after the other, and one that was reloaded mutes nobody", async ({ context, page, model }) => {
  const reply = "This window is speaking now. It has two things to say.";
  model.say(reply).say(reply, { to: "first window" }).say(reply, { to: "second window" });
  await send(page, "Speak");
  await expect.poll(async () => (await soundsIn(page)).length).toBe(1);
  await page.reload();

  const other = await context.newPage();
  await other.goto(page.url());
  await send(page, "You are the first window");
  await expect.poll(async () => (await soundsIn(page)).length).toBe(1);
  await send(other, "You are the second window");
  // A second sound that doesn't exist yet gives undefined, which `not.toBeNull` would accept; `??
  // null` keeps the poll waiting until it exists and has ended.
  await expect.poll(async () => (await soundsIn(other)).at(1)?.ends ?? null).not.toBeNull();
  const sounds = [...(await soundsIn(page)), ...(await soundsIn(other))];
  // Two sentences in each of two windows. The sound from before the reload went away with its
  // list.
  expect(sounds).toHaveLength(4);
  expectNoOverlap(sounds);
});

/**
 * Playwright sends the source of this function to the page, so it can't use anything declared
 * outside it.
 */
function recordSounds(): void {
  const sounds: Sound[] = [];
  Object.assign(window, { sounds });
  const start = AudioBufferSourceNode.prototype.start;
  AudioBufferSourceNode.prototype.start = function (...given) {
    const sound: Sound = { begins: Date.now(), ends: null };
    sounds.push(sound);
    this.addEventListener("ended", () => (sound.ends = Date.now()));
    return start.apply(this, given);
  };
}

function soundsIn(page: Page): Promise<Sound[]> {
  return page.evaluate(() => (window as unknown as { sounds: Sound[] }).sounds);
}

function expectNoOverlap(sounds: Sound[]): void {
  // The first sound has no predecessor and is compared with 0. After a sound that ends at 1800, a
  // start at 1800 passes and one at 1799 fails.
  for (const [index, { begins }] of sounds.entries()) expect(begins).toBeGreaterThanOrEqual(sounds[index - 1]?.ends ?? 0);
}
