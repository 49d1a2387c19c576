import { Camera } from "lucide-react";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { ComposerChip } from "./ComposerChip.tsx";
import { focusComposer } from "./focus-composer.ts";

/** As long as the agent keeps the owner's camera on, he sees it, and can turn it off. */
export function CameraChip() {
  const isOn = useBrowserAgent((state) => state.webcamActive);
  if (!isOn) return null;

  function turnOff() {
    void dockedBrowserAgent.captureOrToggleWebcam("stop_stream");
    focusComposer();
  }

  return (
    <div className="px-2 pt-2">
      <ComposerChip tone="running" icon={Camera} removeLabel="Turn it off" onRemove={turnOff}>
        Your camera is on
      </ComposerChip>
    </div>
  );
}
