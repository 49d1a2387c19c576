import { largestPrompt, type PromptRequest } from "#common/fleet/door-protocol.ts";
import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import { compressImageToWebp } from "#models/home-base/compress-image.ts";

/** A phone's photo has several megabytes, and no model sees more of it than this. */
const largestPicture = 1_000_000;
const longestEdge = 2048;
const roomForText = 1_000_000;

/** What another device gets of the files that go with a prompt. Rejects with what the owner should know where one can't be sent. */
export async function asSentFiles(attachments: readonly ChatAttachment[]): Promise<NonNullable<PromptRequest["attachments"]>> {
  const files = await Promise.all(attachments.map(async ({ filePath: _path, mediaUrl: _url, ...file }) => {
    const { kind, name, dataUrl = "", extractedText, keyframes } = file;
    if (!dataUrl && !extractedText && !keyframes) throw new Error(`“${name}” is too large to be sent to another device.`);
    if (kind !== "image" || dataUrl.length < largestPicture) return file;
    const smaller = await compressImageToWebp(dataUrl, { maxEdge: longestEdge });
    return { ...file, dataUrl: smaller.dataUrl, mimeType: smaller.mimeType, sizeBytes: smaller.byteLength };
  }));
  if (JSON.stringify(files).length > largestPrompt - roomForText) throw new Error("These files are too large to be sent to another device.");
  return files;
}
