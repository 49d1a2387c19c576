import { createId } from "#common/ids.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import { changeDraft } from "#conversation/session/composer-draft.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { kindOfFile } from "./file-kind.ts";
import { extractPdfTextFallback } from "./pdf-text.ts";
import { uploadAttachmentMedia } from "./upload-media.ts";
import { extractVideoKeyframes } from "./video-keyframes.ts";

/** Reading more than this whole would bring the window down. */
const mostBytesInMemory = 29_360_128;
const mostTextInAddress = 250_000;
const mostTextForModel = 65_000;

type Content = Omit<ChatAttachment, "id" | "name" | "mimeType" | "kind" | "sizeBytes">;

/** Turns files into attachments of the composer, each as soon as it is ready. */
export async function ingestComposerFiles(files: readonly File[]): Promise<void> {
  changeDraft(({ filesBeingRead }) => ({ filesBeingRead: filesBeingRead + files.length }));
  for (const file of files) {
    try {
      const attachment = await readAttachment(file);
      changeDraft(({ attachments }) => ({ attachments: [...attachments, attachment] }));
    } catch (error) {
      console.error("Failed to ingest dropped file:", file.name, error);
      showToast(`“${file.name}” can’t be read. Folders can’t be attached, only files.`, { tone: "failed" });
    }
    changeDraft(({ filesBeingRead }) => ({ filesBeingRead: Math.max(0, filesBeingRead - 1) }));
  }
}

async function readAttachment(file: File): Promise<ChatAttachment> {
  const { kind, mimeType } = kindOfFile(file);
  const content = await readers[kind](file);
  return { id: createId("att"), name: file.name, mimeType, kind, sizeBytes: file.size, ...content };
}

const readers: Record<ChatAttachment["kind"], (file: File) => Promise<Content>> = {
  image: readMedia,
  audio: readMedia,
  async video(file) {
    const [stored, frames] = await Promise.all([uploadAttachmentMedia(file), extractVideoKeyframes(file)]);
    return { dataUrl: stored.mediaUrl ?? (await addressOf(file)), ...stored, ...frames };
  },
  async pdf(file) {
    const media = await readMedia(file);
    const text = (await readPdfText(file, media)) || `[PDF Document attached: ${file.name} (${Math.round(file.size / 1024)} KB)]`;
    return { ...media, extractedText: text };
  },
  async text(file) {
    // No character takes more than four bytes.
    const mostBytes = mostTextInAddress * 4;
    const text = await file.slice(0, mostBytes).text();
    const stored = await uploadAttachmentMedia(file, undefined, file.size <= mostBytes ? text : undefined);
    const beginning = encodeURIComponent(firstCharacters(text, mostTextInAddress));
    return {
      dataUrl: stored.mediaUrl ?? `data:text/plain;charset=utf-8,${beginning}`,
      ...stored,
      // Programs, archives and the like would only be a costly riddle to the model.
      ...(!text.includes("\0") && { extractedText: firstCharacters(text, mostTextForModel) }),
    };
  },
};

async function readMedia(file: File): Promise<Content> {
  const address = await addressOf(file);
  const stored = await uploadAttachmentMedia(file, address.startsWith("data:") ? address : undefined);
  return { dataUrl: address, ...stored };
}

async function readPdfText(file: File, { dataUrl, filePath }: Content): Promise<string> {
  const isInMemory = file.size <= mostBytesInMemory;
  const document = filePath ? { filePath } : { dataUrl: isInMemory ? dataUrl : undefined };
  const read = await getShellBridge()?.extractPdfText?.(document).catch(() => null);
  return read?.text || (isInMemory ? extractPdfTextFallback(file) : "");
}

function addressOf(file: File): Promise<string> | string {
  if (file.size > mostBytesInMemory) return URL.createObjectURL(file);
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });
}
