/*
 * Lists the messages that still wait to be delivered, as far as they belong to the chat on screen.
 * Each row keeps its own timer and stays invisible until that has run out, so quick deliveries
 * don't flicker.
 */
import { useEffect, useState } from "react";
import { chatStore } from "#conversation/session/chat-store.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { Spinner } from "../../../kit/signs/Spinner.tsx";
import { outgoingMessages } from "./outgoing-messages.ts";

/** Most are gone before anybody could read this. */
const noticeableMs = 400;

/** What left the text field and isn't in the chat yet. */
export function OutgoingMessages({ sessionId }: { sessionId: string }) {
  // An empty sessionId marks a message sent before the chats were loaded; it shows in whichever
  // chat is open.
  const messages = useServiceState(outgoingMessages, (all) =>
    all.filter((message) => !message.sessionId || message.sessionId === sessionId));
  return messages.map(({ id, label }) => <OutgoingMessage key={id} label={label} />);
}

function OutgoingMessage({ label }: { label: string }) {
  const [isSlow, setIsSlow] = useState(false);
  const reason = useServiceState(chatStore, ({ isLoading }) => (isLoading ? "Opening your conversations" : "Reading its context"));
  // A message delivered after 150 ms unmounts its row, and the cleanup stops the timer before
  // anything was drawn. The empty list of dependencies keeps a new label or reason from starting
  // the wait again.
  useEffect(() => {
    const timer = setTimeout(() => setIsSlow(true), noticeableMs);
    return () => clearTimeout(timer);
  }, []);
  if (!isSlow) return null;
  return (
    <div className="flex items-center gap-2 rounded-control border border-line bg-raised px-3 py-1.5 text-soft">
      <Spinner label={reason} />
      <span className="min-w-0 flex-1 truncate">{label}</span>
      <span className="shrink-0 text-label">{reason}</span>
    </div>
  );
}
