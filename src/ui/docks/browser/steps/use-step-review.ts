import { useState } from "react";
import type { StepFrame } from "#common/operations/step-frame-operations.ts";
import type { StepPosition } from "./step-position.ts";
import { useStepFrames } from "./use-step-frames.ts";

export interface StepReviewState {
  frames: readonly StepFrame[];
  isOpen: boolean;
  position: StepPosition;
  onMove: (position: StepPosition) => void;
  onOpen: () => void;
  onClose: () => void;
}

/** Whether the owner looks back through the agent's steps, and at which. */
export function useStepReview(): StepReviewState {
  const { chatId, frames } = useStepFrames();
  // It belongs to its chat: in the next one, it would come up by itself.
  const [openIn, setOpenIn] = useState<string | null>(null);
  const isOpen = openIn === chatId;
  // By its id: while the owner looks, new pictures come and the oldest go.
  const [shownId, setShownId] = useState<string | null>(null);
  const index = frames.findIndex(({ id }) => id === shownId);
  const show = (position: StepPosition) => setShownId(position === null ? null : (frames[position]?.id ?? null));
  return {
    frames,
    isOpen: isOpen && frames.length > 0,
    position: isOpen && index >= 0 ? index : null,
    onMove: show,
    onOpen() {
      setOpenIn(chatId);
      show(frames.length - 1);
    },
    onClose() {
      setOpenIn(null);
      setShownId(null);
    },
  };
}
