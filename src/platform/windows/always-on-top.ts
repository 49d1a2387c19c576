/*
 * Moves the page's root element into a small picture-in-picture window and back. Opening it leaves
 * a note in the root's place; however the small window closes, its `pagehide` puts the root back
 * and resets the shared state.
 */
import { observable, type Observable } from "../state/observable.ts";

interface SmallWindows {
  requestWindow(size: { width: number; height: number }): Promise<Window>;
}

const on = observable<boolean>(false);
/** Whether this window's content stands in a small one that stays above all others. */
export const isAlwaysOnTop: Observable<boolean> = on;

let small: Window | null = null;

export function canBeAlwaysOnTop(): boolean {
  return "documentPictureInPicture" in globalThis;
}

/** Only right after the owner has pressed something. The browser lets him close the small window at any time. */
export async function setPopoutAlwaysOnTop(isWanted: boolean, size = { width: 460, height: 640 }): Promise<void> {
  // Only asks for closing; the `pagehide` listener below does the rest.
  if (!isWanted) return small?.close();
  if (small) return small.resizeTo(size.width, size.height);
  const { documentPictureInPicture: windows } = globalThis as { documentPictureInPicture?: SmallWindows };
  const opened = await windows?.requestWindow(size).catch(() => null);
  const root = document.getElementById("root");
  // Without the browser's support, after a refusal or without a root, the page stays as it is.
  if (!opened || !root) return;
  small = opened;
  const styles = document.querySelectorAll('style, link[rel="stylesheet"]');
  // Clones, since the originals must go on styling this page and the note.
  opened.document.head.append(...[...styles].map((style) => style.cloneNode(true)));
  opened.document.documentElement.style.cssText = document.documentElement.style.cssText;
  opened.document.title = document.title;
  // Appending moves the element itself, so its content isn't built anew.
  opened.document.body.append(root);
  const note = document.createElement("p");
  note.className = "grid h-dvh place-content-center p-6 text-center text-soft";
  note.textContent = "This panel stands in the small window above all others. Close that one, and it comes back here.";
  document.body.prepend(note);
  on.update(true);
  opened.addEventListener("pagehide", () => {
    note.replaceWith(root);
    small = null;
    on.update(false);
  });
}
