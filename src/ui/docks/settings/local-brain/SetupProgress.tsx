/*
 * Shows how far the set-up of a model has come, with a button that stops it. It keeps no state:
 * the figures come from the caller.
 */
import { Button } from "../../../kit/controls/Button.tsx";
import { ProgressBar } from "../../../kit/signs/ProgressBar.tsx";
import { cancelModelSetup } from "./local-brain-actions.ts";
import type { ModelProgress } from "./local-brain-state.ts";

/** Of the download that runs, wherever it is shown. */
export function SetupProgress({ setup: { model, percent, detail } }: { setup: ModelProgress }) {
  // `percent` counts to 100 and the bar to 1, so 45 gives 0.45 and "[45%]". At 0 the figure is
  // left out and only the detail stands there.
  return (
    <div className="flex flex-col gap-2">
      <div className="flex items-center gap-3">
        <p className="min-w-0 flex-1 truncate font-semibold">Setting up {model}</p>
        <Button size="small" onClick={cancelModelSetup}>
          Stop
        </Button>
      </div>
      <ProgressBar label={`Setting up ${model}`} value={percent / 100} />
      <p className="text-soft tabular-nums wrap-anywhere">
        ⏳ {percent > 0 && `[${percent}%] `}
        {detail}
      </p>
    </div>
  );
}
