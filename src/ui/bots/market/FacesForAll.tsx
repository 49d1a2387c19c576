import { Paintbrush } from "lucide-react";
import { useState } from "react";
import { botManager } from "#bots/manager/bot-manager.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { ConfirmDialog } from "../../kit/overlays/ConfirmDialog.tsx";
import { needsGeminiKey, useGeminiKey } from "../use-gemini-key.ts";

/** Has a portrait drawn for each bot. */
export function FacesForAll({ onStatus }: { onStatus: (status: string) => void }) {
  const count = useServiceState(botManager, ({ bots }) => bots.length);
  const hasKey = useGeminiKey();
  const [isAsking, setIsAsking] = useState(false);
  const [isDrawing, setIsDrawing] = useState(false);

  async function draw() {
    setIsDrawing(true);
    onStatus(`Drawing faces for ${count} bots…`);
    onStatus(await botManager.autoFindAndInstallFacesForAllBots("", { mode: "generate_3d" }));
    setIsDrawing(false);
  }

  return (
    <>
      <Button icon={Paintbrush} isBusy={isDrawing} onClick={() => (hasKey ? setIsAsking(true) : onStatus(needsGeminiKey))}>Faces for all</Button>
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
