// Not built yet.
import type { DockedBrowserAgent } from "../core/contract.ts";

/** Keeps the running turn to one of the two browsers; null leaves the choice to each step. */
export function setTurnPinnedBrowserSurface(_agent: DockedBrowserAgent, _surface: "chrome" | "docked" | null): void {}

/** Shows the owner's own Chrome; false when it isn't running. */
export async function focusRealChromeTarget(_agent: DockedBrowserAgent): Promise<boolean> {
  return false;
}

/** Starts the owner's own Chrome where it has to; false when that can't be done. */
export async function openRealChromeTab(_agent: DockedBrowserAgent, _url: string, _accountEmail?: string): Promise<boolean> {
  return false;
}

export async function detachToDockedKeepingRealChrome(_agent: DockedBrowserAgent): Promise<void> {}
