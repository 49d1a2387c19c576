import { MessageSquare, Pencil, Trash2, type LucideIcon } from "lucide-react";
import { memo } from "react";
import { withoutUnknownSign } from "../../bots/stage/bot-sign.ts";
import { classes } from "../../kit/classes.ts";
import { buttonKindLook, buttonLook } from "../../kit/controls/button-look.ts";
import { Spinner } from "../../kit/signs/Spinner.tsx";
import { StatusDot } from "../../kit/signs/StatusDot.tsx";
import type { ChatEntry } from "./chat-entries.ts";

interface ConversationEntryProps extends ChatEntry {
  isActive: boolean;
  /** The agent works in it. */
  isBusy: boolean;
  /** It was answered while the owner was in another chat. */
  isUnseen: boolean;
  /** The one that Tab reaches; the arrow keys lead on from there. */
  isTabStop: boolean;
  onOpen: (sessionId: string, messageId?: string) => void;
  onRename: (sessionId: string) => void;
  onDelete: (sessionId: string) => void;
}

/** Drawn again only when something of its own changes: the list hears of every word that streams in. */
export const ConversationEntry = memo(function ConversationEntry({
  id,
  title,
  note,
  messageId,
  isActive,
  isBusy,
  isUnseen,
  isTabStop,
  onOpen,
  onRename,
  onDelete,
}: ConversationEntryProps) {
  return (
    <li
      className={classes(
        "group/entry flex skip-out-of-view items-center rounded-control pr-1 transition-colors hover:bg-hover",
        "[contain-intrinsic-height:auto_var(--spacing-row)]",
        isActive && "bg-hover",
      )}
    >
      <button
        type="button"
        data-chat={id}
        aria-current={isActive || undefined}
        tabIndex={isTabStop ? 0 : -1}
        title={title}
        onClick={() => onOpen(id, messageId)}
        className="flex min-h-row min-w-0 flex-1 items-center gap-2 rounded-control py-1 pl-2 text-left -outline-offset-2"
      >
        <span className="min-w-0 flex-1">
          <span
            dir="auto"
            className={classes("block truncate text-start", isActive || isUnseen ? "font-medium" : "text-soft group-hover/entry:text-strong")}
          >
            {withoutUnknownSign(title)}
          </span>
          {note && <span className="block truncate text-label text-soft">{note}</span>}
        </span>
        {isBusy ? <Spinner />
          : isUnseen ? <StatusDot tone="done" label="New reply" />
          : isActive && <MessageSquare aria-hidden className="size-3.5 text-accent group-hover/entry:hidden pointer-coarse:hidden" />}
      </button>
      <span
        className={classes(
          // Tab reaches nothing that shows only while the entry still has the focus.
          isTabStop
            ? "sr-only flex group-hover/entry:not-sr-only group-has-focus-visible/entry:not-sr-only"
            : "hidden group-hover/entry:flex",
          // A finger points at nothing before it presses.
          isActive && (isTabStop ? "pointer-coarse:not-sr-only" : "pointer-coarse:flex"),
        )}
      >
        <EntryButton icon={Pencil} label="Rename" onClick={() => onRename(id)} />
        <EntryButton icon={Trash2} label="Delete" onClick={() => onDelete(id)} />
      </span>
    </li>
  );
});

/** Without the kit's tooltip, which hundreds of entries would pay for. */
function EntryButton({ icon: Icon, label, onClick }: { icon: LucideIcon; label: string; onClick: () => void }) {
  return (
    <button
      type="button"
      aria-label={label}
      title={label}
      onClick={onClick}
      className={classes(buttonLook, buttonKindLook.quiet, "size-control-small rounded-[7px] pointer-coarse:size-control")}
    >
      <Icon aria-hidden />
    </button>
  );
}
