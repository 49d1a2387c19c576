import { ChevronRight } from "lucide-react";
import { Button } from "../../../kit/controls/Button.tsx";
import { dayAndClock } from "../../../kit/dates.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { CheckpointDiff } from "./CheckpointDiff.tsx";
import { checkpointsView, rewindTo, toggleChanges } from "./checkpoints-view.ts";

interface CheckpointRowProps {
  tag: string;
  label: string;
  at: number;
  commitShort?: string;
}

/** A click shows what has changed since. */
export function CheckpointRow({ tag, label, at, commitShort }: CheckpointRowProps) {
  const { isOpen, isComparing, isBusy } = useServiceState(checkpointsView, ({ openTag, comparing, running }) => (
    { isOpen: openTag === tag, isComparing: comparing === tag, isBusy: running.includes(tag) }
  ));
  return (
    <li className="flex flex-col border-b border-line last:border-0">
      <div className="-mx-2 flex items-center gap-2 rounded-control px-2 transition-colors hover:bg-raised">
        <button
          type="button"
          aria-expanded={isOpen}
          title={tag}
          onClick={() => void toggleChanges(tag)}
          className="group/row flex min-w-0 flex-1 items-center gap-1.5 rounded-control py-2 text-left -outline-offset-2"
        >
          <ChevronRight aria-hidden className="shrink-0 text-soft transition-transform group-aria-expanded/row:rotate-90" />
          <span className="min-w-0 flex-1">
            <span className="block truncate font-medium">{label}</span>
            <span className="block truncate text-label text-soft tabular-nums">{[dayAndClock.format(at), commitShort, isComparing && "comparing…"].filter(Boolean).join(" · ")}</span>
          </span>
        </button>
        <Button size="small" isBusy={isBusy} aria-label={`Rewind to ${label}`} onClick={() => void rewindTo(tag)}>Rewind</Button>
      </div>
      {isOpen && <CheckpointDiff tag={tag} />}
    </li>
  );
}
