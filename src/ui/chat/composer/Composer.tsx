import { useEffect, type ClipboardEvent, type KeyboardEvent } from "react";
import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import { changeDraft, composerDraft, takeDraft } from "#conversation/session/composer-draft.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { AskFirstMenu } from "../../docks/browser/AskFirstMenu.tsx";
import { frameLayout } from "../../frame/frame-layout.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { ingestComposerFiles } from "../attachments/ingest-files.ts";
import { AttachFilesButton } from "./AttachFilesButton.tsx";
import { composeMessage } from "./compose-message.ts";
import { DraftAttachments } from "./DraftAttachments.tsx";
import { composerFieldId, focusComposer, hasKeyboardOnScreen } from "./focus-composer.ts";
import { keepDraft } from "./keep-draft.ts";
import { ModelButton } from "./ModelButton.tsx";
import { StopSendButtons } from "./StopSendButtons.tsx";

interface ComposerProps {
  /** The chat that the next message goes to. */
  sessionId: string;
  isBusy: boolean;
  onSend: (text: string, attachments?: ChatAttachment[]) => void;
  onStop: () => void;
}

export function Composer({ sessionId, isBusy, onSend, onStop }: ComposerProps) {
  const { text, attachments } = useServiceState(composerDraft);
  const isDockClosed = useServiceState(frameLayout, ({ dockMode }) => dockMode === "closed");

  useEffect(keepDraft, []);
  useEffect(focusComposer, [sessionId]);

  function send() {
    // As it stands now: the click that follows the press finds it empty.
    const draft = composerDraft.getState();
    const message = composeMessage(draft.text, draft.attachments);
    if (!message) return;
    takeDraft();
    if (hasKeyboardOnScreen() && document.activeElement instanceof HTMLElement) document.activeElement.blur();
    onSend(message, draft.attachments.length > 0 ? [...draft.attachments] : undefined);
  }

  function stop() {
    onStop();
    focusComposer();
  }

  function onKeyDown(event: KeyboardEvent) {
    // While an input method is open, Enter picks a word.
    if (event.key !== "Enter" || event.shiftKey || event.nativeEvent.isComposing) return;
    event.preventDefault();
    send();
  }

  function onPaste(event: ClipboardEvent) {
    const { files, types } = event.clipboardData;
    // Text from an office program brings a picture of itself along.
    if (files.length === 0 || types.includes("text/plain")) return;
    event.preventDefault();
    void ingestComposerFiles([...files]);
  }

  return (
    <div className="toast-base rounded-dialog border border-line-strong bg-raised transition-colors focus-within:border-faint">
      <DraftAttachments />
      <textarea
        id={composerFieldId}
        aria-label={`Message to ${BrandConfig.assistantName}`}
        placeholder={`Message ${BrandConfig.assistantName}`}
        rows={1}
        value={text}
        onChange={({ currentTarget }) => changeDraft(() => ({ text: currentTarget.value }))}
        onKeyDown={onKeyDown}
        onPaste={onPaste}
        className="block field-sizing-content max-h-[40dvh] min-h-[52px] w-full resize-none bg-transparent px-4 pt-3.5 pb-2 text-chat outline-none pointer-coarse:text-field"
      />
      <div className="flex items-center justify-between gap-2 p-2 pt-0">
        <div className="flex min-w-0">
          <AttachFilesButton />
          <ModelButton />
          {isDockClosed && <AskFirstMenu />}
        </div>
        <StopSendButtons
          isBusy={isBusy}
          hasContent={text.trim() !== "" || attachments.length > 0}
          onSend={send}
          onStop={stop}
        />
      </div>
    </div>
  );
}
