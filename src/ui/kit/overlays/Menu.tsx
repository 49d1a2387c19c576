import { DropdownMenu } from "radix-ui";
import type { ReactElement } from "react";
import { classes } from "../classes.ts";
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
  return (
    <DropdownMenu.Root>
      <DropdownMenu.Trigger asChild>{trigger}</DropdownMenu.Trigger>
      <DropdownMenu.Portal>
        <DropdownMenu.Content
          data-overlay
          align={align}
          sideOffset={4}
          collisionPadding={8}
          onCloseAutoFocus={onCloseAutoFocus}
          className={classes(layer, freeMenuLook)}
        >
          <MenuEntries parts={DropdownMenu} entries={entries} choose={choose} />
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu.Root>
  );
}
