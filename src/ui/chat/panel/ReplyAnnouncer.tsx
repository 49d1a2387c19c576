import { useState } from "react";
import type { ChatMessage } from "#conversation/session/chat-types.ts";

/**
 * Reads a reply to those who can't see it, paragraph by paragraph as each is finished: the text on
 * screen changes too often to be followed.
 */
export function ReplyAnnouncer({ message }: { message: ChatMessage | undefined }) {
  // What stood there when the chat was opened is not news.
  const [firstId] = useState(message?.isStreaming ? undefined : message?.id);
  const isNews = message?.role === "assistant" && message.id !== firstId;
  const paragraphs = isNews ? message.content.split(/\n\s*\n/) : [];
  const finished = message?.isStreaming ? paragraphs.slice(0, -1) : paragraphs;
  return (
    <div aria-live="polite" aria-relevant="additions" className="sr-only">
      {finished.map((paragraph, index) => (
        <p key={`${message?.id} ${index}`}>{paragraph.replace(/[*_`#>|~]+/g, " ")}</p>
      ))}
    </div>
  );
}
