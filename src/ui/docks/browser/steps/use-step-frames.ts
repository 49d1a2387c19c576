/*
 * Asks the shell for the step pictures of the current chat, and asks again whenever the chat or
 * the count of pictures changes. Without a shell bridge the list stays empty.
 */
import { useEffect, useState } from "react";
import { stepFrameCount } from "#agent/browser/vision/step-frames.ts";
import type { StepFrame } from "#common/operations/step-frame-operations.ts";
import { getTurnSessionId } from "#conversation/session/session-prompts.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";

/**
 * One shared array, so that an empty result stays the same object between renders.
 */
const none: readonly StepFrame[] = [];

/** The pictures of the agent's last steps in the chat on screen, oldest first. */
export function useStepFrames(): { chatId: string; frames: readonly StepFrame[] } {
  const chatId = useServiceState(chatStore, ({ activeSessionId }) => activeSessionId) || getTurnSessionId();
  const count = useServiceState(stepFrameCount);
  const [known, setKnown] = useState({ chatId, frames: none });
  useEffect(() => {
    let isWanted = true;
    getShellBridge()?.scrubberListFrames?.({ chatId }).then(
      ({ frames }) => {
        // An answer that comes after a change of chat or count is dropped, or it could overwrite a
        // newer one.
        if (isWanted) setKnown({ chatId, frames });
      },
      () => {},
    );
    return () => void (isWanted = false);
  }, [chatId, count]);
  // Until the new chat's list arrives, the old chat's pictures are held back.
  return { chatId, frames: known.chatId === chatId ? known.frames : none };
}
