import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import { compressImageToWebp } from "#models/home-base/compress-image.ts";
import { toDataUrl } from "#platform/data-url.ts";
import { fetchFromBridge } from "#platform/fetch-local-file.ts";

/** A phone's browser keeps no longer ones. */
const longestFile = 200_000;
const edges = [1024, 640];

type FileForPhone = Pick<ChatAttachment, "id" | "name" | "mimeType" | "kind" | "sizeBytes" | "dataUrl" | "extractedText" | "durationSec">;

/** What the owner sees on his phone of the files that he has sent from here. */
export function filesForPhone(attachments: readonly ChatAttachment[]): Promise<FileForPhone[]> {
  return Promise.all(attachments.map(async (file) => {
    const { id, name, mimeType, kind, sizeBytes, extractedText, durationSec } = file;
    const dataUrl = await contentOf(file).catch(() => "");
    return {
      id, name, mimeType, kind, sizeBytes, ...(durationSec !== undefined && { durationSec }),
      ...(dataUrl && { dataUrl }), ...(kind === "text" && extractedText && extractedText.length <= longestFile && { extractedText }),
    };
  }));
}

/** "" where nothing of it is kept, or it is too large. */
async function contentOf({ kind, sizeBytes, dataUrl, mediaUrl }: ChatAttachment): Promise<string> {
  if (kind !== "image" && sizeBytes > longestFile) return "";
  const isHere = dataUrl?.startsWith("data:");
  const stored = isHere ? null : await fetchFromBridge(mediaUrl ?? dataUrl ?? "");
  const content = (isHere ? dataUrl : stored && (await toDataUrl(stored))) || "";
  if (kind !== "image" || content.length <= longestFile) return content.length <= longestFile ? content : "";
  for (const maxEdge of edges) {
    const smaller = await compressImageToWebp(content, { maxEdge });
    if (smaller.dataUrl.length <= longestFile) return smaller.dataUrl;
  }
  return "";
}
