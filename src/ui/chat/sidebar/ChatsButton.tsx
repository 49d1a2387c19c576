import type { LucideIcon } from "lucide-react";
import { frameLayout } from "../../frame/frame-layout.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { unseenReplies } from "./unseen-replies.ts";

/** Opens the list of chats. While that is hidden, a dot tells that one of them has a new reply. */
export function ChatsButton({ icon, label }: { icon: LucideIcon; label: string }) {
  const hasUnseen = useServiceState(unseenReplies, (chats) => chats.length > 0);
  return (
    <span className="relative">
      <IconButton icon={icon} label={hasUnseen ? `${label} (new reply)` : label} onClick={frameLayout.openSidebar} />
      {hasUnseen && (
        <span data-tone="done" className="pointer-events-none absolute top-0.5 right-0.5 size-2.5 rounded-full border-2 border-pane bg-tone" />
      )}
    </span>
  );
}
