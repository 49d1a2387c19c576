import { getShellBridge } from "../shell/shell-bridge.ts";
import { observable } from "../state/observable.ts";
import { isMainWindow, runInMainWindow } from "./main-window.ts";

/** Since when this has been the main window of all the owner's browsers; null while another one is, or the host hasn't chosen yet. */
export const mainSince = observable<number | null>(null);

/** Without a host, there are no other browsers. */
export function isOwnersMainWindow(): boolean {
  return isMainWindow() && (mainSince.getState() !== null || !getShellBridge()?.windowDescribe);
}

/**
 * For what is to happen once for the owner, however many browsers he has open, such as answering others. `start` gives back what
 * ends its work, and is called again when the work comes back to this window. Gives back what ends or cancels all of it.
 */
export function runInOwnersMainWindow(start: () => () => void): () => void {
  return runInMainWindow(() => {
    let end: (() => void) | undefined;
    const follow = () => {
      if (isOwnersMainWindow()) return void (end ??= start());
      end?.();
      end = undefined;
    };
    const stop = mainSince.subscribe(follow);
    follow();
    return () => {
      stop();
      end?.();
      end = undefined;
    };
  });
}
