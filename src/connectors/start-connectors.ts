/*
 * Starts the background work of the connectors. Two modules are loaded on demand to share what
 * they hold, and the webhook reactor is run through `runInOwnersMainWindow`, whose way to end it
 * is handed back.
 */
import { runInOwnersMainWindow } from "#platform/windows/owners-main-window.ts";

/** Looks for what services send, where the owner wants that. Gives back what ends it. */
export function startConnectors(): () => void {
  void import("./catalogue/custom-connectors.ts").then(({ shareConnectors }) => shareConnectors());
  void import("#knowledge/addons/addon-registry.ts").then(({ shareOwnAddons }) => shareOwnAddons());
  return runInOwnersMainWindow(followServices);
}

function followServices(): () => void {
  let isOver = false;
  let stop = () => {};
  void import("./official-api/webhook-reactor.ts").then(({ startBackgroundWebhookReactor, stopBackgroundWebhookReactor }) => {
    // The end may come while the module is still loading; without this check the reactor would
    // start after its stop.
    if (isOver) return;
    startBackgroundWebhookReactor();
    stop = stopBackgroundWebhookReactor;
  });
  return () => {
    isOver = true;
    stop();
  };
}
