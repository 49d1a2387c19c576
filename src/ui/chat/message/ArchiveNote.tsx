import { Archive } from "lucide-react";
import type { ChatMessage } from "#conversation/session/chat-types.ts";

/** Stands where older messages went to the archive. */
export function ArchiveNote({ message: { coldArchivedCount, coldGoalSummary } }: { message: ChatMessage }) {
  return (
    <p className="flex items-center gap-3 text-soft before:h-px before:flex-1 before:bg-line after:h-px after:flex-1 after:bg-line">
      <span className="flex min-w-0 items-center gap-1.5" title={coldGoalSummary}>
        <Archive aria-hidden className="size-3.5" />
        {coldArchivedCount ? `${coldArchivedCount} older messages are in the archive` : "Older messages are in the archive"}
      </span>
    </p>
  );
}
