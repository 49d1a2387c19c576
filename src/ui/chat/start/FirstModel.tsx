/*
 * Offers the ways to a first model: take the local one that is installed, add a key, or go to the
 * settings to set up a local one. What useLocalBrain reports decides which of them are shown. A
 * running setup shows its progress in place of the obstacle's text and of the setup button.
 */
import { Cpu, HardDriveDownload } from "lucide-react";
import { SetupProgress } from "../../docks/settings/local-brain/SetupProgress.tsx";
import { useLocalBrain } from "../../docks/settings/local-brain/use-local-brain.ts";
import { answerWith } from "../../docks/settings/providers/provider-changes.ts";
import { openSettings } from "../../docks/settings/settings-view.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { focusComposer } from "../composer/focus-composer.ts";

/** One that is on this computer answers at one click. */
export function FirstModel({ onAddKey }: { onAddKey: () => void }) {
  const { setup, obstacle, profile, isInstalled } = useLocalBrain();
  const model = profile.activeOllamaModel;
  // A running setup rules this out even if the model is already installed, so the progress and the
  // button to use it don't appear together.
  const isReady = !setup && isInstalled(model);

  function takeLocalModel() {
    // The button is gone afterwards.
    focusComposer();
    void answerWith("local", model);
  }

  // At most one button is primary: the local model if it is ready, otherwise the key, and none
  // while a setup runs.
  return (
    <>
      {setup && (
        <div className="w-full max-w-[440px] rounded-control border border-line-strong bg-raised p-3 text-left">
          <SetupProgress setup={setup} />
        </div>
      )}
      {obstacle && !setup && <p className="max-w-[440px] text-soft">{obstacle.text}</p>}
      <div className="flex max-w-full flex-wrap justify-center gap-2">
        {isReady && (
          <Button kind="primary" icon={Cpu} className="max-w-full" onClick={takeLocalModel}>
            <span className="truncate">Use {model}</span>
          </Button>
        )}
        <Button kind={isReady || setup ? "secondary" : "primary"} onClick={onAddKey}>
          Add a key
        </Button>
        {!isReady && !setup && (
          <Button icon={HardDriveDownload} onClick={() => openSettings("local_brain")}>
            Set up a local model
          </Button>
        )}
      </div>
    </>
  );
}
