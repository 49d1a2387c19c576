/*
 * Shows the settings section for the engine that runs sparse models, or nothing where it has no
 * use. It reads the shared local brain state and starts one lookup, whose answer comes back
 * through that same state. While a setup runs, the section holds a progress bar; otherwise it
 * holds a sentence and, for some installs, a button that starts the setup.
 */
import { useEffect } from "react";
import { isSparseMoeModel } from "#models/local/local-model-catalogue.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { Pill } from "../../../kit/signs/Pill.tsx";
import { ProgressBar } from "../../../kit/signs/ProgressBar.tsx";
import { SettingsSection } from "../SettingsSection.tsx";
import { lookForEngine, setUpLlamaCppEngine } from "./engine-setup.ts";
import { useLocalBrain } from "./use-local-brain.ts";

/** For owners who have a sparse model: what runs it, beside Ollama. */
export function SparseEngine() {
  const { profile, engine, engineSetup } = useLocalBrain();
  const isNeeded = profile.installedOllamaModels.some(isSparseMoeModel);
  // Runs once on mount, before the early return below, because hooks must run in the same order on
  // every render. The void makes the arrow return undefined; React would take a returned promise
  // for a cleanup function.
  useEffect(() => void lookForEngine(), []);
  // A running setup keeps the section visible even when no installed model is sparse, so its
  // progress doesn't vanish.
  if (!getShellBridge()?.llamaCppInstallEngine || !(isNeeded || engineSetup)) return null;
  // Before the lookup has answered there may be no engine object, and that counts as not
  // installed.
  const isInstalled = engine?.installed ?? false;

  return (
    <SettingsSection title="Engine for sparse models" aside={isInstalled && <Pill tone="done">Ready</Pill>}>
      {engineSetup ? (
        <div className="flex flex-col gap-2">
          <ProgressBar label="Setting up the engine" value={engineSetup.percent / 100} />
          <p className="text-soft tabular-nums wrap-anywhere">{engineSetup.detail}</p>
        </div>
      ) : (
        <div className="flex flex-wrap items-center gap-3">
          <p className="min-w-48 flex-1 text-soft wrap-anywhere">
            {isInstalled
              ? `llama.cpp ${engine?.version ?? ""} runs them from Ollama's files${engine?.devices[0] ? `, on ${engine.devices[0]}` : ""}.`
              : "llama.cpp runs large sparse models with little graphics memory, from the files that Ollama has. Until it is here, Ollama runs them."}
          </p>
          {/* A program that the owner installed by himself is his to renew. */}
          {engine?.installSource !== "found_on_this_computer" && (
            <Button onClick={() => void setUpLlamaCppEngine(isInstalled)}>{isInstalled ? "Update" : "Install the engine"}</Button>
          )}
        </div>
      )}
    </SettingsSection>
  );
}
