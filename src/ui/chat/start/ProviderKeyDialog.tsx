/*
 * Lets the owner get to a model from within the chat, by picking one that is ready or by pasting a
 * key. Both ways report success through onReady, which closes the dialog. The buttons at its foot
 * and the recovery link leave for a tab of the settings instead.
 */
import { useState } from "react";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { ProviderId } from "#settings/app-settings.ts";
import { PasteKeyForm } from "../../docks/settings/providers/PasteKeyForm.tsx";
import { openSettings } from "../../docks/settings/settings-view.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Dialog } from "../../kit/overlays/Dialog.tsx";
import { ReadyModels } from "./ReadyModels.tsx";

interface ProviderKeyDialogProps {
  isOpen: boolean;
  onClose: () => void;
}

/** The shortest way to a model that answers. All else about models stands in the settings. */
export function ProviderKeyDialog({ isOpen, onClose }: ProviderKeyDialogProps) {
  // Closes this dialog before the settings open. The tab's type is taken from openSettings, so a
  // tab it doesn't accept fails to compile.
  function goOnIn(tab: Parameters<typeof openSettings>[0]) {
    onClose();
    openSettings(tab);
  }

  return (
    <Dialog
      isOpen={isOpen}
      onClose={onClose}
      title="Choose a model"
      buttons={
        <>
          <Button kind="quiet" className="mr-auto -ml-3" onClick={() => goOnIn("models")}>
            More about models
          </Button>
          <Button onClick={() => goOnIn("local_brain")}>
            Set up a local model
          </Button>
        </>
      }
    >
      <ModelWays onReady={onClose} onRecovery={() => goOnIn("security")} />
    </Dialog>
  );
}

/**
 * The form reports the provider whose key it is trying, and the list above leaves that provider
 * out. The line about the recovery kit depends on a shell bridge that can import one.
 */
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
