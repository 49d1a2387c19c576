/*
 * Offers a button to the chat a message was routed to, and follows the chat store so that the
 * button disappears when that chat is removed.
 */
import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { chooseConversation } from "../sidebar/choose-conversation.ts";

/** Leads to the other company's chat, where the owner's note or task has gone. */
export function RoutedChat({ message: { routedToSessionId = "", routedToCompanyName } }: { message: ChatMessage }) {
  // A receipt without a target id looks for an empty one. The selector returns a boolean, not the
  // session itself.
  const isThere = useServiceState(chatStore, () => findSession(routedToSessionId) !== undefined);
  if (!isThere) return null;
  return (
    <Button size="small" className="self-start" onClick={() => chooseConversation(routedToSessionId)}>
      {`Open ${routedToCompanyName}'s chat`}
    </Button>
  );
}
