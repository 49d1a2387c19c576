/*
 * Opens a menu of `entries` at the element it wraps. Radix keeps the open state, and `MenuEntries`
 * draws the content from this module's Radix parts. One `useMenuChoice` call serves both ends:
 * `choose` goes to the entries, `onCloseAutoFocus` to the content that closes.
 */
import * as Radix from "radix-ui/context-menu";
import type { ReactElement } from "react";
import { classes } from "../classes.ts";
import { MenuEntries, type MenuEntry } from "./menu-entries.tsx";
import { freeMenuLook } from "./menu-look.ts";
import { useSurroundingOverlay } from "./overlay-layer.ts";
import { useMenuChoice } from "./use-menu-choice.ts";

interface ContextMenuProps {
  entries: MenuEntry[];
  /** What a right click, a long touch or the menu key opens it on. */
  children: ReactElement;
}

export function ContextMenu({ entries, children }: ContextMenuProps) {
  // The portal takes the menu out of its parent's DOM, but React context still reaches it: within
  // a dialog this is "z-dialog", with nothing around it "z-menu".
  const { layer } = useSurroundingOverlay();
  const { choose, onCloseAutoFocus } = useMenuChoice();
  return (
    <Radix.Root>
      <Radix.Trigger asChild>{children}</Radix.Trigger>
      <Radix.Portal>
        <Radix.Content
          data-overlay
          collisionPadding={8}
          onCloseAutoFocus={onCloseAutoFocus}
          className={classes(layer, freeMenuLook)}
        >
          <MenuEntries parts={Radix} entries={entries} choose={choose} />
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  );
}
