/*
 * Tests how open windows agree on one main window and hear of each other across browsers. The
 * helper `open` registers a fake window, describes it and records the events sent to it, so each
 * test reads what a window was told last. A window without `mainSince` doesn't stand for main,
 * null means that it would like to be, and a number says since when it has been.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { OwnersWindows } from "./owners-windows.ts";

let windows: OwnersWindows;
beforeEach(() => void (windows = new OwnersWindows()));

async function open(browserId: string, more: { chatsAtWork?: string[]; mainSince?: number | null } = {}) {
  const sendEvent = vi.fn();
  let close = () => {};
  // The listener is caught here, so that `close` can play the closing of the window.
  const operations = windows.family({ id: "", sendEvent, sendPicture: () => true, onClosed: (listener) => ((close = listener), () => {}) });
  await operations.windowDescribe({ browserId, chatsAtWork: [], ...more });
  const heard = (event: string) => sendEvent.mock.calls.filter(([name]) => name === event).map(([, detail]) => detail);
  return { ...operations, heard, close: () => close() };
}

it("has one main window for all browsers: whoever was it first, also after a restart, until he is gone", async () => {
  const [beside, first, second] = [await open("a"), await open("a", { mainSince: null }), await open("b", { mainSince: null })];
  const told = () => [beside, first, second].map((window) => window.heard("onMainWindowChosen").at(-1));
  // The first window never asked, so it has heard nothing. The third asked after the second and
  // was refused.
  expect(told()).toEqual([undefined, true, false]);
  await beside.windowDescribe({ browserId: "a", chatsAtWork: [], mainSince: null });
  expect(told()).toEqual([false, true, false]);
  // It has outlasted a restart of the host, or slept.
  const longBefore = await open("c", { mainSince: 5 });
  // A stored time of 5 is older than the present moment that null stands for, so the newcomer
  // takes over and the former main window is told so.
  expect([longBefore.heard("onMainWindowChosen"), ...told()]).toEqual([[true], false, false, false]);
  longBefore.close();
  beside.close();
  first.close();
  // The role passes on at each closing, to `beside`, then `first`, then `second`. Closed windows
  // hear no more, so true stays the last word for all three.
  expect(told()).toEqual([true, true, true]);
});

it("passes a message on once to every window of the other browsers, and tells who is at work in them until he is gone", async () => {
  const [sender, beside, one, two] = [await open("a", { chatsAtWork: ["chat"] }), await open("a"), await open("b"), await open("b")];
  await sender.windowBroadcast({ browserId: "a", channel: "daravor_vault", message: "changed" });
  const heard = [sender, beside, one, two].map((window) => window.heard("onBroadcastElsewhere"));
  const message = { channel: "daravor_vault", message: "changed" };
  // Windows of the sender's own browser hear nothing, and each of the others hears it a single
  // time.
  expect(heard).toEqual([[], [], [message], [message]]);

  const told = () => [beside, one].map((window) => window.heard("onChatsAtWorkElsewhere").at(-1));
  expect(told()).toEqual([[], ["chat"]]);
  // Closing has to send the shorter list by itself, without a new description.
  sender.close();
  expect(told()).toEqual([[], []]);
});
