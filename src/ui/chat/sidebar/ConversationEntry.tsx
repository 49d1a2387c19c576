import { MessageSquare, Pencil, Trash2 } from "lucide-react";
import { memo, useRef, useState } from "react";
import { frameLayout } from "../../frame/frame-layout.ts";
import { classes } from "../../kit/classes.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { Spinner } from "../../kit/signs/Spinner.tsx";
import { RenameField } from "./RenameField.tsx";

interface ConversationEntryProps {
  sessionId: string;
  title: string;
  company?: string;
  isActive: boolean;
  /** The agent works in it. */
  isBusy: boolean;
  onOpen: (sessionId: string) => void;
  onRename: (sessionId: string, title: string) => void;
  onDelete: (sessionId: string) => void;
}

/** Drawn again only when something of its own changes: the list hears of every word that streams in. */
export const ConversationEntry = memo(function ConversationEntry({
  sessionId,
  title,
  company,
  isActive,
  isBusy,
  onOpen,
  onRename,
  onDelete,
}: ConversationEntryProps) {
  const [isRenaming, setIsRenaming] = useState(false);
  const entry = useRef<HTMLButtonElement>(null);

  function open() {
    frameLayout.closeSidebarSheet();
    onOpen(sessionId);
  }

  function endRenaming(newTitle?: string) {
    setIsRenaming(false);
    if (newTitle) onRename(sessionId, newTitle);
    // The entry comes back with the next drawing.
    requestAnimationFrame(() => entry.current?.focus());
  }

  function askToDelete() {
    // The focus returns here afterwards, and these buttons show only around it.
    entry.current?.focus();
    onDelete(sessionId);
  }

  if (isRenaming) {
    return (
      <li>
        <RenameField title={title} onDone={endRenaming} />
      </li>
    );
  }
  return (
    <li
      className={classes(
        "group/entry flex items-center rounded-control pr-1 transition-colors hover:bg-hover",
        isActive && "bg-hover",
      )}
    >
      <button
        ref={entry}
        type="button"
        aria-current={isActive || undefined}
        title={title}
        onClick={open}
        className="flex min-h-row min-w-0 flex-1 items-center gap-2 rounded-control py-1 pl-2 text-left -outline-offset-2"
      >
        {isBusy ? <Spinner /> : <MessageSquare aria-hidden className={isActive ? "text-accent" : "text-soft"} />}
        <span className="min-w-0 flex-1">
          <span className={classes("block truncate", isActive ? "font-medium" : "text-soft group-hover/entry:text-strong")}>
            {title}
          </span>
          {company && <span className="block truncate text-label text-soft">{company}</span>}
        </span>
      </button>
      <span className={classes("hidden group-focus-within/entry:flex group-hover/entry:flex", isActive && "pointer-coarse:flex")}>
        <IconButton icon={Pencil} label="Rename" size="small" onClick={() => setIsRenaming(true)} />
        <IconButton icon={Trash2} label="Delete" size="small" onClick={askToDelete} />
      </span>
    </li>
  );
});
