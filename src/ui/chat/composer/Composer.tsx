import { useEffect } from "react";
import { changeDraft, composerDraft } from "#conversation/session/composer-draft.ts";
import { answersElsewhere } from "#models/home-base/answers-elsewhere.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { useViewport } from "../../kit/hooks/use-viewport.ts";
import { CommandNotices } from "../commands/CommandNotices.tsx";
import { removedSecrets } from "../secure/secure-block.ts";
import { SecureBlock } from "../secure/SecureBlock.tsx";
import { CameraChip } from "./CameraChip.tsx";
import { resetComposerHeight } from "./composer-height.ts";
import { ComposerField, completeToken } from "./ComposerField.tsx";
import { ComposerResizeHandle } from "./ComposerResizeHandle.tsx";
import { attachMention, removePill } from "./context/draft-pills.ts";
import { PickedElementChip } from "./context/PickedElementChip.tsx";
import { DraftAttachments } from "./DraftAttachments.tsx";
import { focusComposer, hasKeyboardOnScreen } from "./focus-composer.ts";
import { keepDraft } from "./keep-draft.ts";
import { tellOfLeftDrafts } from "./left-drafts.ts";
import { AddMenu } from "./menus/AddMenu.tsx";
import { BrainMenu } from "./menus/BrainMenu.tsx";
import { FreedomMenu } from "./menus/FreedomMenu.tsx";
import { RouteTargetChip } from "./menus/RouteTargetChip.tsx";
import { TaskKindChip } from "./menus/TaskKindChip.tsx";
import { composerNotice, dismissNotice, runCommandHere } from "./sending/composer-notice.ts";
import { OutgoingMessages } from "./sending/OutgoingMessages.tsx";
import { sendComposerContents, type SendMessage } from "./sending/send-composer-contents.ts";
import { MicrophoneButton } from "../voice/MicrophoneButton.tsx";
import { VoiceModePill } from "../voice/VoiceModePill.tsx";
import { StopSendButtons } from "./StopSendButtons.tsx";
import type { ComposerSuggestion } from "./suggestions/composer-token.ts";
import { ComposerSuggestionPopup } from "./suggestions/ComposerSuggestionPopup.tsx";
import { useComposerSuggestions } from "./suggestions/use-composer-suggestions.ts";

interface ComposerProps {
  /** The chat that the next message goes to. */
  sessionId: string;
  isBusy: boolean;
  onSend: SendMessage;
  onStop: () => void;
}

export function Composer({ sessionId, isBusy, onSend, onStop }: ComposerProps) {
  const pills = useServiceState(composerDraft, (draft) => draft.pills);
  const hasContent = useServiceState(composerDraft, ({ text, attachments, pills: attached }) =>
    /\S/.test(text) || attachments.length > 0 || attached.length > 0);
  const notice = useServiceState(composerNotice);
  const isAnsweredElsewhere = useServiceState(answersElsewhere);
  const isCompact = useViewport() === "phone";
  const fieldNumber = useServiceState(removedSecrets);
  const suggestions = useComposerSuggestions();

  useEffect(keepDraft, []);
  useEffect(tellOfLeftDrafts, []);
  useEffect(focusComposer, [sessionId]);
  // It told of something in the chat that the owner has left.
  useEffect(() => dismissNotice, [sessionId]);

  function send() {
    sendWith("");
  }

  function sendWith(note: string) {
    // The click that follows the press finds the text field empty.
    if (!sendComposerContents(sessionId, onSend, note)) return;
    suggestions.close();
    if (hasKeyboardOnScreen() && document.activeElement instanceof HTMLElement) document.activeElement.blur();
  }

  function stop() {
    focusComposer();
    onStop();
  }

  function pick(suggestion: ComposerSuggestion) {
    suggestions.close();
    if (suggestion.kind === "slash") {
      changeDraft(() => ({ text: "" }));
      resetComposerHeight();
      return void runCommandHere(suggestion.payload);
    }
    if (completeToken(suggestion.token)) attachMention(suggestion);
  }

  return (
    <>
      <OutgoingMessages sessionId={sessionId} />
      <CommandNotices />
      <SecureBlock onSend={sendWith} />
      <div className="relative rounded-dialog border border-line-strong bg-raised transition-colors focus-within:border-faint">
        <ComposerResizeHandle />
        <RouteTargetChip />
        <TaskKindChip sessionId={sessionId} />
        <PickedElementChip />
        <CameraChip />
        <ComposerSuggestionPopup
          suggestions={suggestions.rows}
          selectedIndex={suggestions.selectedIndex}
          onHover={suggestions.select}
          onPick={pick}
          pills={pills}
          onRemovePill={(id) => {
            removePill(id);
            focusComposer();
          }}
          notice={notice}
          onDismissNotice={() => {
            dismissNotice();
            focusComposer();
          }}
          isCompact={isCompact}
        />
        <DraftAttachments />
        <ComposerField key={fieldNumber} suggestions={suggestions} onPick={pick} onSend={send} />
        <div className="group/bar @container flex items-center justify-between gap-2 p-2 pt-0">
          <div className="flex min-w-0">
            <AddMenu sessionId={sessionId} />
            {!isAnsweredElsewhere && <BrainMenu />}
            <FreedomMenu />
          </div>
          <div className="flex gap-2">
            <div className="flex">
              <VoiceModePill />
              <MicrophoneButton onSend={(text, saidIn) => onSend(text, undefined, { sessionId: saidIn })} />
            </div>
            <StopSendButtons isBusy={isBusy} hasContent={hasContent} onSend={send} onStop={stop} />
          </div>
        </div>
      </div>
    </>
  );
}
