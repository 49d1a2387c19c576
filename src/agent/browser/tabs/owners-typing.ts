import type { DockedWebviewElement } from "#platform/docked-webview/docked-webview-element.ts";

/** He may think before he goes on with his sentence. */
const longestPauseMs = 30_000;
const lastKeys = new WeakMap<DockedWebviewElement, number>();
const lastClicks = new WeakMap<DockedWebviewElement, number>();
const leftForOwner = new WeakSet<DockedWebviewElement>();

/** The agent's keys go another way. */
export function followOwnersTyping(page: DockedWebviewElement): void {
  page.addEventListener("keydown", () => void lastKeys.set(page, Date.now()), { capture: true });
  page.addEventListener("pointerdown", () => void lastClicks.set(page, Date.now()), { capture: true });
  page.addEventListener("did-navigate", () => {
    lastKeys.delete(page);
    leftForOwner.delete(page);
  });
}

/** To be called when the agent has filled in a form there for him to send. */
export function noteLeftForOwner(page: DockedWebviewElement): void {
  leftForOwner.add(page);
}

/** Whether an unsent text that stands there would be his loss: he has typed it, or it was written for him to send. */
export function mayHoldOwnersText(page: DockedWebviewElement | undefined): boolean {
  return page !== undefined && (hasOwnerTyped(page) || leftForOwner.has(page));
}

/** Whether the owner has typed into the page that is open there. */
export function hasOwnerTyped(page: DockedWebviewElement | undefined): boolean {
  return page !== undefined && lastKeys.has(page);
}

/** When he may last have filled in something there, or chosen it; 0 for never. */
export function lastWorkOfOwner(page: DockedWebviewElement): number {
  return Math.max(lastKeys.get(page) ?? 0, lastClicks.get(page) ?? 0);
}

/** Whether he is at it: with another page in front, the rest of his words would go elsewhere. */
export function isOwnerTyping(page: DockedWebviewElement | undefined): boolean {
  return page !== undefined && Date.now() - (lastKeys.get(page) ?? 0) < longestPauseMs && page.matches(":focus, :focus-within");
}
