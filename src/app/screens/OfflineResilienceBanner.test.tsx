// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, it, vi } from "vitest";
import { offlineQueue } from "#platform/offline-queue.ts";
import { onWindowEvent } from "#platform/windows/window-events.ts";
import { OfflineResilienceBanner } from "./OfflineResilienceBanner.tsx";

// React looks for this flag before it lets act() gather updates without a warning.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

it("hands out what waited for the connection, and keeps what nobody could send", async () => {
  // The flush notice goes by a timer, which the test moves on by hand.
  vi.useFakeTimers();
  const onLine = vi.spyOn(navigator, "onLine", "get").mockReturnValue(false);
  const go = (event: "online" | "offline") =>
    act(async () => {
      // The value has to change before the event, because the banner reads navigator.onLine when
      // the event tells it to.
      onLine.mockReturnValue(event === "online");
      dispatchEvent(new Event(event));
    });
  // The kind is the same as the id, so the listener below can pick out "note" by its kind.
  const queue = (id: string) =>
    act(async () => void offlineQueue.update((items) => [...items, { id, kind: id, payload: null, queuedAt: 1 }]));
  const page = document.createElement("div");
  await act(async () => createRoot(page).render(<OfflineResilienceBanner />));
  expect(page.textContent).toContain("Offline · Local AI Active · Local Git Checkpoints Ready");
  await go("online");
  // With nothing queued the flush ends early, and no notice appears.
  expect(page.textContent).toBe("");

  await go("offline");
  await queue("note");
  await queue("unknown");
  expect(page.textContent).toContain("Offline · Local AI Active · 2 Sync Queued");

  // Plays the part of whoever sends the items: it takes "note" off the queue and leaves "unknown",
  // which it has no way to send.
  const flushes = vi.fn();
  onWindowEvent("quendrel-flush-offline-queue", ({ items }) => {
    flushes(items.map(({ id }) => id));
    offlineQueue.update((waiting) => waiting.filter(({ kind }) => kind !== "note"));
  });
  await go("online");
  expect(flushes.mock.calls).toEqual([[["note", "unknown"]]]);
  // Still 2, though "note" has left the queue by now: the notice holds the count from before the
  // event.
  expect(page.textContent).toContain("Reconnected · Flushing 2 queued sync item(s)...");
  // Just as long as the notice stands. After it the banner counts what is left, even while online.
  await act(async () => vi.advanceTimersByTime(600));
  expect(page.textContent).toContain("1 Sync Queued");
  expect(offlineQueue.getState().map(({ id }) => id)).toEqual(["unknown"]);
});
