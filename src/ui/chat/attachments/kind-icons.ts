/*
 * Gives each kind of attachment its icon; the Record type makes a missing kind a type error.
 */
import { File, FileAudio, FileImage, FileText, FileVideo, type LucideIcon } from "lucide-react";
import type { AttachmentKind } from "#conversation/session/chat-attachment.ts";

export const kindIcons: Record<AttachmentKind, LucideIcon> = {
  image: FileImage,
  audio: FileAudio,
  video: FileVideo,
  pdf: FileText,
  text: File,
};
