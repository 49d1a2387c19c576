import { Paintbrush } from "lucide-react";
import { useState } from "react";
import { botManager } from "#bots/manager/bot-manager.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { ConfirmDialog } from "../../kit/overlays/ConfirmDialog.tsx";

/** Has a portrait drawn for each bot. */
export function FacesForAll({ onStatus }: { onStatus: (status: string) => void }) {
  const count = useServiceState(botManager, ({ bots }) => bots.length);
  const [isAsking, setIsAsking] = useState(false);
  const [isDrawing, setIsDrawing] = useState(false);

  async function draw() {
    setIsDrawing(true);
    onStatus(`Drawing faces for ${count} bots…`);
    const options = { mode: "generate_3d", onProgress: onStatus } as const;
    onStatus(await botManager.autoFindAndInstallFacesForAllBots("", options).catch(reasonOf));
    setIsDrawing(false);
  }

  return (
    <>
      <Button icon={Paintbrush} isBusy={isDrawing} onClick={() => setIsAsking(true)}>Faces for all</Button>
      <ConfirmDialog
        isOpen={isAsking}
        title={`Draw faces for all ${count} bots?`}
        text="Your Gemini key pays for each picture. Faces that you have made or brought stay in the library."
        confirmLabel="Draw them"
        onConfirm={() => void draw()}
        onClose={() => setIsAsking(false)}
      />
    </>
  );
}
