import { useEffect, useRef } from "react";
import type { ChatMessage } from "#conversation/session/chat-types.ts";

const heardAfterMs = 20_000;

/**
 * Reads a reply to those who can't see it, paragraph by paragraph as each is finished: the text on
 * screen changes too often to be followed.
 */
export function ReplyAnnouncer({ message }: { message: ChatMessage | undefined }) {
  const region = useRef<HTMLDivElement>(null);
  // What stood there when the chat was opened is not news.
  const told = useRef({ id: message?.id, text: message?.isStreaming ? "" : (message?.content ?? "") });

  useEffect(() => {
    if (message?.role !== "assistant") return;
    const { id, content, isStreaming } = message;
    const isNew = id !== told.current.id;
    const start = isNew ? 0 : commonLength(content, told.current.text);
    const end = isStreaming ? content.lastIndexOf("\n\n") : content.length;
    if (end <= start) return;
    // A long reply has hundreds of paragraphs: only what is new touches the page.
    const paragraph = document.createElement("p");
    paragraph.textContent = content
      .slice(start, end)
      .replace(/\[([^\]]*)\]\([^)\s]*\)/g, "$1")
      .replace(/[*_`#>|~]+|-{3,}/g, " ");
    if (isNew) region.current?.replaceChildren();
    region.current?.append(paragraph);
    // Whoever reads on beyond the messages would find it all a second time.
    setTimeout(() => paragraph.remove(), heardAfterMs);
    told.current = { id, text: content.slice(0, end) };
  }, [message]);

  return <div ref={region} aria-live="polite" aria-relevant="additions" className="sr-only" />;
}

function commonLength(one: string, other: string): number {
  if (one.startsWith(other)) return other.length;
  let length = 0;
  while (length < one.length && one[length] === other[length]) length += 1;
  return length;
}
