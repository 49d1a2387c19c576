import { History } from "lucide-react";
import { IconButton } from "../../../kit/controls/IconButton.tsx";
import type { StepReviewState } from "./use-step-review.ts";

/** Opens the pictures of the agent's steps. Nothing while there are none. */
export function StepsButton({ frames, isOpen, onOpen, onClose }: StepReviewState) {
  if (frames.length === 0) return null;
  return (
    <IconButton
      icon={History}
      size="small"
      label={isOpen ? "Back to the page" : `Look back through the steps (${frames.length})`}
      isPressed={isOpen}
      onClick={isOpen ? onClose : onOpen}
    />
  );
}
