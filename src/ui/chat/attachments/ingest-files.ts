import { createId } from "#common/ids.ts";
import { getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import { changeDraft } from "#conversation/session/composer-draft.ts";
import { observable, type Observable } from "#platform/state/observable.ts";
import { giveBack, sharesDraft } from "#turn/give-back.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { readAttachment } from "./read-attachment.ts";

/** A file that becomes an attachment in a moment. */
export interface IncomingFile {
  id: string;
  file: File;
  /** The chat that it was given to. */
  sessionId: string;
  /** From 0 to 1; null before the first of it is stored. */
  storedShare: number | null;
  leaveOut: AbortController;
}

const incoming = observable<readonly IncomingFile[]>([]);
export const incomingFiles: Observable<readonly IncomingFile[]> = incoming;

/** Else a company's papers would go to another one, where the owner has turned to that while they were read. */
export function isFor(shownId: string, { sessionId }: IncomingFile): boolean {
  return sharesDraft(sessionId, shownId);
}

/** Turns files into attachments of the composer, one after the other, each as soon as it is ready. */
export async function ingestComposerFiles(files: readonly File[]): Promise<void> {
  const sessionId = getCurrentChatSessionId();
  const added = files.map((file): IncomingFile => ({ id: createId("file"), file, sessionId, storedShare: null, leaveOut: new AbortController() }));
  incoming.update((all) => [...all, ...added]);
  for (const entry of added) {
    const { id, file, leaveOut } = entry;
    const { signal } = leaveOut;
    const leave = () => incoming.update((all) => all.filter((other) => other.id !== id));
    signal.addEventListener("abort", leave);
    const onProgress = (storedShare: number) =>
      incoming.update((all) => all.map((other) => (other.id === id ? { ...other, storedShare } : other)));
    try {
      const attachment = signal.aborted ? null : await readAttachment(file, { signal, onProgress });
      if (!attachment || signal.aborted) continue;
      if (isFor(getCurrentChatSessionId(), entry)) changeDraft(({ attachments }) => ({ attachments: [...attachments, attachment] }));
      else giveBack({ sessionId, text: "", attachments: [attachment], options: {} });
      // Nobody had room for it, and it is too large for the chat itself.
      const isKept = attachment.mediaUrl !== undefined || !attachment.dataUrl?.startsWith("blob:");
      if (!isKept) showToast(`“${file.name}” goes along, but can’t be kept: it is gone once this window closes.`, { tone: "waiting" });
    } catch (error) {
      console.error("Failed to ingest dropped file:", file.name, error);
      const isNoPicture = (error as Error | null)?.name === "EncodingError";
      const reason = isNoPicture
        ? "can’t be read as a picture. Save it as JPEG or PNG and attach that."
        : "can’t be read. It may be a folder, or have been moved, or not be yours to open.";
      showToast(`“${file.name}” ${reason}`, { tone: "failed" });
    } finally {
      leave();
    }
  }
}
