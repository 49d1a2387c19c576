/*
 * Checks with a fake clock and a hand-made session that `OwnersHand` ignores presses while the
 * host's own input is unanswered or was answered just before, and counts them afterwards.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { DevToolsSession } from "../browser/page-session.ts";
import { OwnersHand } from "./owners-hand.ts";

beforeEach(() => void vi.useFakeTimers());

test("a page that takes the agent's press long after it was made can't pass it off as the owner's", async () => {
  // The fake session hands out its listener and the resolver of the input's answer, so the test
  // decides when each comes.
  let tell = (_event: { name: string }) => {};
  let answer = () => {};
  const session = {
    on: (_name: string, listener: typeof tell) => void (tell = listener),
    send: (method: string) => (method.startsWith("Input.") ? new Promise<void>((resolve) => (answer = resolve)) : Promise.resolve()),
  } as unknown as DevToolsSession;
  const onPress = vi.fn<() => void>();
  const hand = new OwnersHand(onPress);
  hand.hear(session);
  const pressed = hand.exceptFor(session).send("Input.dispatchMouseEvent", { type: "mousePressed", x: 1, y: 1 });
  vi.advanceTimersByTime(20_000);
  tell({ name: "daravorPressed" });
  answer();
  await pressed;
  // The answer has only just come, so this press still falls within the afterglow.
  tell({ name: "daravorPressed" });
  expect([onPress.mock.calls.length, hand.lastPressAt]).toEqual([0, 0]);
  // A second is longer than the afterglow of 300 ms, so the next press counts as the owner's.
  vi.advanceTimersByTime(1000);
  tell({ name: "daravorPressed" });
  expect([onPress.mock.calls.length, hand.lastPressAt]).toEqual([1, Date.now()]);
});
