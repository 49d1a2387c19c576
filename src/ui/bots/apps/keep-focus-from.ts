const clickCountsMs = 1000;
const signalMs = 100;

const writingPlaces = "input, textarea, select, [contenteditable]";

interface FocusGuard {
  /** The owner has clicked in the frame. */
  allow(): void;
  /** He is there by his own doing. */
  isAllowed(): boolean;
  stop(): void;
}

/** A page can take the focus by itself, and what the owner types next would land in it. While he writes, he gets it back. */
export function keepFocusFrom(frame: HTMLIFrameElement): FocusGuard {
  let left: Element | null = null;
  let clickedAt = -Infinity;
  let hasTabbed = false;
  let isAllowed = false;
  let returnedAt = -Infinity;

  const noteLeft = ({ target }: FocusEvent) => void (left = target as Element);
  const noteKey = ({ key }: KeyboardEvent) => void (hasTabbed = key === "Tab");
  const isClicked = () => Date.now() - clickedAt < clickCountsMs;
  const look = () => {
    if (document.activeElement !== frame) return;
    isAllowed = hasTabbed || isClicked();
    // Within the event the focus can't be moved.
    if (!isAllowed) setTimeout(giveBack);
  };
  const giveBack = () => {
    if (isAllowed || document.activeElement !== frame) return;
    if (!(left instanceof HTMLElement) || !left.isConnected || !left.matches(writingPlaces)) return;
    left.focus({ preventScroll: true });
    returnedAt = Date.now();
  };
  const noteReturn = () => void (isAllowed = false);

  document.addEventListener("focusout", noteLeft);
  document.addEventListener("keydown", noteKey, true);
  addEventListener("blur", look);
  addEventListener("focus", noteReturn);
  return {
    allow() {
      clickedAt = Date.now();
      isAllowed = true;
      // The news of his click came later than the focus.
      if (clickedAt - returnedAt < signalMs) frame.focus();
    },
    isAllowed: () => isAllowed,
    stop() {
      document.removeEventListener("focusout", noteLeft);
      document.removeEventListener("keydown", noteKey, true);
      removeEventListener("blur", look);
      removeEventListener("focus", noteReturn);
    },
  };
}
