import { Settings } from "lucide-react";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { PasteKeyForm } from "../../docks/settings/providers/PasteKeyForm.tsx";
import { openSettingsTab } from "../../docks/settings/settings-view.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Dialog } from "../../kit/overlays/Dialog.tsx";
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

  return (
    <Dialog
      isOpen={isOpen}
      onClose={onClose}
      title="Choose a model"
      buttons={
        <Button kind="quiet" icon={Settings} className="mr-auto" onClick={openSettings}>
          More about models
        </Button>
      }
    >
      <div className="flex flex-col gap-4">
        <ReadyModels onChosen={onClose} />
        <PasteKeyForm onConnected={onClose} />
      </div>
    </Dialog>
  );
}
