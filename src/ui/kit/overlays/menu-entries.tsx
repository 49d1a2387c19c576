/*
 * Turns a list of entries into Radix menu items, for dropdown and context menus alike.
 * `MenuEntries` sorts each entry by its shape and hands it to `SubmenuItem` or `ActionItem`, or
 * draws a line or heading itself. A submenu calls `MenuEntries` again for its own entries, so
 * menus nest to any depth. `parts` and `choose` are passed down unchanged through all levels,
 * because Radix items only work inside a root of their own kind.
 */
import { Check, ChevronRight, type LucideIcon } from "lucide-react";
import type { ContextMenu, DropdownMenu } from "radix-ui";
import { classes } from "../classes.ts";
import { KeyHint } from "../signs/KeyHint.tsx";
import { freeMenuLook, menuItemLook } from "./menu-look.ts";
import { useSurroundingOverlay } from "./overlay-layer.ts";

interface MenuAction {
  label: string;
  /** What the label leaves open, below it. */
  hint?: string;
  onSelect: () => void;
  icon?: LucideIcon;
  /** Keys that do the same, such as "Ctrl K". */
  keys?: string;
  /** Shows a tick when true, and keeps its place when false. */
  isChecked?: boolean;
  isDisabled?: boolean;
  /** Deletes or stops something. */
  isDangerous?: boolean;
}

interface Submenu {
  label: string;
  icon?: LucideIcon;
  entries: MenuEntry[];
}

/**
 * Has no tag field: `MenuEntries` tells the kinds apart by the keys "heading" and "entries", so an
 * action must carry neither.
 */
export type MenuEntry = MenuAction | Submenu | { heading: string } | "line";

interface MenuContext {
  /** Both kinds of menu are made of parts with the same names. */
  parts: typeof DropdownMenu | typeof ContextMenu;
  choose: (action: () => void) => void;
}

export function MenuEntries({ entries, ...menu }: MenuContext & { entries: MenuEntry[] }) {
  const { parts: Menu } = menu;
  // Worked out for each level, so icons in a submenu don't indent its parent. The key alone
  // counts: `icon: undefined` also makes the whole level keep the place free.
  const hasIcons = entries.some((entry) => typeof entry === "object" && "icon" in entry);

  return entries.map((entry, index) => {
    // This check has to come first, since `in` throws on a string. The index serves as key because
    // entries carry no id.
    if (entry === "line") return <Menu.Separator key={index} className="mx-2 my-1 h-px bg-line" />;
    if ("heading" in entry) {
      return (
        <Menu.Label key={index} className="caps px-2 pt-2 pb-1">
          {entry.heading}
        </Menu.Label>
      );
    }
    if ("entries" in entry) return <SubmenuItem key={index} {...menu} submenu={entry} hasIcons={hasIcons} />;
    // Whatever is neither line, heading nor submenu is an action.
    return <ActionItem key={index} {...menu} action={entry} hasIcons={hasIcons} />;
  });
}

function SubmenuItem({ submenu, hasIcons, ...menu }: MenuContext & { submenu: Submenu; hasIcons: boolean }) {
  const { parts: Menu } = menu;
  // The submenu has a portal of its own, so it needs the layer again to lie as high as its parent.
  const { layer } = useSurroundingOverlay();
  return (
    <Menu.Sub>
      <Menu.SubTrigger className={classes(menuItemLook, "data-[state=open]:bg-strong/8")}>
        <IconAndLabel {...submenu} hasIcons={hasIcons} />
        <ChevronRight aria-hidden className="-mr-1 text-soft" />
      </Menu.SubTrigger>
      <Menu.Portal>
        <Menu.SubContent
          data-overlay
          sideOffset={6}
          alignOffset={-5}
          collisionPadding={8}
          className={classes(layer, freeMenuLook)}
        >
          <MenuEntries {...menu} entries={submenu.entries} />
        </Menu.SubContent>
      </Menu.Portal>
    </Menu.Sub>
  );
}

function ActionItem({ parts: Menu, choose, action, hasIcons }: MenuContext & { action: MenuAction; hasIcons: boolean }) {
  const { isChecked, isDangerous, isDisabled, keys, onSelect } = action;
  const shared = {
    disabled: isDisabled,
    // The action goes through `choose` instead of running directly, so the menu's owner decides
    // when it runs.
    onSelect: () => choose(onSelect),
    className: classes(menuItemLook, isDangerous && "text-failed [&_.lucide]:text-failed"),
  };
  const content = (
    <>
      <IconAndLabel {...action} hasIcons={hasIcons} />
      {keys && <KeyHint keys={keys} />}
    </>
  );

  // Undefined and false differ: without `isChecked` it is a plain item, while false gives a
  // checkbox item whose tick is invisible but still takes up its width.
  if (isChecked === undefined) return <Menu.Item {...shared}>{content}</Menu.Item>;
  return (
    <Menu.CheckboxItem {...shared} checked={isChecked}>
      {content}
      <Check aria-hidden className={classes("text-accent", !isChecked && "invisible")} />
    </Menu.CheckboxItem>
  );
}

/** Labels line up: where one entry has an icon, the others keep its place free. */
function IconAndLabel({ icon: Icon, label, hint, hasIcons }: { icon?: LucideIcon; label: string; hint?: string; hasIcons: boolean }) {
  return (
    <>
      {Icon ? <Icon aria-hidden className="text-soft" /> : hasIcons && <span className="w-4" />}
      <span className="my-0.5 line-clamp-2 min-w-0 flex-1 wrap-anywhere">
        {label}
        {hint && <span className="block text-label text-soft">{hint}</span>}
      </span>
    </>
  );
}
