// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, it, vi } from "vitest";
import { shortMoment } from "../dates.ts";
import { useToday } from "./use-today.ts";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

it("gives yesterday's times their day in a window that stood open over night", async () => {
  // Months count from 0, so this is 28 February, half an hour before midnight.
  const evening = new Date(2028, 1, 28, 23, 30);
  vi.useFakeTimers({ now: evening });
  // Asks for no day itself: it is drawn again only because `Window` is, and makes a new `Row`
  // element each time.
  const Row = () => <time>{shortMoment(evening.getTime())}</time>;
  const Window = () => {
    useToday();
    return <Row />;
  };
  const place = document.createElement("div");
  const root = createRoot(place);
  await act(async () => root.render(<Window />));
  expect(place.textContent).not.toContain("28");
  // 31 minutes lead from 23:30 to 00:01. The look taken once a minute then finds another start of
  // the day.
  await act(async () => vi.advanceTimersByTimeAsync(31 * 60_000));
  expect(place.textContent).toContain("28");
  // Unmounting comes before the real timers return, so that the interval is cleared on the fake
  // clock that made it.
  await act(async () => root.unmount());
  vi.useRealTimers();
});
