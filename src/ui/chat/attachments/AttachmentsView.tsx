/*
 * Lists a message's attachments and loads the code that shows them only when there are some. Each
 * one waits behind its own placeholder, so one doesn't hold back the others.
 */
import { Suspense } from "react";
import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import { lazyPart } from "../../kit/lazy-part.ts";
import { Skeleton } from "../../kit/signs/Skeleton.tsx";

const SentAttachment = lazyPart(() => import("./SentAttachment.tsx").then((module) => module.SentAttachment));

/** The files that were sent with a message. */
export function AttachmentsView({ attachments }: { attachments: readonly ChatAttachment[] }) {
  if (attachments.length === 0) return null;
  return (
    <ul aria-label="Attachments" className="flex max-w-[75%] flex-wrap items-end justify-end gap-2 max-tablet:max-w-[88%]">
      {attachments.map((attachment) => {
        // Used twice, while the code loads and while the address is looked up, so that nothing
        // jumps between the two.
        const room = <Skeleton className={attachment.kind === "image" ? "h-36 w-48" : "h-11 w-48"} />;
        return (
          <li key={attachment.id} className="flex max-w-full min-w-0">
            <Suspense fallback={room}>
              <SentAttachment attachment={attachment} room={room} />
            </Suspense>
          </li>
        );
      })}
    </ul>
  );
}
