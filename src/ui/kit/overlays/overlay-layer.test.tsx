// @vitest-environment happy-dom
import { useState } from "react";
import { flushSync } from "react-dom";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { KitRoot } from "../KitRoot.tsx";
import { Button } from "../controls/Button.tsx";
import { Dialog } from "./Dialog.tsx";
import { Menu } from "./Menu.tsx";
import { isOverlayOpen } from "./overlay-layer.ts";
import { removeToast, showToast, toasts } from "./show-toast.ts";

/**
 * The menu's only entry opens the dialog. Of the two fields, the `input` outside the form doesn't
 * count as written work, while the `textarea` does.
 */
function Screen() {
  const [isRenaming, setIsRenaming] = useState(false);
  return (
    <KitRoot>
      <Menu trigger={<Button>More</Button>} entries={[{ label: "Rename", onSelect: () => setIsRenaming(true) }]} />
      <Dialog isOpen={isRenaming} onClose={() => setIsRenaming(false)} title="A new name">
        <input />
        <form>
          <textarea />
        </form>
      </Dialog>
    </KitRoot>
  );
}

let root: Root;

beforeEach(() => {
  root = createRoot(document.body.appendChild(document.createElement("div")));
  // With its effects: before them, the menu doesn't know that it is opened by a key.
  flushSync(() => root.render(<Screen />));
});

// Unmounting also clears the portals. The emptied `div` stays in the body, but holds no button
// that the next test's `querySelector` could find.
afterEach(() => root.unmount());

/**
 * Goes to whatever has the focus, so a test must wait for the focus before it presses the next
 * key. The event has to bubble to reach the listeners further up, and be cancelable for
 * `preventDefault` to have an effect.
 */
function press(key: string, isComposing = false) {
  document.activeElement?.dispatchEvent(new KeyboardEvent("keydown", { key, isComposing, bubbles: true, cancelable: true }));
}

/** The focus is handed on in several steps. */
const expectFocusOn = (selector: string) =>
  vi.waitFor(() => expect(document.activeElement?.matches(selector)).toBe(true), 5000);

it("knows of menus and dialogs, and a dialog opened from a menu returns the focus to the menu's button", async () => {
  const more = document.querySelector("button");
  expect(isOverlayOpen()).toBe(false);

  more?.focus();
  press("Enter");
  await expectFocusOn("[role=menuitem]");
  expect(isOverlayOpen()).toBe(true);

  // Chooses "Rename": the menu closes while the dialog opens, and both want to move the focus.
  press("Enter");
  await expectFocusOn("[role=dialog] input");
  expect(isOverlayOpen()).toBe(true);

  press("Escape");
  await vi.waitFor(() => expect(document.activeElement).toBe(more), 5000);
  expect(isOverlayOpen()).toBe(false);
});

it("keeps what was written in a dialog through a stray click, an input method's Escape and one of the owner's", async () => {
  document.querySelector("button")?.focus();
  press("Enter");
  await expectFocusOn("[role=menuitem]");
  press("Enter");
  await expectFocusOn("[role=dialog] input");

  const text = document.querySelector("textarea");
  if (!text) throw new Error("There is nothing to write in.");
  text.focus();
  // Setting the value fires no event, so the `input` event below is what makes the `Overlay` note
  // the field as written in.
  text.value = "Tea";
  text.dispatchEvent(new InputEvent("input", { bubbles: true }));
  // The dialog listens for clicks beside it only after a moment.
  await new Promise((resolve) => setTimeout(resolve, 20));
  // A press beside the dialog. It would close an untouched one, but here the field holds "Tea".
  document.body.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true }));
  press("Escape", true);
  expect(document.activeElement).toBe(text);
  // The first real Escape only moves the focus from the field to the dialog itself.
  press("Escape");
  await expectFocusOn("[role=dialog]");
  // The chat's own field may have got the focus back behind it.
  const behind = document.body.appendChild(document.createElement("textarea"));
  // This Escape comes from a field outside any `data-overlay`, so the guard for written text
  // doesn't apply and the dialog closes, although "Tea" is still in it.
  behind.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true, cancelable: true }));
  await vi.waitUntil(() => !isOverlayOpen());
  behind.remove();
});

it("knows of toasts, and shows the same news only once", async () => {
  showToast("Saved.");
  showToast("Saved.");
  await vi.waitUntil(isOverlayOpen);
  expect(document.querySelectorAll("[data-toasts] > *")).toHaveLength(1);

  // The toasts live in a module, not in `Screen`, so unmounting wouldn't remove them for the next
  // test. Each removal builds a new list, so the one looped over here stays whole.
  for (const toast of toasts.getState()) removeToast(toast.id);
  await vi.waitUntil(() => !isOverlayOpen());
});

it("takes back by key what the last toast offers, but not while the owner writes", () => {
  const undo = vi.fn();
  showToast("Deleted.", { undo });
  showToast("Saved.");
  // The counts add up over the rounds. In the textarea the key does nothing. On the first `p` it
  // passes over "Saved.", which has no `undo`, and takes back "Deleted.", making 1. That toast is
  // then gone, so the second `p` leaves it at 1.
  for (const [place, times] of [["textarea", 0], ["p", 1], ["p", 1]] as const) {
    const target = document.body.appendChild(document.createElement(place));
    target.dispatchEvent(new KeyboardEvent("keydown", { key: "z", ctrlKey: true, bubbles: true, cancelable: true }));
    expect(undo).toHaveBeenCalledTimes(times);
  }
});
