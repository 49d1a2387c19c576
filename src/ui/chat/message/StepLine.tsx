import { humanControlHandoff } from "#agent/browser/handoff/human-control-handoff.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { StatusLine } from "../../kit/layout/StatusLine.tsx";
import { Spinner } from "../../kit/signs/Spinner.tsx";

/** What happens at this moment, under a reply that is still being written. */
export function StepLine({ message: { liveStepStatus, liveProgress, content } }: { message: ChatMessage }) {
  const isHeld = useBrowserAgent(({ controlMode }) => controlMode === "user");
  const hasSteps = liveProgress !== undefined && liveProgress.total > 0;
  // The dock, where the browser is handed back as well, may be closed.
  if (isHeld && liveStepStatus) {
    return (
      <div className="flex h-control-small items-center gap-2 text-control">
        <StatusLine tone="waiting">The agent waits for the browser.</StatusLine>
        <Button size="small" onClick={() => humanControlHandoff.handBackToAgent()}>
          Hand it back
        </Button>
      </div>
    );
  }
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
