import { changeDraft, composerDraft } from "#conversation/session/composer-draft.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Spinner } from "../../kit/signs/Spinner.tsx";
import { AttachmentChip } from "../attachments/AttachmentChip.tsx";
import { focusComposer } from "./focus-composer.ts";

/** The files that go with the next message. */
export function DraftAttachments() {
  const { attachments, filesBeingRead } = useServiceState(composerDraft);
  if (attachments.length === 0 && filesBeingRead === 0) return null;

  function remove(id: string) {
    changeDraft((draft) => ({ attachments: draft.attachments.filter((attachment) => attachment.id !== id) }));
    focusComposer();
  }

  return (
    <ul aria-label="Attachments" className="flex max-h-36 flex-wrap items-center gap-2 overflow-y-auto p-2 pb-0">
      {attachments.map((attachment) => (
        <li key={attachment.id} className="min-w-0">
          <AttachmentChip attachment={attachment} onRemove={() => remove(attachment.id)} />
        </li>
      ))}
      {filesBeingRead > 0 && (
        <li className="flex items-center gap-2 px-2 text-soft">
          <Spinner />
          {filesBeingRead === 1 ? "Reading a file" : `Reading ${filesBeingRead} files`}
        </li>
      )}
    </ul>
  );
}
