export type AttachmentKind = "image" | "audio" | "video" | "pdf" | "text";

/** A file that the owner sent with a message. */
export interface ChatAttachment {
  id: string;
  name: string;
  mimeType: string;
  kind: AttachmentKind;
  sizeBytes: number;
  /** Missing after a reload when the file was too large to keep: then `mediaUrl` may still have it. */
  dataUrl?: string;
  mediaUrl?: string;
  filePath?: string;
  /** Transcript, text of a document, or the beginning of a text file. Of a picture, what another model sees in it. */
  extractedText?: string;
  /** Of a video: a few pictures as data addresses. */
  keyframes?: string[];
  durationSec?: number;
}
