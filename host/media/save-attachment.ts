/*
 * Turns an attachment into media the studio can show, and answers with its path and media address.
 * An attachment with a file path is looked up among the files that are open to the studio, and its
 * bytes are not read here. Otherwise the data URL, or else the text, becomes a buffer that is
 * saved under the attachment's name.
 */
import { Readable } from "node:stream";
import { storedMediaUrl } from "#common/net/media-bridge.ts";
import type { MediaAttachment, StoredMedia } from "#common/operations/media-operations.ts";
import type { MediaFiles } from "./media-files.ts";

export async function saveAttachment(files: MediaFiles, attachment: MediaAttachment): Promise<StoredMedia> {
  const { name, filePath, dataUrl, textContent } = attachment;
  if (filePath) {
    const opened = await files.find(filePath);
    if (!opened) return { ok: false, error: `${filePath} is not open to the studio.` };
    return { ok: true, mediaUrl: storedMediaUrl(opened.path), filePath: opened.path };
  }
  // Only an undefined data URL falls back to the text. An empty text still gives a buffer, which
  // is truthy, so an empty file is stored.
  const content = dataUrl === undefined ? Buffer.from(textContent ?? "") : bytesOfDataUrl(dataUrl);
  if (!content) return { ok: false, error: "This is no file that can be stored." };
  const path = await files.save(name, Readable.from([content]), content.length);
  return { ok: true, mediaUrl: storedMediaUrl(path), filePath: path };
}

export function bytesOfDataUrl(address: string): Buffer | null {
  const comma = address.indexOf(",");
  if (comma === -1 || !/^data:/i.test(address)) return null;
  const content = address.slice(comma + 1);
  // Without the base64 mark the content is percent-encoded text: "data:,a%20b" gives the three
  // bytes of "a b".
  return address.slice(0, comma).endsWith(";base64") ? Buffer.from(content, "base64") : Buffer.from(decodeURIComponent(content));
}
