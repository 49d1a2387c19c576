/*
 * Lets the owner write or speak to a bot from the phone and choose which bot gets it. The text
 * lives in the shared composerDraft, not in this component: typing goes through changeDraft and
 * comes back through useServiceState. That is why onSendPrompt takes no text, while onSpeak is
 * handed the spoken words. Only the height of the field is local state.
 */
import { ArrowUp } from "lucide-react";
import { Suspense, useState } from "react";
import { botManager } from "#bots/manager/bot-manager.ts";
import { changeDraft, composerDraft, noteMoved, notePaste } from "#conversation/session/composer-draft.ts";
import { clamp } from "../../frame/pane-sizes.ts";
import { classes } from "../../kit/classes.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { Select } from "../../kit/fields/Select.tsx";
import { usePaneResize } from "../../kit/hooks/use-pane-resize.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { lazyPart } from "../../kit/lazy-part.ts";
import { DraftAttachments } from "../composer/DraftAttachments.tsx";
import { MicrophoneButton } from "../voice/MicrophoneButton.tsx";
import { useRoster } from "./use-roster.ts";

const VoiceNotes = lazyPart(() => import("../voice/VoiceNotes.tsx").then((module) => module.VoiceNotes));
/**
 * In pixels, and applied as the field's minHeight. The field grows with its text from there up to
 * its max-h-55, which is 220px at the usual root font size, so a changed max needs that class
 * changed too.
 */
const heights = { min: 42, max: 220 };
/**
 * Cuts the choice by place in the roster, except that the active bot stays in. If it stands at
 * index 15, the list has 13 entries; without that exception the Select's value would have no
 * matching option.
 */
const mostBots = 12;

/** The draft of the chat's own composer, where it can be given to any bot. */
export function MobileComposer({ onSendPrompt, onSpeak }: { onSendPrompt: () => void; onSpeak: (text: string) => void }) {
  const roster = useRoster();
  const text = useServiceState(composerDraft, (draft) => draft.text);
  // Spaces and line breaks alone count as nothing to send. Both the Enter key and the Send button
  // depend on this, but the draft itself is left untrimmed.
  const hasText = text.trim() !== "";
  const [height, setHeight] = useState(heights.min);
  // The composer sits below its handle, so the distance is subtracted: from a height of 100, a
  // distance of -30 gives 130, while 80 would give 20 and is held at 42.
  const handle = usePaneResize("y", () => (distance) => setHeight(clamp(height - distance, heights.min, heights.max)));

  return (
    <div className="toast-base border-t border-line bg-pane px-3 pb-2">
      <div
        {...handle}
        aria-label="Drag height"
        aria-valuenow={height}
        aria-valuemin={heights.min}
        aria-valuemax={heights.max}
        title="Drag up or down to resize composer height • Double-click to reset"
        onDoubleClick={() => setHeight(heights.min)}
        className="group/handle mx-auto grid h-4 w-24 cursor-row-resize touch-none place-items-center rounded-control pointer-coarse:h-7"
      >
        <span
          className={classes(
            "h-1 w-9 rounded-full transition-colors group-active/handle:bg-accent",
            height > 56 ? "bg-accent" : "bg-line-strong",
          )}
        />
      </div>
      <div className="flex flex-col gap-2 pb-2 empty:hidden">
        <Suspense>
          <VoiceNotes />
        </Suspense>
      </div>
      <DraftAttachments />
      <textarea
        aria-label="Prompt"
        dir="auto"
        placeholder="Type or talk to agent..."
        rows={1}
        value={text}
        onChange={({ currentTarget }) => changeDraft(() => ({ text: currentTarget.value }))}
        onCut={({ currentTarget }) => noteMoved(currentTarget)}
        onCopy={({ currentTarget }) => noteMoved(currentTarget)}
        onPaste={({ clipboardData }) => notePaste(clipboardData.getData("text/plain"))}
        onKeyDown={(event) => {
          // Shift+Enter is left to the browser as a line break. While an input method is
          // composing, Enter confirms the word being formed and must not send half of it.
          if (event.key !== "Enter" || event.shiftKey || event.nativeEvent.isComposing) return;
          // Stops the line break even when there is nothing to send, so Enter on a blank draft
          // changes nothing.
          event.preventDefault();
          if (hasText) onSendPrompt();
        }}
        style={{ minHeight: height }}
        className="mb-2 block field-sizing-content max-h-55 w-full resize-none rounded-control border border-line-strong bg-raised px-3 py-2 text-field outline-none placeholder:whitespace-nowrap focus:border-faint"
      />
      <div className="flex items-center gap-2">
        <div className="mr-auto flex min-w-0">
          <Select
            label="Target Bot"
            // The one that gets the words is named, wherever it stands.
            options={roster.filter(({ isActive }, index) => index < mostBots || isActive).map(({ bot: { id, name } }) => ({ value: id, label: `⚡ ${name}` }))}
            value={roster.find(({ isActive }) => isActive)?.bot.id ?? null}
            onChange={(botId) => void botManager.selectBot(botId, undefined, true)}
          />
        </div>
        <MicrophoneButton onSend={onSpeak} hint="Tap: 2-Way Live Voice · Hold: Walkie-Talkie" name="2-Way Live Voice" />
        {hasText && <IconButton icon={ArrowUp} label="Send" kind="primary" onClick={onSendPrompt} className="rounded-full!" />}
      </div>
    </div>
  );
}
