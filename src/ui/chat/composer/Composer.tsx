/*
 * Lays out the message box and joins its parts, while the text, files and pills themselves live in
 * the shared `composerDraft` store. Typing changes that store, and `sendDraft` takes the message
 * from it and passes it to `onSend` for the given chat. Suggestions run from
 * `useComposerSuggestions` to both the popup and the field, and a choice made in either ends in
 * `pick`. A change of chat moves the focus to the field and clears the notice, but the draft
 * stays.
 */
import { CornerDownLeft } from "lucide-react";
import { useEffect } from "react";
import { changeDraft, composerDraft } from "#conversation/session/composer-draft.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { useViewport } from "../../kit/hooks/use-viewport.ts";
import { laterScreen } from "../../kit/later-screen.tsx";
import { removedSecrets } from "../secure/removed-secrets.ts";
import { resetComposerHeight } from "./composer-height.ts";
import { ComposerField, breakLine, completeToken } from "./ComposerField.tsx";
import { ComposerResizeHandle } from "./ComposerResizeHandle.tsx";
import { attachMention, removePill } from "./context/draft-pills.ts";
import { focusComposer, hasKeyboardOnScreen } from "./focus-composer.ts";
import { composerNotice, dismissNotice, runCommandHere } from "./sending/composer-notice.ts";
import { keepDraft } from "./keep-draft.ts";
import { OutgoingMessages } from "./sending/OutgoingMessages.tsx";
import type { SendMessage } from "./sending/send-composer-contents.ts";
import { sendDraft } from "./sending/send-draft.ts";
import { StopSendButtons } from "./StopSendButtons.tsx";
import type { ComposerSuggestion } from "./suggestions/composer-token.ts";
import { useComposerSuggestions } from "./suggestions/use-composer-suggestions.ts";

/**
 * All the parts below come from one module, which the browser loads once, however many of them ask
 * for it. They are imported dynamically so that the text field need not wait for them.
 */
const parts = () => import("./composer-parts.tsx");
const NoticesAbove = laterScreen(async () => (await parts()).NoticesAbove);
const DraftChips = laterScreen(async () => (await parts()).DraftChips);
const ComposerSuggestionPopup = laterScreen(async () => (await parts()).ComposerSuggestionPopup);
const DraftAttachments = laterScreen(async () => (await parts()).DraftAttachments);
const MessageMenus = laterScreen(async () => (await parts()).MessageMenus);
const SpeechButtons = laterScreen(async () => (await parts()).SpeechButtons);

interface ComposerProps {
  /** The chat that the next message goes to. */
  sessionId: string;
  isBusy: boolean;
  onSend: SendMessage;
  onStop: () => void;
}

export function Composer({ sessionId, isBusy, onSend, onStop }: ComposerProps) {
  const pills = useServiceState(composerDraft, (draft) => draft.pills);
  // Gives a plain boolean, which changes only when the draft becomes empty or stops being so, not
  // with each letter. Spaces and line breaks alone do not count as content.
  const hasContent = useServiceState(composerDraft, ({ text, attachments, pills: attached }) =>
    /\S/.test(text) || attachments.length > 0 || attached.length > 0);
  const notice = useServiceState(composerNotice);
  const isCompact = useViewport() === "phone";
  // Serves as the key of the field: when the number changes, React builds a new textarea, and the
  // undo history of the old one goes with it. The new field takes its text from the draft.
  const fieldNumber = useServiceState(removedSecrets);
  const suggestions = useComposerSuggestions();

  useEffect(keepDraft, []);
  useEffect(focusComposer, [sessionId]);
  // It told of something in the chat that the owner has left.
  useEffect(() => dismissNotice, [sessionId]);

  function send() {
    sendWith("");
  }

  function sendWith(note: string) {
    // The click that follows the press finds the text field empty.
    if (!sendDraft(sessionId, onSend, note)) return;
    suggestions.close();
    // Taking the focus away closes the keyboard on the screen.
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
    // The pill is attached only if the token was really replaced, so none is left without its word
    // in the text.
    if (completeToken(suggestion.token)) attachMention(suggestion);
  }

  return (
    <>
      <OutgoingMessages sessionId={sessionId} />
      <NoticesAbove onSend={sendWith} />
      <div className="relative rounded-dialog border border-line-strong bg-raised transition-colors focus-within:border-faint">
        <ComposerResizeHandle />
        <DraftChips sessionId={sessionId} />
        <ComposerSuggestionPopup
          suggestions={suggestions.rows}
          selectedIndex={suggestions.selectedIndex}
          onHover={suggestions.select}
          onPick={pick}
          pills={pills}
          onRemovePill={(id) => {
            // The pressed button disappears together with its pill, so the focus is given back to
            // the field.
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
            <MessageMenus sessionId={sessionId} />
          </div>
          <div className="flex gap-2">
            <div className="flex">
              <SpeechButtons onSend={(text, saidIn) => onSend(text, undefined, { sessionId: saidIn })} />
            </div>
            {hasContent && hasKeyboardOnScreen() && (
              <IconButton icon={CornerDownLeft} label="New line" onMouseDown={(event) => event.preventDefault()} onClick={breakLine} />
            )}
            <StopSendButtons isBusy={isBusy} hasContent={hasContent} onSend={send} onStop={stop} />
          </div>
        </div>
      </div>
    </>
  );
}
