import { Cpu, HardDriveDownload, Sparkle } from "lucide-react";
import { BrandConfig } from "#settings/brand-config.ts";
import { localBrain } from "../../docks/settings/local-brain/local-brain-state.ts";
import { SetupProgress } from "../../docks/settings/local-brain/SetupProgress.tsx";
import { useLocalBrain } from "../../docks/settings/local-brain/use-local-brain.ts";
import { answerWith } from "../../docks/settings/providers/provider-changes.ts";
import { openSettings } from "../../docks/settings/settings-view.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { focusComposer } from "../composer/focus-composer.ts";

const { assistantName } = BrandConfig;

interface EmptyChatProps {
  /** No model can be reached yet. */
  needsKey: boolean;
  onAddKey: () => void;
}

/** Above the composer of a chat without messages. */
export function EmptyChat({ needsKey, onAddKey }: EmptyChatProps) {
  const isModelComing = useServiceState(localBrain, ({ setup }) => setup !== null);
  const wish = isModelComing ? `${assistantName}'s model is on its way` : `Give ${assistantName} a model to think with`;
  return (
    <div className="flex flex-col items-center gap-4 px-6 text-center">
      <Sparkle aria-hidden strokeWidth={1} className="size-7 fill-accent text-accent" />
      <p className="max-w-[30ch] text-heading font-semibold tracking-tight text-balance">
        {needsKey ? wish : "What shall we get done?"}
      </p>
      {needsKey && <FirstModel onAddKey={onAddKey} />}
    </div>
  );
}

/** One that is on this computer answers at one click. */
function FirstModel({ onAddKey }: Pick<EmptyChatProps, "onAddKey">) {
  const { setup, obstacle, profile, isInstalled } = useLocalBrain();
  const model = profile.activeOllamaModel;
  const isReady = !setup && isInstalled(model);

  function takeLocalModel() {
    // The button is gone afterwards.
    focusComposer();
    void answerWith("local", model);
  }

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
