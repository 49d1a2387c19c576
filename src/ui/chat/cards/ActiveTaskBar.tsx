/*
 * Draws a strip with the task's title, its count of finished steps, a progress bar and buttons to
 * continue or clear it. It keeps no state: all it shows comes from the props, and the buttons only
 * call back to the parent. When there is no task to show, the plan that the chat carries out can
 * take the strip instead, as a bare bar and only while the chat is busy.
 */
import { hasPlan } from "#bots/manager/active-task.ts";
import type { ActiveTaskArtifact } from "#bots/manager/active-task-record.ts";
import { countDone, currentStep } from "#bots/manager/checklist.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Tooltip } from "../../kit/overlays/Tooltip.tsx";
import { Pill } from "../../kit/signs/Pill.tsx";
import type { PlanProgress } from "./honest-progress.ts";
import { HonestTaskProgressBar } from "./HonestTaskProgressBar.tsx";

interface ActiveTaskBarProps {
  /**
   * Null, a completed task and one without a plan are treated alike.
   */
  task: ActiveTaskArtifact | null;
  /** While the chat works, the task goes on by itself. */
  isBusy: boolean;
  /** Of the plan that this chat carries out. */
  planProgress?: PlanProgress | undefined;
  /**
   * Its button is there only while the chat is idle.
   */
  onContinue: () => void;
  /**
   * Can be called while the chat is busy as well, since its button stays.
   */
  onClear: () => void;
}

/** The task that the agent works on, above the messages. */
export function ActiveTaskBar({ task, isBusy, planProgress, onContinue, onClear }: ActiveTaskBarProps) {
  if (!task || task.status === "completed" || !hasPlan(task)) {
    // The steps are left empty here, so planProgress is all that the bar has to go by.
    if (!planProgress || !isBusy) return null;
    return (
      <section aria-label="Plan" className="border-b border-line bg-raised px-3 py-1.5">
        <HonestTaskProgressBar compact steps={[]} isRunning={false} planProgress={planProgress} />
      </section>
    );
  }
  const { title, checklist } = task;
  // Can be missing; the bar then gets no actionLabel and falls back on its own words.
  const current = currentStep(checklist);

  // With two of five steps done, the pill ends in (2/5).
  return (
    <section aria-label="Active task" className="@container border-b border-line bg-raised py-1 pr-1.5 pl-3">
      <div className="flex min-h-7 flex-wrap items-center gap-x-2">
        <Pill tone={isBusy ? "running" : "waiting"}>
          📋 ACTIVE_TASK.md ({countDone(checklist)}/{checklist.length})
        </Pill>
        {/* Where all of it doesn't fit into one line, the texts have the second to themselves. */}
        <div className="flex min-w-0 flex-1 items-center gap-3 @max-2xl:order-last @max-2xl:basis-full @max-2xl:py-1 @max-2xl:pr-1.5">
          <p className="max-w-1/2 truncate font-medium" title={title}>
            {title}
          </p>
          <HonestTaskProgressBar
            compact
            steps={checklist.map(({ step, status }) => ({ title: `• 🎯 ${step}`, status }))}
            isRunning={isBusy}
            actionLabel={current && `• 🎯 ${current.step}`}
            planProgress={planProgress}
          />
        </div>
        <div className="ml-auto flex items-center gap-1">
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
        </div>
      </div>
    </section>
  );
}
