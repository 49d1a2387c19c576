import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { SiteWorkers } from "../../browser/site-workers.ts";
import { Press } from "./press.ts";
import { SendingHold } from "./sending-hold.ts";

const letter = { method: "POST", url: "http://mail.test/send", body: "", cause: "script", page: "http://mail.test/", wasRefused: false, isByItself: false } as const;
const beat = { ...letter, url: "http://mail.test/alive", isByItself: true };

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("a letter that leaves long after its press is still judged", async () => {
  const sending = new SendingHold({ addressOf: () => "http://mail.test/", hasLink: async () => false }, undefined);
  await sending.begin();
  sending.release(true);
  const letter = sending.next();
  await vi.advanceTimersByTimeAsync(60 * 60_000);
  expect(await Promise.race([letter, "still waits"])).toBe("still waits");
  sending.close();
});

test("what pages of a site share is held as long as its press is remembered: a timer may tell it what to send", async () => {
  const workers = { keep: vi.fn(), release: vi.fn(), forget: vi.fn() };
  const sending = new SendingHold({ addressOf: () => "http://mail.test/", hasLink: async () => false }, workers as Partial<SiteWorkers> as SiteWorkers);
  await sending.begin();
  sending.release(true);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(workers.release).not.toHaveBeenCalled();
  sending.end();
  expect(workers.release).toHaveBeenCalled();
});

test.each([
  ["nobody goes on to judge a page", false],
  ["whoever judged it is gone", true],
])("where %s, only what comes of the press stays back", async (_, isWatched) => {
  const press = new Press();
  const [sendLetter, sendBeat] = [vi.fn(), vi.fn()];
  press.begin();
  press.release(isWatched);
  press.hold(letter, sendLetter);
  press.hold(beat, sendBeat);
  await vi.advanceTimersByTimeAsync(90_000);
  if (isWatched) expect(sendLetter.mock.calls).toEqual([[false]]);
  expect(sendBeat.mock.calls).toEqual([[true]]);
  expect([press.verdictFor(press.number), press.verdictFor(press.number, true)]).toEqual([false, true]);
});
