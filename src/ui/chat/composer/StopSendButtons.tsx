import { ArrowUp, Square } from "lucide-react";
import { runningReviewWork } from "#plans/reviews/running-work.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { useIsBotSpeaking } from "../voice/use-is-bot-speaking.ts";
import { focusComposer } from "./focus-composer.ts";
import { useBusyProgram } from "./use-busy-program.ts";

interface StopSendButtonsProps {
  isBusy: boolean;
  hasContent: boolean;
  onSend: () => void;
  onStop: () => void;
}

const stopReview = { council: "Stop Plan Review Council", review: "Stop the review" };

/** Two elements with keys of their own: the click that follows a press on one must not reach the other. */
export function StopSendButtons({ isBusy, hasContent, onSend, onStop }: StopSendButtonsProps) {
  // They don't hold up the chat: what is sent meanwhile is answered at once.
  const review = useServiceState(runningReviewWork, (works) => (works.find(({ kind }) => kind === "council") ?? works[0])?.kind);
  // Nor does a coding program.
  const program = useBusyProgram();
  const isWorking = isBusy || review !== undefined || program !== "";
  const isBotSpeaking = useIsBotSpeaking();

  function silence() {
    focusComposer();
    botVoiceEngine.stopSpeaking();
  }

  return (
    <div className="flex gap-2">
      {(isWorking || isBotSpeaking) && (
        <IconButton
          key="stop"
          icon={Square}
          label={program ? `Stop AI & Docked ${program}` : isBusy ? "Stop AI Agent" : review ? stopReview[review] : "Stop speaking"}
          keys={isBusy || program || isBotSpeaking ? "Esc" : undefined}
          kind="secondary"
          onClick={isWorking ? onStop : silence}
          className="rounded-full! [&_.lucide]:size-3 [&_.lucide]:fill-current"
        />
      )}
      {(hasContent || !(isBusy || isBotSpeaking)) && (
        <IconButton
          key="send"
          icon={ArrowUp}
          label={isBusy ? "Send question / chat or queue next task" : "Send message"}
          kind="primary"
          disabled={!hasContent}
          // A finger's click comes after all else, and would hit the Stop that stands here by then.
          onPointerDown={(event) => event.button === 0 && event.pointerType !== "touch" && onSend()}
          // Keeps the focus in the text field.
          onMouseDown={(event) => event.preventDefault()}
          onClick={onSend}
          className="rounded-full!"
        />
      )}
    </div>
  );
}
