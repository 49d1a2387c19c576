import { Plus } from "lucide-react";
import { useState } from "react";
import { chatStore } from "#conversation/session/chat-store.ts";
import { frameLayout } from "../../frame/frame-layout.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { ScrollArea } from "../../kit/layout/ScrollArea.tsx";
import { ConfirmDialog } from "../../kit/overlays/ConfirmDialog.tsx";
import { ConversationEntry } from "./ConversationEntry.tsx";

interface ConversationListProps {
  onNewChat: () => void;
  onOpen: (sessionId: string) => void;
  onRename: (sessionId: string, title: string) => void;
  onDelete: (sessionId: string) => void;
}

const untitled = "Untitled conversation";

export function ConversationList({ onNewChat, onOpen, onRename, onDelete }: ConversationListProps) {
  const { sessions, activeSessionId, busySessionId } = useServiceState(chatStore);
  const [idToDelete, setIdToDelete] = useState<string | null>(null);
  const toDelete = sessions.find(({ id }) => id === idToDelete);
  const newestFirst = sessions.toSorted((one, other) => other.updatedAt - one.updatedAt);

  function openNewChat() {
    frameLayout.closeSidebarSheet();
    onNewChat();
  }

  return (
    <>
      <div className="p-2">
        <Button icon={Plus} className="w-full" onClick={openNewChat}>
          New chat
        </Button>
      </div>
      {sessions.length === 0 && <p className="m-auto p-3 text-soft">No conversations yet.</p>}
      <ScrollArea className={sessions.length === 0 ? "hidden" : "px-2 pb-2"}>
        <ul aria-label="Conversations" className="flex flex-col gap-px">
          {newestFirst.map((session) => (
            <ConversationEntry
              key={session.id}
              sessionId={session.id}
              title={session.title || untitled}
              company={session.companyName || session.projectName}
              isActive={session.id === activeSessionId}
              isBusy={session.id === busySessionId}
              onOpen={onOpen}
              onRename={onRename}
              onDelete={setIdToDelete}
            />
          ))}
        </ul>
      </ScrollArea>
      <ConfirmDialog
        isOpen={toDelete !== undefined}
        title="Delete this conversation?"
        text={`“${toDelete?.title || untitled}” and all its messages go. This can't be undone.`}
        confirmLabel="Delete"
        isDangerous
        onConfirm={() => toDelete && onDelete(toDelete.id)}
        onClose={() => setIdToDelete(null)}
      />
    </>
  );
}
