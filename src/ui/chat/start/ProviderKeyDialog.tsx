import { useState } from "react";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import type { ProviderId } from "#settings/app-settings.ts";
import { PasteKeyForm } from "../../docks/settings/providers/PasteKeyForm.tsx";
import { openRecoverySettings } from "../../docks/settings/security/recovery-reminder.ts";
import { openSettingsTab } from "../../docks/settings/settings-view.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Dialog } from "../../kit/overlays/Dialog.tsx";
import { openLocalModels } from "./open-local-models.ts";
import { ReadyModels } from "./ReadyModels.tsx";

interface ProviderKeyDialogProps {
  isOpen: boolean;
  onClose: () => void;
}

/** The shortest way to a model that answers. All else about models stands in the settings. */
export function ProviderKeyDialog({ isOpen, onClose }: ProviderKeyDialogProps) {
  function openSettings() {
    onClose();
    openSettingsTab("models");
    sendWindowEvent("daravor-open-right-dock", "settings");
  }

  function openRecovery() {
    onClose();
    openRecoverySettings();
  }

  function setUpLocalModel() {
    onClose();
    openLocalModels();
  }

  return (
    <Dialog
      isOpen={isOpen}
      onClose={onClose}
      title="Choose a model"
      buttons={
        <>
          <Button kind="quiet" className="mr-auto -ml-3" onClick={openSettings}>
            More about models
          </Button>
          <Button onClick={setUpLocalModel}>
            Set up a local model
          </Button>
        </>
      }
    >
      <ModelWays onReady={onClose} onRecovery={openRecovery} />
    </Dialog>
  );
}

function ModelWays({ onReady, onRecovery }: { onReady: () => void; onRecovery: () => void }) {
  const [onTrial, setOnTrial] = useState<ProviderId | null>(null);
  return (
    <div className="flex flex-col gap-4">
      <ReadyModels except={onTrial} onChosen={onReady} />
      <PasteKeyForm onTry={setOnTrial} onConnected={onReady} />
      {getShellBridge()?.importRecoveryBundle && (
        <p className="text-soft">
          New on this computer? <button type="button" className="text-strong underline" onClick={onRecovery}>Your recovery kit</button> brings your keys back.
        </p>
      )}
    </div>
  );
}
