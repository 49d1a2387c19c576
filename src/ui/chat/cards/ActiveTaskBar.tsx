import type { ActiveTaskArtifact } from "#bots/manager/active-task.ts";
import { countDone, currentStep } from "#bots/manager/checklist.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Tooltip } from "../../kit/overlays/Tooltip.tsx";
import { Pill } from "../../kit/signs/Pill.tsx";

interface ActiveTaskBarProps {
  task: ActiveTaskArtifact | null;
  /** While the chat works, the task goes on by itself. */
  isBusy: boolean;
  onContinue: () => void;
  onClear: () => void;
}

/** The task that the agent works on, above the messages. */
export function ActiveTaskBar({ task, isBusy, onContinue, onClear }: ActiveTaskBarProps) {
  if (!task || task.status === "completed") return null;
  const { title, checklist } = task;
  const current = currentStep(checklist);

  return (
    <section aria-label="Active task" className="flex min-h-9 flex-wrap items-center gap-x-2 border-b border-line bg-raised py-1 pr-1.5 pl-3">
      <Pill tone={isBusy ? "running" : "waiting"}>
        📋 ACTIVE_TASK.md ({countDone(checklist)}/{checklist.length})
      </Pill>
      <p className="min-w-0 flex-1 truncate max-tablet:order-last max-tablet:basis-full max-tablet:pb-1">
        <span className="font-medium">{title}</span>
        {current && <span className="text-soft"> • 🎯 {current.step}</span>}
      </p>
      {!isBusy && (
        <Tooltip text="Resume or continue active task">
          <Button size="small" onClick={onContinue}>
            ▶ Continue
          </Button>
        </Tooltip>
      )}
      <Tooltip text="Clear pinned ACTIVE_TASK.md checklist">
        <Button size="small" kind="quiet" onClick={onClear}>
          ✕ Clear Task
        </Button>
      </Tooltip>
    </section>
  );
}
