const clickCountsMs = 1000;
/** An app's page is kept from taking the focus by accident. With each theft, a key of the owner's could land in it. */
const mostThefts = 2;
/** The page of an app that is ended runs on for a moment. */
const endingMs = 1000;
const watchMs = 100;

const writingPlaces = "input, textarea, select, [contenteditable]";

/** The app that has just got the focus back from another one. */
let robbed: Element | null = null;

interface FocusGuard {
  /** The owner has clicked in the frame. */
  allow(): void;
  /** He is there by his own doing. */
  isAllowed(): boolean;
  stop(): void;
}

/**
 * A page can take the focus by itself, and what the owner types next would land in it. While he writes, he gets it back. One
 * that takes it again still gets some of his keys: `onThief` is to end it.
 */
export function keepFocusFrom(frame: HTMLIFrameElement, onThief: () => void): FocusGuard {
  let left: EventTarget | undefined;
  let clickedAt = -Infinity;
  let hasTabbed = false;
  let isAllowed = false;
  let thefts = 0;
  let robbedAt = -Infinity;

  // A docked web page has its field within itself.
  const noteLeft = (event: FocusEvent) => void (left = event.composedPath()[0]);
  const noteKey = ({ key }: KeyboardEvent) => void (hasTabbed = key === "Tab");
  // The Tab key has led here, and not into the frame.
  const noteArrival = ({ target }: FocusEvent) => void (hasTabbed &&= target === frame);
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
    noteTheft(left);
  };
  const noteTheft = (place: HTMLElement) => {
    thefts += 1;
    robbedAt = Date.now();
    if (thefts < mostThefts) return;
    onThief();
    const goingBack = setInterval(() => {
      if (document.activeElement === frame || document.activeElement === document.body) place.focus({ preventScroll: true });
    }, endingMs / 20);
    setTimeout(clearInterval, endingMs, goingBack);
  };
  // From one app to another, also to a hidden one, the focus goes without any event.
  let before: Element | null = null;
  const watch = setInterval(() => {
    const { activeElement } = document;
    if (activeElement !== frame) {
      before = activeElement;
      isAllowed = false;
      return;
    }
    isAllowed ||= isClicked() || robbed === frame;
    if (isAllowed || !(before instanceof HTMLIFrameElement) || !before.isConnected) return;
    robbed = before;
    before.focus({ preventScroll: true });
    noteTheft(before);
  }, watchMs);
  const noteReturn = () => {
    isAllowed = false;
    clickedAt = -Infinity;
  };

  document.addEventListener("focusout", noteLeft);
  document.addEventListener("focusin", noteArrival);
  document.addEventListener("keydown", noteKey, true);
  addEventListener("blur", look);
  addEventListener("focus", noteReturn);
  return {
    allow() {
      clickedAt = Date.now();
      isAllowed = true;
      // The news of his click came later than the focus.
      if (clickedAt - robbedAt > clickCountsMs) return;
      robbedAt = -Infinity;
      thefts -= 1;
      frame.focus();
    },
    isAllowed: () => isAllowed,
    stop() {
      clearInterval(watch);
      document.removeEventListener("focusout", noteLeft);
      document.removeEventListener("focusin", noteArrival);
      document.removeEventListener("keydown", noteKey, true);
      removeEventListener("blur", look);
      removeEventListener("focus", noteReturn);
    },
  };
}
