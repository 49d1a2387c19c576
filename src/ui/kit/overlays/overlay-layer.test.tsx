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

function Screen() {
  const [isRenaming, setIsRenaming] = useState(false);
  return (
    <KitRoot>
      <Menu trigger={<Button>More</Button>} entries={[{ label: "Rename", onSelect: () => setIsRenaming(true) }]} />
      <Dialog isOpen={isRenaming} onClose={() => setIsRenaming(false)} title="A new name">
        <input />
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

afterEach(() => root.unmount());

function press(key: string) {
  document.activeElement?.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true }));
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

  press("Enter");
  await expectFocusOn("[role=dialog] input");
  expect(isOverlayOpen()).toBe(true);

  press("Escape");
  await vi.waitFor(() => expect(document.activeElement).toBe(more), 5000);
  expect(isOverlayOpen()).toBe(false);
});

it("knows of toasts, and shows the same news only once", async () => {
  showToast("Saved.");
  showToast("Saved.");
  await vi.waitUntil(isOverlayOpen);
  expect(document.querySelectorAll("[data-toasts] > *")).toHaveLength(1);

  for (const toast of toasts.getState()) removeToast(toast.id);
  await vi.waitUntil(() => !isOverlayOpen());
});
