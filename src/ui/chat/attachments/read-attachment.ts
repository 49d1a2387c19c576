/*
 * Turns a chosen file into a chat attachment: it settles the kind, hands the file to the reader
 * for that kind, and merges the result with an id, name, type and size. A reader gives an address
 * to show the file by and, where it finds words, text for the model. Up to 29,360,128 bytes the
 * address from addressOf is a data URL; beyond that it is an object URL, which dies with the page.
 * Storing runs through uploadAttachmentMedia, which gives an empty object when nothing was stored,
 * so the address made here then stands alone.
 */
import { createId } from "#common/ids.ts";
import { longestAttachedText } from "#common/attachment-limits.ts";
import { isEnvFile } from "#common/projects/env-files.ts";
import { hideEnvSecrets } from "#common/projects/env-secrets.ts";
import { hideSecrets } from "#common/projects/secrets/hidden-secrets.ts";
import { decodeText } from "#common/text/decode-text.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import { toDataUrl } from "#platform/data-url.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { kindOfFile } from "./file-kind.ts";
import { extractPdfTextFallback } from "./pdf-text.ts";
import { uploadAttachmentMedia, type Transfer } from "./upload-media.ts";
import { extractVideoKeyframes } from "./video-keyframes.ts";

/** Reading more than this whole would bring the window down. */
const mostBytesInMemory = 29_360_128;
/**
 * Counted before percent-encoding, so the address can grow longer than this: one space becomes the
 * three characters %20.
 */
const mostTextInAddress = 250_000;

type Content = Omit<ChatAttachment, "id" | "name" | "mimeType" | "kind" | "sizeBytes">;
type Reader = (file: File, transfer: Transfer) => Promise<Content>;

/** Rejects for what can't be read, or would be nothing to anybody. */
export async function readAttachment(chosen: File, transfer: Transfer): Promise<ChatAttachment> {
  // The agent itself reads such files without their secrets as well.
  const file = isEnvFile(chosen.name) ? new File([hideEnvSecrets(await chosen.text())], chosen.name, { type: chosen.type }) : chosen;
  // This check goes first, so that a .ts source with a video/ type reaches the text reader
  // whatever kindOfFile would make of it.
  const { kind, mimeType } = (await isTypeScript(file)) ? ({ kind: "text", mimeType: "text/typescript" } as const) : kindOfFile(file);
  const content = await readers[kind](file, transfer);
  // For an env file this is the size of the copy without secrets, which is also what was stored.
  return { id: createId("att"), name: file.name, mimeType, kind, sizeBytes: file.size, ...content };
}

/** Most systems take "cart.ts" for a film. In one, the first packet already holds zeros. */
async function isTypeScript(file: File): Promise<boolean> {
  if (!file.type.startsWith("video/") || !/\.[cm]?ts$/i.test(file.name)) return false;
  // A packet has 188 bytes, so 1000 bytes cover the first five. An empty file holds no zero either
  // and passes for TypeScript.
  return !new Uint8Array(await file.slice(0, 1000).arrayBuffer()).includes(0);
}

const readers: Record<ChatAttachment["kind"], Reader> = {
  async image(file, transfer) {
    const address = await addressOf(file);
    const picture = new Image();
    picture.src = address;
    // Some cameras' formats, and files that are no pictures at all.
    await picture.decode();
    // Comes after decode, so a picture that can't be shown rejects before anything is stored.
    return storeMedia(file, address, transfer);
  },
  async audio(file, transfer) {
    const address = await addressOf(file);
    // All three run side by side, and one rejection rejects the whole. The count of 0 asks for the
    // length alone.
    const [media, { durationSec }, words] = await Promise.all([
      storeMedia(file, address, transfer), extractVideoKeyframes(file, 0), readSpeech(file),
    ]);
    return { ...media, durationSec, ...words };
  },
  async video(file, transfer) {
    // With neither address nor text, saveByCall declines, and the film is sent straight from the
    // disk.
    const [stored, frames, words] = await Promise.all([
      uploadAttachmentMedia(file, undefined, undefined, transfer), extractVideoKeyframes(file), readSpeech(file),
    ]);
    // addressOf runs only without a mediaUrl, which spares a stored film from being read whole
    // into memory.
    return { dataUrl: stored.mediaUrl ?? (await addressOf(file)), ...stored, ...frames, ...words };
  },
  async pdf(file, transfer) {
    const media = await storeMedia(file, await addressOf(file), transfer);
    // Has to wait for the storing, because readPdfText prefers the stored file's path.
    const text = await readPdfText(file, media);
    return { ...media, ...(text && { extractedText: hideSecrets(file.name, text) }) };
  },
  async text(file, transfer) {
    // No character takes more than four bytes.
    const mostBytes = mostTextInAddress * 4;
    // 250,000 characters make at most 1,000,000 bytes. A larger file is read only that far, and
    // the cut may fall inside a character.
    const isBeginning = file.size > mostBytes;
    const text = decodeText(new Uint8Array(await file.slice(0, mostBytes).arrayBuffer()), { isBeginning });
    const stored = await uploadAttachmentMedia(file, undefined, isBeginning ? undefined : text, transfer);
    // A zero character means that this is no plain text, so readOfficeFile tries it. If that finds
    // no words, the attachment gets no extractedText.
    const isOffice = text.includes("\0");
    const words = isOffice ? await readOfficeFile(file) : text;
    const beginning = encodeURIComponent(firstCharacters(words ?? text, mostTextInAddress));
    return {
      dataUrl: stored.mediaUrl ?? `data:text/plain;charset=utf-8,${beginning}`,
      ...stored,
      // The model reads this. The file itself stays whole, to be copied or sent on.
      ...(words !== null && { extractedText: firstCharacters(hideSecrets(file.name, words), longestAttachedText) }),
    };
  },
};

/** Null for programs, archives and the like, which would only be a costly riddle to the model. */
async function readOfficeFile(file: File): Promise<string | null> {
  if (file.size > mostBytesInMemory) return null;
  const { readOfficeText } = await import("#platform/documents/office-text.ts");
  return readOfficeText(new Uint8Array(await file.arrayBuffer())) || null;
}

async function storeMedia(file: File, address: string, transfer: Transfer): Promise<Content> {
  const stored = await uploadAttachmentMedia(file, address.startsWith("data:") ? address : undefined, undefined, transfer);
  // Unlike for a film, dataUrl stays the local address even when the file is stored.
  return { dataUrl: address, ...stored };
}

async function readSpeech(file: File): Promise<Pick<Content, "extractedText">> {
  const words = await botVoiceEngine.transcribeAudioFileOrBuffer(file);
  return words ? { extractedText: words } : {};
}

async function readPdfText(file: File, { dataUrl, filePath }: Content): Promise<string> {
  const isInMemory = file.size <= mostBytesInMemory;
  // A path serves for any size. Without one the data URL goes along, but not for a file over the
  // limit, whose dataUrl is an object URL.
  const document = filePath ? { filePath } : { dataUrl: isInMemory ? dataUrl : undefined };
  const read = await getShellBridge()?.extractPdfText?.(document).catch(() => null);
  // No shell, a failed call and an empty text all end here. Over the limit the answer is an empty
  // string, and the PDF has no text.
  return read?.text || (isInMemory ? extractPdfTextFallback(file) : "");
}

function addressOf(file: File): Promise<string> | string {
  return file.size > mostBytesInMemory ? URL.createObjectURL(file) : toDataUrl(file);
}
