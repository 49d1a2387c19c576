import { mediaUploadPath } from "#common/net/media-bridge.ts";
import type { StoredMedia } from "#common/operations/media-operations.ts";
import { withLocalBridgeHeaders } from "#platform/bridge-tokens.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { isHostLost, whenHostIsThere } from "#platform/shell/when-host-is-there.ts";

export interface UploadedMedia {
  mediaUrl?: string;
  filePath?: string;
}

export interface Transfer {
  signal: AbortSignal;
  /** Gets the share that is stored, from 0 to 1. */
  onProgress(share: number): void;
}

/** Longer ones would hold up everything else that goes through the shell's socket. */
const mostCharactersByCall = 1_000_000;

/** Stores an attachment beside the studio's data, so that it outlasts the page, as soon as the host is there. Without a shell it isn't stored. */
export async function uploadAttachmentMedia(
  file: File, dataUrl: string | undefined, text: string | undefined, transfer: Transfer,
): Promise<UploadedMedia> {
  if (!getShellBridge()) return {};
  await whenHostIsThere(transfer.signal);
  const stored = (await saveByCall(file, dataUrl, text)) ?? (await sendFile(file, transfer));
  if (stored?.ok) return { mediaUrl: stored.mediaUrl, filePath: stored.filePath };
  return isHostLost() && !transfer.signal.aborted ? uploadAttachmentMedia(file, dataUrl, text, transfer) : {};
}

async function saveByCall({ name, size }: File, dataUrl?: string, text?: string): Promise<StoredMedia | null> {
  const content = dataUrl ?? text;
  if (content === undefined || content.length > mostCharactersByCall) return null;
  // What is no text, or another program's kind of it, would come back as another file.
  if (dataUrl === undefined && new Blob([content]).size !== size) return null;
  const stored = await getShellBridge()?.saveMediaAttachment?.({ name, dataUrl, textContent: text }).catch(() => null);
  return stored?.ok ? stored : null;
}

/** The browser reads it from the disk as it goes: its size doesn't matter. */
async function sendFile(file: File, { signal, onProgress }: Transfer): Promise<StoredMedia | null> {
  const headers = await withLocalBridgeHeaders({ "content-type": "application/octet-stream" });
  if (signal.aborted) return null;
  const request = new XMLHttpRequest();
  request.open("POST", `${mediaUploadPath}?name=${encodeURIComponent(file.name)}`);
  for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value);
  request.responseType = "json";
  request.upload.onprogress = ({ loaded, total }) => onProgress(loaded / total);
  signal.addEventListener("abort", () => request.abort());
  return new Promise((resolve) => {
    request.onloadend = () => resolve(request.response as StoredMedia | null);
    request.send(file);
  });
}
