const popoutParameters = ["popout", "popoutCompanion", "popoutAgent"];

export const programWindowPrefix = "platform:";
const panels: readonly string[] = ["system", "command-center", "mission-control"];

/** A window of its own for one panel or bot, beside the studio. */
export function isPopout(): boolean {
  const parameters = new URLSearchParams(location.search);
  return popoutParameters.some((name) => parameters.has(name));
}

/** The id of the bot that this window belongs to. Everything of the studio works there, for that bot alone. */
export function botOfWindow(): string | null {
  const name = new URLSearchParams(location.search).get("popout");
  return name && !panels.includes(name) && !name.startsWith(programWindowPrefix) ? name : null;
}

/** "platform:" and the coding program that this window belongs to. */
export function programOfWindow(): string | null {
  const name = new URLSearchParams(location.search).get("popout");
  return name?.startsWith(programWindowPrefix) ? name : null;
}

/** A pop-out without chats, turns and browser tabs. */
export function isPanelWindow(): boolean {
  return isPopout() && botOfWindow() === null;
}

const lockName = "daravor_main_window";

/** Whether any window of this browser shows the studio itself. Where the browser has no locks, nobody can tell: mostly one does. */
export async function isStudioOpen(): Promise<boolean> {
  const locks = await navigator.locks?.query().catch(() => null);
  return locks ? (locks.held ?? []).some(({ name }) => name === lockName) : true;
}

let mainWindowTurn: Promise<void> | undefined;
let isMain = false;

/** Whether what runs in one window alone runs in this one. */
export function isMainWindow(): boolean {
  return isMain;
}

/**
 * For what one window alone may do: timers, heartbeats, backups. Calls `start` when this window is
 * the main one, or becomes it because the one before has closed; `start` gives back what ends its
 * work. A pop-out never is the main window. Gives back what ends or cancels all of it.
 */
export function runInMainWindow(start: () => () => void): () => void {
  if (isPopout()) return () => {};
  let end: (() => void) | undefined;
  let isCancelled = false;
  mainWindowTurn ??= takeMainWindowTurn().then(() => void (isMain = true));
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
    navigator.locks.request(lockName, holdUntilClosed).catch(() => resolve());
  });
}
