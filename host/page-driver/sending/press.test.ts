/*
 * Checks how long requests that come of an agent's press stay held, when they are let go or
 * refused, and what is remembered afterwards. The tests drive SendingHold, Press and DeniedHere
 * directly, with stubs for pages, cookies and workers, and move a fake clock past the limits that
 * press.ts sets. A press is begun before it is released, because late requests are judged by the
 * state that release leaves. The cookie test also reads setAside, which outlives a single
 * SendingHold, so it empties that between its two rounds.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { PageDriverOperations } from "#common/operations/page-driver-operations.ts";
import type { DevToolsSession } from "../../browser/page-session.ts";
import type { SiteWorkers } from "../../browser/site-workers.ts";
import { pageDriverFamily, type PageDriverViews } from "../page-driver-family.ts";
import type { PageHands } from "../page-hands.ts";
import { DeniedHere } from "./denied-here.ts";
import { Press } from "./press.ts";
import { SendingHold } from "./sending-hold.ts";
import { setAside } from "./set-aside.ts";

const letter = { method: "POST", url: "http://mail.test/send", body: "", cause: "script", page: "http://mail.test/", wasRefused: false, isByItself: false } as const;
/**
 * With isByItself set, a request doesn't come of the press, so Press settles it the other way once
 * nobody judges any more.
 */
const beat = { ...letter, url: "http://mail.test/alive", isByItself: true };

// Press waits 30 and 60 seconds on setTimeout, which a test can only pass at once on a fake clock.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("a letter that leaves long after its press is still judged", async () => {
  const sending = new SendingHold({ addressOf: () => "http://mail.test/", hasLink: async () => false, hasPicture: async () => false }, undefined);
  await sending.begin();
  sending.release(true);
  const letter = sending.next();
  await vi.advanceTimersByTimeAsync(60 * 60_000);
  // The letter stands first in the race, so if it had settled at all, even with null, it would win
  // over the plain text.
  expect(await Promise.race([letter, "still waits"])).toBe("still waits");
  sending.close();
});

test("what pages of a site share is held as long as its press is remembered: a timer may tell it what to send", async () => {
  const workers = { keep: vi.fn(), release: vi.fn(), forget: vi.fn() };
  const sending = new SendingHold({ addressOf: () => "http://mail.test/", hasLink: async () => false, hasPicture: async () => false }, workers as Partial<SiteWorkers> as SiteWorkers);
  await sending.begin();
  sending.release(true);
  // A minute is well past the 30 seconds after which Press counts as late, so lateness alone must
  // not release the workers.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(workers.release).not.toHaveBeenCalled();
  sending.end();
  expect(workers.release).toHaveBeenCalled();
});

test("a tab of the owner's own Chrome is released when the window that holds it goes, but not from the next window", async () => {
  const sending = new SendingHold({ addressOf: () => "http://mail.test/", hasLink: async () => false, hasPicture: async () => false }, undefined);
  const family = pageDriverFamily({ isAvailable: true } as PageDriverViews, { find: () => ({ hands: { sending } as Partial<PageHands> as PageHands }) });
  const holdInNewWindow = async () => {
    let close = () => {};
    // The way to unsubscribe does nothing here, so closeFirst still reaches its listener after the
    // next window has taken over the same sending.
    const onClosed = (listener: () => void) => ((close = listener), () => {});
    const { pageHoldSending } = family({ id: "", sendEvent: () => {}, sendPicture: () => true, onClosed }) as PageDriverOperations;
    await pageHoldSending({ webContentsId: -1, isHeld: true });
    return close;
  };
  const closeFirst = await holdInNewWindow();
  const closeNext = await holdInNewWindow();
  closeFirst();
  expect(sending.isAtWork).toBe(true);
  closeNext();
  expect(sending.isAtWork).toBe(false);
  sending.close();
});

test("a cookie that the owner has set himself isn't taken for the next press's", async () => {
  let value = "en";
  const cookies = () => [{ name: "lang", value, domain: "tea.test", path: "/" }];
  const session = { send: async () => ({ cookies: cookies() }) } as unknown as DevToolsSession;
  const sending = new SendingHold({ session, addressOf: () => "http://tea.test/", hasLink: async () => false, hasPicture: async () => false }, undefined);
  const pressTwice = async (next: string) => {
    await sending.begin();
    // One millisecond lets the pending cookie read finish before the value changes, so that the
    // change falls between two presses.
    await vi.advanceTimersByTimeAsync(1);
    value = next;
    await sending.begin();
    await vi.advanceTimersByTimeAsync(1);
  };
  await pressTwice("fr");
  expect(setAside.unseenAt("http://tea.test/")).toMatchObject([{ value: "fr" }]);
  sending.giveToOwner();
  setAside.forgetSites(() => true);
  // This change comes before the next begin, and pressTwice then sets the same value again, so
  // nothing differs between its two presses.
  value = "de";
  await pressTwice("de");
  expect(setAside.unseenAt("http://tea.test/")).toEqual([]);
  sending.close();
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
  // Unwatched, the beat goes after 30 seconds, when the press becomes late. Watched, the first
  // held request starts a wait of 60 seconds, whose end settles both. 90 seconds cover either
  // case.
  await vi.advanceTimersByTimeAsync(90_000);
  if (isWatched) expect(sendLetter.mock.calls).toEqual([[false]]);
  expect(sendBeat.mock.calls).toEqual([[true]]);
  // By now the press is late and unjudged: verdictFor refuses what comes of it and lets through
  // what doesn't.
  expect([press.verdictFor(press.number), press.verdictFor(press.number, true)]).toEqual([false, true]);
});

test("what was denied is known for the owner's own only by the button that has sent it first, and not by what sends it with each press", () => {
  const denied = new DeniedHere();
  for (const way of ["button", "any press"]) denied.noteWay(letter, way);
  denied.add(letter);
  // Repeating the second way after the denial must not make it count as the first.
  denied.noteWay(letter, "any press");
  expect([denied.include(letter, "button"), denied.include(letter, "any press")]).toEqual([false, true]);
});
