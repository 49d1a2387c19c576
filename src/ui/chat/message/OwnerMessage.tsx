/*
 * Draws a message from the owner's side: attachments on top, then the text with its footer beside
 * it, then the background steps folded away. prepareMessageContent splits the raw message into the
 * visible words and those steps, and the copy button gets the visible words only.
 */
import { prepareMessageContent } from "#conversation/reply/message-content.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { saidIn } from "#conversation/session/owners-words.ts";
import { AttachmentsView } from "../attachments/AttachmentsView.tsx";
import { FoldedLines } from "./Fold.tsx";
import { MessageFooter } from "./MessageFooter.tsx";
import { OwnersText } from "./OwnersText.tsx";

export function OwnerMessage({ message }: { message: ChatMessage }) {
  const { displayLabel, attachments = [], timestamp, ownersWords, hasTyped } = message;
  // He has pressed a button, such as "Save and sign in": the studio says what came of it, and no word is his.
  const isNote = displayLabel !== undefined && ownersWords === "continue" && !hasTyped;
  // A display label wins over what was said, even an empty one, since only a missing label falls
  // through to saidIn.
  const { visibleContent, backgroundSteps, pillSummaryLabel } = prepareMessageContent(
    displayLabel ?? saidIn(message),
    message.backgroundSteps,
    "user",
  );
  // The group name lets the footer appear on hover or focus anywhere in the message. With a coarse
  // pointer the footer is hidden altogether.
  return (
    <article data-message={message.id} className="group/message flex flex-col items-end gap-1.5">
      <h2 className="sr-only">You</h2>
      <AttachmentsView attachments={attachments} />
      <div className="flex w-full items-center justify-end gap-2">
        <MessageFooter timestamp={timestamp} text={visibleContent} isBesideText className="pointer-coarse:hidden" />
        {isNote ? <p className="text-control text-soft">{visibleContent}</p> : <OwnersText text={visibleContent} />}
      </div>
      <FoldedLines summary={pillSummaryLabel} lines={backgroundSteps} />
    </article>
  );
}
