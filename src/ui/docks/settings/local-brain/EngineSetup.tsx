/*
 * Shows whether llama.cpp is installed, and installs or renews it. The button only starts
 * `setUpLlamaCppEngine`; what is drawn comes from `useLocalBrain`. While there is progress, the
 * bar takes the button's place, so a second run can't be started from here.
 */
import { Button } from "../../../kit/controls/Button.tsx";
import { ProgressBar } from "../../../kit/signs/ProgressBar.tsx";
import { engineDeviceOf, setUpLlamaCppEngine } from "./engine-setup.ts";
import { useLocalBrain } from "./use-local-brain.ts";

/** llama.cpp, which runs sparse mixture-of-experts models from system memory. */
export function EngineSetup() {
  const { engine, engineProgress } = useLocalBrain();
  // An engine that isn't known yet counts as not installed. The button then offers to install, but
  // neither a version nor an error is shown until `engine` is there.
  const isInstalled = engine?.installed ?? false;
  return (
    <div className="flex flex-col gap-3">
      <p className="text-soft">
        llama.cpp runs models that are too large for the graphics card from system memory. It uses the model files that Ollama has.
      </p>
      {engineProgress ? (
        <div className="flex flex-col gap-2">
          <ProgressBar label="Installing llama.cpp" value={engineProgress.percent / 100} />
          <p className="text-soft tabular-nums">{engineProgress.detail}</p>
        </div>
      ) : (
        <div className="flex flex-wrap items-center gap-3">
          <Button onClick={() => void setUpLlamaCppEngine(isInstalled)}>{isInstalled ? "Get the newest version" : "Install llama.cpp"}</Button>
          <output className="wrap-anywhere">
            {engine && (isInstalled
              ? `Version ${engine.version ?? "unknown"} is installed and uses ${engineDeviceOf(engine)}.`
              : <span className="text-failed">{engine.error}</span>)}
          </output>
        </div>
      )}
    </div>
  );
}
