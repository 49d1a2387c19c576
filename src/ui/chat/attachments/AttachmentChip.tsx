import { File, FileAudio, FileImage, FileText, FileVideo, X, type LucideIcon } from "lucide-react";
import type { AttachmentKind, ChatAttachment } from "#conversation/session/chat-attachment.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";

const icons: Record<AttachmentKind, LucideIcon> = {
  image: FileImage,
  audio: FileAudio,
  video: FileVideo,
  pdf: FileText,
  text: File,
};

interface AttachmentChipProps {
  attachment: ChatAttachment;
  /** Only in the composer. */
  onRemove?: () => void;
}

export function AttachmentChip({ attachment, onRemove }: AttachmentChipProps) {
  const { name, kind, keyframes = [], extractedText } = attachment;
  const thumbnail = kind === "image" ? attachment.dataUrl : keyframes[0];
  const Icon = icons[kind];
  return (
    <div className="flex h-11 max-w-60 items-center gap-2.5 rounded-control border border-line bg-hover pr-1 pl-1">
      {thumbnail ? (
        <img src={thumbnail} alt="" className="size-9 shrink-0 rounded-inner object-cover" />
      ) : (
        <span className="flex size-9 shrink-0 items-center justify-center rounded-inner bg-press text-soft">
          <Icon aria-hidden />
        </span>
      )}
      <div className="min-w-0 flex-1 pr-1.5 leading-4">
        <p title={name} className="truncate">
          {name}
        </p>
        <p className="truncate text-label text-soft">
          {kind.toUpperCase()}
          {keyframes.length > 0 && ` • ${keyframes.length} frames`}
          {extractedText && " • Ready"}
        </p>
      </div>
      {onRemove && <IconButton icon={X} label="Remove attachment" size="small" onClick={onRemove} />}
    </div>
  );
}
