/*
 * Shows the state of the connection and of the offline queue, and starts the sending when the
 * connection returns. Sending is not done here: the main window announces the waiting items in a
 * window event, and whoever listens must take what it has sent off the queue. What stays there is
 * announced again the next time. The flush notice is local to the main window, while the count of
 * waiting items comes from the queue itself.
 */
import { useEffect, useState, useSyncExternalStore } from "react";
import { offlineQueue } from "#platform/offline-queue.ts";
import { runInMainWindow } from "#platform/windows/main-window.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { windowChanges } from "#ui/frame/window-changes.ts";
import { useServiceState } from "#ui/kit/hooks/use-service-state.ts";
import { Banner } from "#ui/kit/layout/Banner.tsx";
import { Spinner } from "#ui/kit/signs/Spinner.tsx";

/**
 * The notice stands for this long, whether or not the sending is done by then.
 */
const flushNoticeMs = 600;
const onConnectionChange = windowChanges("online", "offline");

/** Tells that the connection is gone and what waits for it, and hands that out when it is back. */
export function OfflineResilienceBanner() {
  const isOnline = useSyncExternalStore(onConnectionChange, () => navigator.onLine);
  const waiting = useServiceState(offlineQueue, (items) => items.length);
  const [flushing, setFlushing] = useState(0);
  // Two windows would send everything twice.
  useEffect(() => runInMainWindow(() => flushWhenOnline(setFlushing)), []);

  // Goes first, since listeners may have emptied the queue already and the notice would otherwise
  // be gone at once.
  if (flushing > 0) {
    return (
      <Banner tone="running" action={<Spinner label="Sending" />}>
        {`Reconnected · Flushing ${flushing} queued sync item(s)...`}
      </Banner>
    );
  }
  if (isOnline && waiting === 0) return null;
  return (
    <Banner
      tone="neutral"
      action={!isOnline && <span className="hidden pr-1.5 text-soft tablet:inline">Zero cloud calls until connection returns</span>}
    >
      {`Offline · Local AI Active · ${waiting > 0 ? `${waiting} Sync Queued` : "Local Git Checkpoints Ready"}`}
    </Banner>
  );
}

/**
 * Flushes now if there is a connection, then each time one comes back. Gives back the function
 * that ends this, which the effect runs on unmount.
 */
function flushWhenOnline(showFlushing: (items: number) => void): () => void {
  let notice: ReturnType<typeof setTimeout> | undefined;
  const flush = () => {
    const items = offlineQueue.getState();
    if (items.length === 0) return;
    // Counted before the event goes out, as listeners may change the queue while they handle it.
    showFlushing(items.length);
    // A second return within 600 ms gets its full time; the older timer would cut its notice
    // short.
    clearTimeout(notice);
    notice = setTimeout(() => showFlushing(0), flushNoticeMs);
    sendWindowEvent("quendrel-flush-offline-queue", { items });
  };
  // The studio may have been closed before the connection came back.
  if (navigator.onLine) flush();
  addEventListener("online", flush);
  return () => {
    removeEventListener("online", flush);
    clearTimeout(notice);
  };
}
