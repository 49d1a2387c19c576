/*
 * Names a cut-off task by its label, or by its prompt if it has no label, and leaves resuming and
 * dismissing to the parent. Without a task it draws nothing.
 */
import { oneLine } from "#common/text/one-line.ts";
import { shorten } from "#common/text/shorten.ts";
import type { InflightTaskRecord } from "#conversation/session/inflight-task.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Banner } from "../../kit/layout/Banner.tsx";

interface CrashRecoveryBannerProps {
  task: InflightTaskRecord | null;
  onResume: () => void;
  onDismiss: () => void;
}

const longestPrompt = 70;

/** Offers to go on with a task that was cut off. */
export function CrashRecoveryBanner({ task, onResume, onDismiss }: CrashRecoveryBannerProps) {
  if (!task) return null;
  // The prompt stands in only for a label that is undefined; an empty one is kept.
  const { originalPrompt, completedSteps, label = originalPrompt } = task;
  // 1 gives "after 1 step", 3 gives "after 3 steps".
  const what = completedSteps === 0 ? "A reply was cut off" : `A task was cut off after ${completedSteps === 1 ? "1 step" : `${completedSteps} steps`}`;
  return (
    <Banner
      tone="waiting"
      onDismiss={onDismiss}
      action={
        <Button size="small" onClick={onResume}>
          Go on
        </Button>
      }
    >
      {`${what}: “${shorten(oneLine(label), longestPrompt)}”`}
    </Banner>
  );
}
