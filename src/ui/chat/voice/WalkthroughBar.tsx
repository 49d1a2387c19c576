import { botVoiceEngine } from "#voice/voice-engine.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { StatusLine } from "../../kit/layout/StatusLine.tsx";
import { audibly } from "./speech-switch.ts";

/** Steps that are read out one at a time, for an owner whose hands are busy: the next one comes when he is ready. */
export function WalkthroughBar() {
  const { step, stepCount } = useServiceState(botVoiceEngine.status, (status) => ({
    // Once he has gone on to something else, they wait unseen.
    step: status.activeVoiceMode === "instructional" ? status.instructionalStepIndex : undefined,
    stepCount: status.instructionalTotalSteps,
  }));
  if (!step) return null;
  return (
    <div className="flex items-center gap-1 rounded-control border border-line bg-raised py-1 pr-1.5 pl-3">
      <div className="mr-1 min-w-0 flex-1">
        <StatusLine>{`Step ${step} of ${stepCount}`}</StatusLine>
      </div>
      <Button size="small" kind="quiet" onClick={() => botVoiceEngine.repeatInstructionalStep(audibly())}>
        Repeat
      </Button>
      <Button size="small" onClick={() => botVoiceEngine.advanceInstructionalStep(audibly())}>
        Next step
      </Button>
    </div>
  );
}
