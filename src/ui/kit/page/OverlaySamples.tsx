/*
 * Shows what opens above the page: menus, popovers, tooltips, dialogs, sheets and toasts. A click
 * or a menu entry changes a piece of state, the overlay gets that as isOpen, and it asks to be
 * closed through onClose, which sets the state back. Actions with no real effect here answer with
 * a toast instead. The rename dialog is used by both the menu and the dialog samples, each with a
 * copy of its own.
 */
import { Archive, Copy, MessageSquare, MoreHorizontal, Pencil, Trash2 } from "lucide-react";
import { useState } from "react";
import { Button } from "../controls/Button.tsx";
import { IconButton } from "../controls/IconButton.tsx";
import { Field } from "../fields/Field.tsx";
import { Select } from "../fields/Select.tsx";
import { TextInput } from "../fields/TextInput.tsx";
import { ConfirmDialog } from "../overlays/ConfirmDialog.tsx";
import { ContextMenu } from "../overlays/ContextMenu.tsx";
import { Dialog } from "../overlays/Dialog.tsx";
import { Menu } from "../overlays/Menu.tsx";
import type { MenuEntry } from "../overlays/menu-entries.tsx";
import { Popover } from "../overlays/Popover.tsx";
import { Sheet } from "../overlays/Sheet.tsx";
import { showToast } from "../overlays/show-toast.ts";
import { TabbedDialog } from "../overlays/TabbedDialog.tsx";
import { Tooltip } from "../overlays/Tooltip.tsx";
import { Row, Sample } from "./Sample.tsx";
import { tones } from "./sample-tones.ts";

/**
 * Toasts need no state here, since showToast is a plain call. The undo function of the first toast
 * shows a second one, "Conversation restored.", in the tone "done". The other buttons come from
 * the shared list of tones and show each tone's meaning with a full stop added.
 */
export function OverlaySamples() {
  return (
    <>
      <MenuSamples />
      <DialogSamples />
      <Sample name="showToast" file="overlays/show-toast.ts" use="What just happened, above the composer. Offer to take it back instead of asking first.">
        <Row>
          <Button onClick={() => showToast("Conversation deleted.", { undo: () => showToast("Conversation restored.", { tone: "done" }) })}>
            With undo
          </Button>
          {tones.map(({ tone, meaning }) => (
            <Button key={tone} kind="quiet" onClick={() => showToast(`${meaning}.`, { tone })}>
              {tone}
            </Button>
          ))}
        </Row>
      </Sample>
    </>
  );
}

/**
 * One list of entries serves both menus and the context menu, so a change such as "Pinned" shows
 * in all three.
 */
function MenuSamples() {
  const [isPinned, setIsPinned] = useState(true);
  // Kept here and not in the menu: the dialog stands beside the menus in the markup, so it does
  // not depend on a menu that is still open.
  const [isRenaming, setIsRenaming] = useState(false);
  // Built again on each render, so that the tick and the handler of "Pinned" see the present
  // value. An entry is an action, a record with entries of its own for a submenu, a heading, or
  // the word "line" for a divider. The type annotation is needed because these shapes differ.
  const entries: MenuEntry[] = [
    { label: "Rename", icon: Pencil, keys: "F2", onSelect: () => setIsRenaming(true) },
    { label: "Copy link", icon: Copy, onSelect: () => showToast("Link copied.", { tone: "done" }) },
    {
      label: "Move to",
      icon: Archive,
      entries: [
        { heading: "Projects" },
        { label: "Shop", onSelect: () => showToast("Moved to Shop.") },
        { label: "Newsletter", onSelect: () => showToast("Moved to Newsletter.") },
      ],
    },
    { label: "Pinned", isChecked: isPinned, onSelect: () => setIsPinned(!isPinned) },
    { label: "Share", isDisabled: true, onSelect: () => {} },
    "line",
    { label: "Delete", icon: Trash2, isDangerous: true, onSelect: () => showToast("Deleted.") },
  ];
  // The popover's content is a function that receives close, so a button inside can shut it
  // without any state here. The dialog and the menus are given their parts as elements instead.
  return (
    <>
      <Sample name="Menu" file="overlays/Menu.tsx" use="Actions behind a button. Entries are plain records, which ContextMenu takes as well.">
        <Row>
          <Menu trigger={<Button>Conversation</Button>} entries={entries} />
          <Menu trigger={<IconButton icon={MoreHorizontal} label="More" />} entries={entries} />
        </Row>
        <ContextMenu entries={entries}>
          <button
            type="button"
            className="flex h-row items-center gap-2 rounded-control border border-dashed border-line-strong px-3 text-soft"
          >
            <MessageSquare aria-hidden />
            Right click here
          </button>
        </ContextMenu>
        <RenameDialog isOpen={isRenaming} onClose={() => setIsRenaming(false)} />
      </Sample>
      <Sample name="Popover" file="overlays/Popover.tsx" use="A few controls or facts that belong to a button.">
        <Row>
          <Popover label="Spending" trigger={<Button>0.42 € today</Button>}>
            {(close) => (
              <div className="flex flex-col gap-3">
                <p className="text-soft">31 replies, 210,000 tokens. The limit for a day is 5 €.</p>
                <Button className="self-end" onClick={close}>
                  Close
                </Button>
              </div>
            )}
          </Popover>
          <Tooltip text="Names what has no text, or the keys for it" keys="Ctrl Enter">
            <Button kind="quiet">Tooltip</Button>
          </Tooltip>
        </Row>
      </Sample>
    </>
  );
}

/**
 * The dialogs stay in the markup all the time and learn through isOpen whether to show. Each
 * compares the one shared value with its own name.
 */
function DialogSamples() {
  // One value rather than a flag for each overlay, so no two of them can be open at once. Null
  // means that all are closed. "sheet" and "sidebar" open the same Sheet and differ only in its
  // side: bottom or left.
  const [open, setOpen] = useState<"dialog" | "pages" | "confirm" | "sheet" | "sidebar" | null>(null);
  // Fits every overlay here, because closing whichever is open always means null.
  const close = () => setOpen(null);
  return (
    <>
      <Sample name="Dialog" file="overlays/Dialog.tsx" use="Takes the whole attention. Escape closes it, and the focus returns to where it was.">
        <Row>
          <Button onClick={() => setOpen("dialog")}>Open dialog</Button>
          <Button onClick={() => setOpen("confirm")}>Ask before deleting</Button>
        </Row>
        <RenameDialog isOpen={open === "dialog"} onClose={close} />
        <ConfirmDialog
          isOpen={open === "confirm"}
          title="Delete the bot “Scout”?"
          text="Its memory and its 12 tasks go with it. This can't be undone."
          confirmLabel="Delete bot"
          isDangerous
          onConfirm={() => showToast("Scout is gone.")}
          onClose={close}
        />
      </Sample>
      <Sample name="TabbedDialog" file="overlays/TabbedDialog.tsx" use="Several pages about one thing. It keeps its size and its tabs, whichever is open.">
        <Button onClick={() => setOpen("pages")}>Open pages</Button>
        <PagesDialog isOpen={open === "pages"} onClose={close} />
      </Sample>
      <Sample name="Sheet" file="overlays/Sheet.tsx" use="A pane over a phone's or tablet's screen.">
        <Row>
          <Button onClick={() => setOpen("sheet")}>From below</Button>
          <Button onClick={() => setOpen("sidebar")}>From the left</Button>
        </Row>
        <Sheet isOpen={open === "sheet" || open === "sidebar"} side={open === "sidebar" ? "left" : "bottom"} title="Details" onClose={close}>
          <p className="p-4 text-soft">Everything that has no room beside the chat.</p>
        </Sheet>
      </Sample>
    </>
  );
}

/**
 * The page is kept here and not in the dialog's parent. This component stays mounted while the
 * dialog is closed, so after closing on "Voice" it opens on "Voice" again.
 */
function PagesDialog({ isOpen, onClose }: { isOpen: boolean; onClose: () => void }) {
  // These two names are also the ids of the tabs below and the last word of the text, so a third
  // page needs a change in both the type and the tabs.
  const [page, setPage] = useState<"face" | "voice">("face");
  // The status has words only on the voice page, which shows the dialog with and without them.
  return (
    <TabbedDialog
      isOpen={isOpen}
      onClose={onClose}
      title="Face and voice"
      status={page === "voice" ? "It speaks with a new voice." : ""}
      tabs={[{ id: "face", label: "Face" }, { id: "voice", label: "Voice" }]}
      current={page}
      onChange={setPage}
    >
      <p className="text-soft">What belongs to its {page}.</p>
    </TabbedDialog>
  );
}

/**
 * Has no way to hand the new name back: Cancel and Rename both just call onClose. Whoever uses it
 * keeps isOpen and has to set it to false there, or the dialog stays.
 */
function RenameDialog({ isOpen, onClose }: { isOpen: boolean; onClose: () => void }) {
  // Lives as long as this component, which its users keep mounted, so typed text is still there
  // when the dialog opens again. The two places that use it don't share it.
  const [name, setName] = useState("Orders of this week");
  // Holds an option's value, not its label: "shop" stands for the entry that reads "Shop".
  const [project, setProject] = useState("shop");
  return (
    <Dialog
      isOpen={isOpen}
      onClose={onClose}
      title="Rename conversation"
      buttons={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button kind="primary" onClick={onClose}>
            Rename
          </Button>
        </>
      }
    >
      <div className="flex flex-col gap-4">
        <Field label="Name">
          <TextInput value={name} onChange={setName} />
        </Field>
        <Field label="Project">
          <Select
            options={[
              { value: "shop", label: "Shop" },
              { value: "newsletter", label: "Newsletter" },
            ]}
            value={project}
            onChange={setProject}
          />
        </Field>
      </div>
    </Dialog>
  );
}
