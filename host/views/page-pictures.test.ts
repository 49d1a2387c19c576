/*
 * Runs PagePictures on fake timers, so that its pauses, retries and confirmations pass at once. A
 * number stands for what the page shows: stream and stills carry it as deviceWidth, and the send
 * callback reads it back from byte 8 of the message, so `seen` lists the states in the order they
 * were passed on. The last test has a session that sends no pictures, so what is seen there comes
 * from stills.
 */
import { expect, test, vi } from "vitest";
import type { DevToolsSession } from "../browser/page-session.ts";
import { PagePictures } from "./page-pictures.ts";

const dense = { width: 800, height: 600, density: 2 };
const metadata = { deviceWidth: 0, deviceHeight: 1, monotonicTimestamp: 1 };

/** A browser that gives no third picture before the first is confirmed, and one stream at a time. */
function startBrowser() {
  const refused: string[] = [];
  let tell: (event: object) => void = () => {};
  // `open` counts unconfirmed pictures, `waiting` is the newest state held back (0 for none), and
  // `streams` doubles as the id of the current stream.
  let [isRunning, open, waiting, streams] = [false, 0, 0, 0];
  const draw = (deviceWidth: number) => {
    waiting = deviceWidth;
    // With two open, states 3 and 4 drawn in turn overwrite each other in `waiting`, and only 4
    // goes out at the next confirmation.
    if (!isRunning || open === 2) return;
    waiting = 0;
    open += 1;
    tell({ data: "", sessionId: streams, metadata: { ...metadata, deviceWidth } });
  };
  const answers: Record<string, (request: { sessionId: number }) => void> = {
    "Page.startScreencast"() {
      if (isRunning) {
        refused.push("start");
        throw new Error("Already active");
      }
      isRunning = true;
      open = 0;
      streams += 1;
      draw(1);
    },
    "Page.stopScreencast"() {
      isRunning = false;
    },
    "Page.screencastFrameAck"({ sessionId }) {
      // A confirmation for an earlier stream may come after a restart has set `open` to 0;
      // counting it would let a third picture through.
      if (sessionId !== streams) return;
      open -= 1;
      if (waiting) draw(waiting);
    },
  };
  const session = {
    on: (name: string, hear: typeof tell) => {
      if (name === "Page.screencastFrame") tell = hear;
    },
    send: async (name: string, request: { sessionId: number }) => answers[name]?.(request),
  };
  return { session: session as unknown as DevToolsSession, draw, refused, isRunning: () => isRunning };
}

test("a view goes on through lost confirmations and pauses, shows the last state, and ends when nobody looks", async () => {
  vi.useFakeTimers();
  const { session, draw, refused, isRunning } = startBrowser();
  const seen: number[] = [];
  let state = 1;
  const takeStill = async () => ({ data: "AAAA", metadata: { ...metadata, deviceWidth: state } as never });
  const pictures = new PagePictures(session, 1, (picture) => seen.push(Buffer.from(picture).readFloatBE(8)), takeStill);
  const page = { width: 800, height: 600, density: 1 };
  pictures.show(page);
  // Nothing here calls drawn(), so only the one-second timer of PagePictures confirms pictures and
  // frees the stream.
  for (state = 2; state < 12; state += 1) {
    await vi.advanceTimersByTimeAsync(400);
    draw(state);
  }
  expect(seen.filter((width) => width < 12).length).toBeGreaterThan(5);
  // Of this one the browser has told nothing.
  state = 12;
  await vi.advanceTimersByTimeAsync(2000);
  expect(seen.at(-1)).toBe(12);
  expect(refused).toEqual([]);

  // The first call still waits for the stop when the other two come: they only change what is
  // wanted, and the loop in #follow then finds null and starts nothing.
  pictures.show(null);
  pictures.show(page);
  pictures.show(null);
  await vi.advanceTimersByTimeAsync(100);
  const count = seen.length;
  expect(isRunning()).toBe(false);
  await vi.advanceTimersByTimeAsync(3000);
  expect(seen).toHaveLength(count);
  vi.useRealTimers();
});

test("no still is taken while the page answers its owner, nor for what he does in a page that rests", async () => {
  vi.useFakeTimers();
  const { session } = startBrowser();
  const takeStill = vi.fn(async () => null);
  // A null would make another still due, so the first one has to succeed for the count to stay at
  // 1.
  takeStill.mockResolvedValueOnce({ data: "", metadata } as never);
  const pictures = new PagePictures(session, 1, () => {}, takeStill);
  pictures.show({ width: 800, height: 600, density: 1 });
  // Each press comes 100 ms after the last, within the 150 ms of rest, and so starts the pause
  // anew.
  for (let key = 0; key < 5; key += 1) {
    await vi.advanceTimersByTimeAsync(100);
    pictures.expectChange();
  }
  expect(takeStill).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(200);
  // The still was taken 150 ms after the last press, so no pause is running and this press starts
  // none.
  pictures.expectChange();
  await vi.advanceTimersByTimeAsync(1000);
  expect(takeStill).toHaveBeenCalledTimes(1);
  vi.useRealTimers();
});

test.each<[string, (pictures: PagePictures, change: (tells?: string) => void) => Promise<void>]>([
  ["the stream gives no picture, and two stills fail", async () => {}],
  ["the page was hidden and is shown again", async (pictures) => {
    await vi.advanceTimersByTimeAsync(1000);
    pictures.show(null);
    await vi.advanceTimersByTimeAsync(1000);
    pictures.show({ ...dense });
  }],
  ["the still of the former showing is under way", async (pictures, change) => {
    change();
    // A copy counts as a new showing, so the still under way, which holds state 1, is thrown away.
    pictures.show({ ...dense, width: 900 });
  }],
  ["the page loads while a still is taken", async (_pictures, change) => {
    change("Page.loadEventFired");
  }],
  ["the page gets its size after it was shown", async (pictures, change) => {
    await vi.advanceTimersByTimeAsync(1000);
    change();
    // The very object shown before starts no stream; it only makes a still due, which finds state
    // 2.
    pictures.show(dense);
  }],
])("a dense screen gets a still of the last state though %s", async (_case, happen) => {
  vi.useFakeTimers();
  const listeners = new Map<string, () => void>();
  const session = { on: (name: string, hear: () => void) => listeners.set(name, hear), send: async () => {} } as unknown as DevToolsSession;
  let state = 1;
  const takeStill = vi.fn<ConstructorParameters<typeof PagePictures>[3]>(async () => {
    // Read before the 400 ms pass: what changes meanwhile is not in this still.
    const deviceWidth = state;
    await new Promise((resolve) => setTimeout(resolve, 400));
    return { data: `${deviceWidth}`, metadata: { ...metadata, deviceWidth } as never };
  });
  takeStill.mockResolvedValueOnce(null).mockRejectedValueOnce(new Error("Not attached to an active page"));
  const seen: number[] = [];
  const pictures = new PagePictures(session, 1, (picture) => seen.push(Buffer.from(picture).readFloatBE(8)), takeStill);
  pictures.show(dense);
  // The null and the error each lead to another try; steps of 10 ms stop while the third still is
  // under way.
  while (takeStill.mock.calls.length < 3) await vi.advanceTimersByTimeAsync(10);
  await happen(pictures, (tells) => {
    state += 1;
    if (tells) listeners.get(tells)?.();
  });
  await vi.advanceTimersByTimeAsync(5000);
  expect(seen.at(-1)).toBe(state);
  vi.useRealTimers();
});
