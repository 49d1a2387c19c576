import { useEffect, useState } from "react";
import { KeyboardShortcutsModal } from "./KeyboardShortcutsModal.tsx";

/** Opens the list of shortcuts with Ctrl+/, unless an editor or a page has a use of its own for the keys. */
export function KeyboardShortcuts() {
  const [isOpen, setIsOpen] = useState(false);
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.defaultPrevented || event.key !== "/" || !(event.ctrlKey || event.metaKey)) return;
      event.preventDefault();
      setIsOpen(true);
    };
    addEventListener("keydown", onKeyDown);
    return () => removeEventListener("keydown", onKeyDown);
  }, []);
  return <KeyboardShortcutsModal isOpen={isOpen} onClose={() => setIsOpen(false)} />;
}
