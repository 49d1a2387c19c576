import { createId } from "#common/ids.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import { changeDraft } from "#conversation/session/composer-draft.ts";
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
    }
    changeDraft(({ filesBeingRead }) => ({ filesBeingRead: Math.max(0, filesBeingRead - 1) }));
  }
}

async function readAttachment(file: File): Promise<ChatAttachment> {
  const { kind, mimeType } = kindOfFile(file);
  const content = kind === "text" ? await readText(file) : await readMedia(file, kind);
  return { id: createId("att"), name: file.name, mimeType, kind, sizeBytes: file.size, ...content };
}

async function readMedia(file: File, kind: Exclude<ChatAttachment["kind"], "text">): Promise<Content> {
  const dataUrl = file.size <= mostBytesInMemory ? await readDataUrl(file) : undefined;
  const address = dataUrl ?? URL.createObjectURL(file);
  const [stored, found] = await Promise.all([
    uploadAttachmentMedia(file, dataUrl),
    kind === "video" ? extractVideoKeyframes(file) : kind === "pdf" ? readPdf(file) : undefined,
  ]);
  return { dataUrl: (kind === "video" && stored.mediaUrl) || address, ...stored, ...found };
}

async function readPdf(file: File): Promise<Content> {
  const text = file.size <= mostBytesInMemory ? await extractPdfTextFallback(file) : "";
  return { extractedText: text || `[PDF Document attached: ${file.name} (${Math.round(file.size / 1024)} KB)]` };
}

async function readText(file: File): Promise<Content> {
  const isWhole = file.size <= mostBytesInMemory;
  // No character takes more than four bytes.
  const text = await (isWhole ? file : file.slice(0, mostTextInAddress * 4)).text();
  const stored = await uploadAttachmentMedia(file, undefined, isWhole ? text : undefined);
  const beginning = encodeURIComponent(firstCharacters(text, mostTextInAddress));
  return {
    dataUrl: stored.mediaUrl ?? `data:text/plain;charset=utf-8,${beginning}`,
    ...stored,
    extractedText: firstCharacters(text, mostTextForModel),
  };
}

function readDataUrl(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });
}
