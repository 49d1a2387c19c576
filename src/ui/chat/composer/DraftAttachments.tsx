/*
 * Shows two kinds of files in one list: those already in the draft, and those still on their way
 * for the chat on screen. The draft and the incoming files live in stores of their own, so a
 * change in either renders the list anew. Removing an attachment writes to the draft and gives the
 * focus back to the text field. Recordings without text get a further part below the list, loaded
 * on demand.
 */
import { Suspense } from "react";
import { chatStore } from "#conversation/session/chat-store.ts";
import { changeDraft, composerDraft } from "#conversation/session/composer-draft.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { lazyPart } from "../../kit/lazy-part.ts";
import { AttachmentChip } from "../attachments/AttachmentChip.tsx";
import { IncomingFileChip } from "../attachments/IncomingFileChip.tsx";
import { incomingFiles, isFor } from "../attachments/ingest-files.ts";
import { focusComposer } from "./focus-composer.ts";

const UnheardRecordings = lazyPart(() => import("../attachments/UnheardRecordings.tsx").then((module) => module.UnheardRecordings));

/** The files that go with the next message. */
export function DraftAttachments() {
  const attachments = useServiceState(composerDraft, (draft) => draft.attachments);
  const shownId = useServiceState(chatStore, ({ activeSessionId }) => activeSessionId);
  const incoming = useServiceState(incomingFiles).filter((file) => isFor(shownId, file));
  // Stands below the hooks, as React needs the same hooks in each render.
  if (attachments.length + incoming.length === 0) return null;

  function remove(id: string) {
    // Filters the draft as it is at the click, not the list of this render, so files added in
    // between stay.
    changeDraft((draft) => ({ attachments: draft.attachments.filter((attachment) => attachment.id !== id) }));
    focusComposer();
  }

  // An empty text counts like a missing one. Files of other kinds are left out, with or without
  // text.
  const unheard = attachments.filter(({ kind, extractedText }) => (kind === "audio" || kind === "video") && !extractedText);
  return (
    <>
      <ul aria-label="Attachments" className="flex max-h-36 flex-wrap items-center gap-2 overflow-y-auto p-2 pb-0">
        {attachments.map((attachment) => (
          <li key={attachment.id} className="min-w-0">
            <AttachmentChip attachment={attachment} onRemove={() => remove(attachment.id)} />
          </li>
        ))}
        {incoming.map((file) => (
          <li key={file.id} className="min-w-0">
            <IncomingFileChip file={file} onRemove={focusComposer} />
          </li>
        ))}
      </ul>
      {unheard.length > 0 && <Suspense><UnheardRecordings recordings={unheard} /></Suspense>}
    </>
  );
}
