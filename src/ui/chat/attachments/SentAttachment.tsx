/*
 * Shows one file of a sent message. The address is looked up first, and until it is known the
 * caller's placeholder stands in. Then the kind decides: pictures and sound appear in place, while
 * videos and documents get a card that opens a dialog. A file that has no address, or whose player
 * reports a failure, ends as a card that says so.
 */
import { FileX } from "lucide-react";
import { useState, type ReactNode } from "react";
import type { AttachmentKind, ChatAttachment } from "#conversation/session/chat-attachment.ts";
import { Dialog } from "../../kit/overlays/Dialog.tsx";
import { DocumentDialog } from "../media/documents/DocumentDialog.tsx";
import type { MediaType } from "../media/media-type.ts";
import { MediaCard } from "../media/MediaCard.tsx";
import { Picture } from "../media/players/Picture.tsx";
import { VideoPlayer } from "../media/players/VideoPlayer.tsx";
import { useMediaAddress } from "../media/use-media-address.ts";
import { attachmentSource } from "./attachment-source.ts";
import { formatBytes } from "./format-bytes.ts";
import { kindIcons } from "./kind-icons.ts";
import { SentAudio } from "./SentAudio.tsx";

/**
 * Plain text has no media type of its own here and goes as "file".
 */
const mediaTypes: Record<AttachmentKind, MediaType> = { image: "image", audio: "audio", video: "video", pdf: "pdf", text: "file" };

interface SentAttachmentProps {
  attachment: ChatAttachment;
  /** Shown until its address is known. */
  room: ReactNode;
}

/** A file of a message: pictures and sound at once, everything else as a card that opens it. */
export function SentAttachment({ attachment, room }: SentAttachmentProps) {
  const { name, kind, sizeBytes, keyframes = [] } = attachment;
  // A hook has to run on every render, so a file without a source passes an empty address instead
  // of returning early.
  const media = useMediaAddress(mediaTypes[kind], attachmentSource(attachment) ?? "", name);
  const [isOpen, setIsOpen] = useState(false);
  // Stays true as long as this component is mounted: a failed file isn't tried again.
  const [hasFailed, setHasFailed] = useState(false);
  if (media.state === "waiting") return room;
  if (media.state !== "ready") return <MediaCard icon={FileX} title={name} note="No longer kept" />;
  if (hasFailed) return <MediaCard icon={FileX} title={name} note="Gone, or can’t be shown here" />;

  const player = { address: media.address, title: name, onFail: () => setHasFailed(true) };
  if (kind === "image") return <Picture {...player} className="max-h-36" />;
  if (kind === "audio") return <SentAudio attachment={attachment} {...player} />;
  // Shared by both dialogs, since only one of them is rendered for a given kind.
  const dialog = { isOpen, onClose: () => setIsOpen(false) };
  return (
    <>
      <MediaCard
        icon={kindIcons[kind]}
        thumbnail={keyframes[0]}
        title={name}
        note={formatBytes(sizeBytes)}
        onOpen={() => setIsOpen(true)}
      />
      {kind === "video" ? (
        <Dialog {...dialog} title={name} size="wide">
          <VideoPlayer {...player} />
        </Dialog>
      ) : (
        <DocumentDialog {...dialog} kind={kind === "pdf" ? "pdf" : "file"} address={media.address} fileName={name} />
      )}
    </>
  );
}
