const popoutParameters = ["popout", "popoutCompanion", "popoutAgent"];

/** A window of its own for one panel or bot, beside the studio. */
export function isPopout(): boolean {
  const parameters = new URLSearchParams(location.search);
  return popoutParameters.some((name) => parameters.has(name));
}

let mainWindowTurn: Promise<void> | undefined;

/**
 * For what one window alone may do: timers, heartbeats, backups. Calls `start` when this window is
 * the main one, or becomes it because the one before has closed; `start` gives back what ends its
 * work. A pop-out never is the main window. Gives back what ends or cancels all of it.
 */
export function runInMainWindow(start: () => () => void): () => void {
  if (isPopout()) return () => {};
  let end: (() => void) | undefined;
  let isCancelled = false;
  mainWindowTurn ??= takeMainWindowTurn();
  void mainWindowTurn.then(() => {
    if (!isCancelled) end = start();
  });
  return () => {
    isCancelled = true;
    end?.();
    end = undefined;
  };
}

function takeMainWindowTurn(): Promise<void> {
  return new Promise((resolve) => {
    // Missing on addresses that the browser doesn't hold for secure.
    if (!navigator.locks) return resolve();
    const holdUntilClosed = () => {
      resolve();
      return new Promise(() => {});
    };
    // Where the browser forbids its store, it refuses locks too.
    navigator.locks.request("daravor_main_window", holdUntilClosed).catch(() => resolve());
  });
}
