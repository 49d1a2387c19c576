const mark = "● ";
const reasons = new Set<string>();
let stopMarking: (() => void) | null = null;

/**
 * Marks this window in the browser's tabs and the taskbar, where its owner sees it from elsewhere, until he looks at it. `about`: each
 * reason is taken back by itself.
 */
export function windowFlashAttention(isWanted: boolean, about = ""): void {
  if (!isWanted) reasons.delete(about);
  else if (!document.hasFocus()) reasons.add(about);
  if (reasons.size === 0) stopMarking?.();
  else stopMarking ??= startMarking();
}

function startMarking(): () => void {
  const show = () => {
    if (!document.title.startsWith(mark)) document.title = mark + document.title;
  };
  // The window may be given another name meanwhile.
  const names = new MutationObserver(show);
  names.observe(document.head, { childList: true, characterData: true, subtree: true });
  show();
  // Only an installed studio has an icon of its own.
  void navigator.setAppBadge?.().catch(() => {});
  addEventListener("focus", stop);
  return stop;

  function stop(): void {
    reasons.clear();
    stopMarking = null;
    names.disconnect();
    removeEventListener("focus", stop);
    document.title = document.title.replace(mark, "");
    void navigator.clearAppBadge?.().catch(() => {});
  }
}
