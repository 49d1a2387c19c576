import { programEnd } from "../ending.ts";
import { steadyText } from "./near.ts";

/** Most pages are gone by then, and none has to wait for this. */
const afterMs = 100;
const betweenMs = 300;

let part: Element | null = null;
let isWatching = false;
let changes: MutationObserver | undefined;
let said = "";

/**
 * To be called before something is pressed. While a page waits to turn into another one, as with a form that is looked at, nobody can ask it anything: so it
 * tells by itself what it says then, and each time that this changes.
 */
export function tellLeavingAfter(pressed: Element): void {
  part = pressed;
  changes?.disconnect();
  // It has stayed after all.
  if (said) tell("");
  if (isWatching) return;
  isWatching = true;
  addEventListener("beforeunload", () => void setTimeout(watch, afterMs), { signal: programEnd });
}

function watch(): void {
  let isAwaited = false;
  const read = () => {
    isAwaited = false;
    tell(steadyText(part?.isConnected ? part : null));
  };
  changes?.disconnect();
  changes = new MutationObserver(() => {
    if (!isAwaited) setTimeout(read, betweenMs);
    isAwaited = true;
  });
  changes.observe(document, { subtree: true, childList: true, characterData: true, attributes: true, attributeFilter: ["class", "style", "hidden"] });
  programEnd.addEventListener("abort", () => changes?.disconnect());
  read();
}

function tell(text: string): void {
  if (text !== said) (globalThis as { daravorReport?: (message: string) => void }).daravorReport?.(JSON.stringify({ type: "leaving", text }));
  said = text;
}
