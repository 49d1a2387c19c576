import type { ReasoningTimelineEntry } from "#conversation/reply/live-progress.ts";
import { Fold } from "./Fold.tsx";
import { formatDuration } from "./format-usage.ts";

interface ReasoningProps {
  timeline: readonly ReasoningTimelineEntry[];
  durationMs?: number;
  /** It did more in that time than think. */
  hasActed: boolean;
  isStreaming: boolean;
  /** For a reply that is nothing else. */
  isOpen: boolean;
}

/** What the model thought on its way to the reply. */
export function Reasoning({ timeline, durationMs, hasActed, isStreaming, isOpen }: ReasoningProps) {
  const thoughts = timeline.filter(({ thinking, focus }) => thinking || focus);
  if (thoughts.length === 0) return null;
  const summary = isStreaming ? "Thoughts so far" : durationMs ? `${hasActed ? "Worked" : "Thought"} for ${formatDuration(durationMs)}` : "Thoughts";
  return (
    <Fold summary={summary} isOpen={isOpen}>
      <ol className="flex flex-col gap-2">
        {thoughts.map(({ stepIndex, thinking, focus }) => (
          <li key={stepIndex} dir="auto" className="wrap-anywhere whitespace-pre-wrap">
            {focus && <p className="font-medium text-strong">{focus}</p>}
            {thinking}
          </li>
        ))}
      </ol>
    </Fold>
  );
}
