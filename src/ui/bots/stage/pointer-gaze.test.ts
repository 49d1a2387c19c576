// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from "vitest";
import { followPointer, type Gaze } from "./pointer-gaze.ts";

// Puts real timers back even when an expectation fails halfway through the test.
afterEach(() => void vi.useRealTimers());

it("looks after the pointer, never further than it can turn, and ahead again two seconds after the last move", () => {
  vi.useFakeTimers();
  const face = document.createElement("div");
  face.getBoundingClientRect = () => new DOMRect(100, 100, 100, 100);
  const looks: Gaze[] = [];
  const end = followPointer(face, (gaze) => looks.push(gaze));
  const point = (clientX: number, clientY: number) => dispatchEvent(new PointerEvent("pointermove", { clientX, clientY }));
  // The face spans 100 to 200, so its middle is 150. Reach is the larger of 210 and 1.4 × 100, and
  // (255 - 150) / 210 gives 0.5.
  point(255, 150);
  vi.advanceTimersByTime(1500);
  point(5000, -5000);
  // One millisecond short of the rest. The first move's timer would have fired by now had the
  // second move not cleared it.
  vi.advanceTimersByTime(1999);
  expect(looks).toEqual([{ lookX: 0.5, lookY: 0 }, { lookX: 1, lookY: -1 }]);
  vi.advanceTimersByTime(1);
  expect(looks.at(-1)).toEqual({ lookX: 0, lookY: 0 });
  end();
  // Read after the end, since ending may itself add a look ahead.
  const { length } = looks;
  point(300, 300);
  expect([looks.length, vi.getTimerCount()]).toEqual([length, 0]);
});
