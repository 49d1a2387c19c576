import { Suspense, useEffect, useState } from "react";
import { searchChats } from "#ui/chat/sidebar/ChatSearchField.tsx";
import { lazyPart } from "#ui/kit/lazy-part.ts";
import { openNewChat } from "../open-new-chat.ts";

const KeyboardShortcutsModal = lazyPart(() => import("./KeyboardShortcutsModal.tsx").then((module) => module.KeyboardShortcutsModal));

/** The shortcuts that work everywhere, unless an editor or a page has a use of its own for the keys. */
export function KeyboardShortcuts() {
  const [isOpen, setIsOpen] = useState(false);
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      const action = event.ctrlKey || event.metaKey ? actionOf(event) : undefined;
      if (!action || event.defaultPrevented || isInDialog(event.target)) return;
      event.preventDefault();
      action();
    };
    const actionOf = ({ key, shiftKey }: KeyboardEvent) => {
      if (key === "/") return () => setIsOpen(true);
      if (key.toLowerCase() === "k" && !shiftKey) return searchChats;
      return key.toLowerCase() === "o" && shiftKey ? openNewChat : undefined;
    };
    addEventListener("keydown", onKeyDown);
    return () => removeEventListener("keydown", onKeyDown);
  }, []);
  return isOpen && <Suspense><KeyboardShortcutsModal onClose={() => setIsOpen(false)} /></Suspense>;
}

/** Which keeps the focus to itself, unless it is the sidebar of a small window. */
function isInDialog(target: EventTarget | null): boolean {
  const dialog = target instanceof Element && target.closest("[role='dialog'], [role='alertdialog']");
  return Boolean(dialog && !dialog.querySelector("#chat-search"));
}
