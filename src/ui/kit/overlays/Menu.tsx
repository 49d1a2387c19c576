/*
 * Opens a menu of `entries` from a button. The open state is held here rather than left to Radix,
 * so that `useBackCloses` can end it too. While the menu is open, its content records whether the
 * pointer or a key was used last, and on closing that decides how the button gets the focus back.
 */
import * as DropdownMenu from "radix-ui/dropdown-menu";
import { useRef, useState, type ReactElement } from "react";
import { classes } from "../classes.ts";
import { useBackCloses } from "../hooks/use-back-closes.ts";
import { MenuEntries, type MenuEntry } from "./menu-entries.tsx";
import { freeMenuLook } from "./menu-look.ts";
import { useSurroundingOverlay } from "./overlay-layer.ts";
import { useMenuChoice } from "./use-menu-choice.ts";

interface MenuProps {
  /** The button that opens it. */
  trigger: ReactElement;
  entries: MenuEntry[];
  align?: "start" | "end";
}

export function Menu({ trigger, entries, align = "start" }: MenuProps) {
  const { layer } = useSurroundingOverlay();
  const { choose, onCloseAutoFocus } = useMenuChoice();
  const button = useRef<HTMLButtonElement>(null);
  // A ref, since it is only read on closing and needs no render. The capture handlers set it
  // before an entry's own handler can close the menu.
  const isByPointer = useRef(false);
  const [isOpen, setIsOpen] = useState(false);
  useBackCloses(isOpen, () => setIsOpen(false));
  return (
    <DropdownMenu.Root open={isOpen} onOpenChange={setIsOpen}>
      <DropdownMenu.Trigger ref={button} asChild>{trigger}</DropdownMenu.Trigger>
      <DropdownMenu.Portal>
        <DropdownMenu.Content
          data-overlay
          align={align}
          sideOffset={4}
          collisionPadding={8}
          onPointerUpCapture={() => (isByPointer.current = true)}
          onKeyDownCapture={() => (isByPointer.current = false)}
          onCloseAutoFocus={(event) => {
            // Else the button shows ring and tooltip to an owner who typed before he clicked.
            if (isByPointer.current) {
              // Stops Radix from focusing the button itself, which would undo the choice made in
              // the next line.
              event.preventDefault();
              button.current?.focus({ focusVisible: false });
            }
            // Runs after pointer and key alike, once the button's focus has been dealt with.
            onCloseAutoFocus();
          }}
          className={classes(layer, freeMenuLook)}
        >
          <MenuEntries parts={DropdownMenu} entries={entries} choose={choose} />
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu.Root>
  );
}
