import { runInOwnersMainWindow } from "#platform/windows/owners-main-window.ts";

/** Looks for what services send, where the owner wants that. Gives back what ends it. */
export function startConnectors(): () => void {
  return runInOwnersMainWindow(followServices);
}

function followServices(): () => void {
  let isOver = false;
  let stop = () => {};
  void import("./official-api/webhook-reactor.ts").then(({ startBackgroundWebhookReactor, stopBackgroundWebhookReactor }) => {
    if (isOver) return;
    startBackgroundWebhookReactor();
    stop = stopBackgroundWebhookReactor;
  });
  return () => {
    isOver = true;
    stop();
  };
}
