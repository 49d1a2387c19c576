/*
 * Shows an attachment of the draft as a card with a button that removes it. The note is put
 * together from the kind, the number of frames and, for documents, whether text was found.
 */
import { X } from "lucide-react";
import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { MediaCard } from "../media/MediaCard.tsx";
import { kindIcons } from "./kind-icons.ts";

/** A file that goes with the next message. */
export function AttachmentChip({ attachment, onRemove }: { attachment: ChatAttachment; onRemove: () => void }) {
  const { name, kind, keyframes = [], extractedText } = attachment;
  const isDocument = kind === "pdf" || kind === "text";
  // False without frames, which React leaves out; with three it reads " • 3 frames".
  const frames = keyframes.length > 0 && ` • ${keyframes.length} frames`;
  return (
    <MediaCard
      icon={kindIcons[kind]}
      thumbnail={kind === "image" ? attachment.dataUrl : keyframes[0]}
      title={name}
      note={
        <>
          {kind.toUpperCase()}
          {frames}
          {extractedText ? " • Ready" : isDocument && " • No text in it that can be read"}
        </>
      }
    >
      <IconButton icon={X} label="Remove attachment" size="small" onClick={onRemove} />
    </MediaCard>
  );
}
