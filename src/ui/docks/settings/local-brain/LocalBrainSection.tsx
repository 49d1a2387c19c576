import { useEffect } from "react";
import { localModelHost } from "#models/local/local-model-host.ts";
import { Fold } from "../Fold.tsx";
import { HardwareTiers } from "./cards/HardwareTiers.tsx";
import { ModelCatalogue } from "./cards/ModelCatalogue.tsx";
import { RecommendedSetups } from "./cards/RecommendedSetups.tsx";
import { RolePinRows } from "./cards/RolePinRows.tsx";
import { InstalledModels } from "./InstalledModels.tsx";
import { localBrain } from "./local-brain-state.ts";
import { scanLocalModelServer } from "./scan-model-server.ts";
import { SwapModelDialog } from "./SwapModelDialog.tsx";
import { ThisComputer } from "./ThisComputer.tsx";

/** Sets up the models that run on this computer. */
export function LocalBrainSection() {
  useEffect(lookOnReturn, []);
  return (
    <>
      <ThisComputer />
      <InstalledModels />
      <div className="flex flex-col gap-2 py-4 [&>details[open]]:pb-5">
        <Fold label="Other set-ups">
          <RecommendedSetups />
        </Fold>
        <Fold label="By kind of computer">
          <HardwareTiers />
        </Fold>
        <Fold label="A model for each kind of work">
          <RolePinRows />
        </Fold>
        <Fold label="All models">
          <ModelCatalogue />
        </Fold>
      </div>
      <SwapModelDialog />
    </>
  );
}

/** Looks for models at first, and when the owner comes back, perhaps from installing Ollama. */
function lookOnReturn(): () => void {
  const look = () => {
    const isMissing = !localModelHost.getProfile().ollamaOnline;
    if (isMissing && !localBrain.getState().setup) void scanLocalModelServer();
  };
  const { status, setup } = localBrain.getState();
  if (!status && !setup) void scanLocalModelServer();
  window.addEventListener("focus", look);
  return () => window.removeEventListener("focus", look);
}
