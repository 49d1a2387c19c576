import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { Spinner } from "../../kit/signs/Spinner.tsx";

/** What happens at this moment, under a reply that is still being written. */
export function StepLine({ message: { liveStepStatus, liveProgress, content } }: { message: ChatMessage }) {
  const hasSteps = liveProgress !== undefined && liveProgress.total > 0;
  // Without steps, its label is a thought that the text has left behind.
  const status = liveStepStatus ?? (hasSteps || !content ? liveProgress?.label : "Writing") ?? "Thinking";
  return (
    <div className="flex h-control-small items-center gap-2 text-control text-soft">
      <Spinner />
      <output className="min-w-0 truncate">{status}</output>
      {hasSteps && (
        <span className="shrink-0 tabular-nums">
          {liveProgress.completed} of {liveProgress.total}
        </span>
      )}
    </div>
  );
}
