/*
 * Puts two gates before a job that costs the owner money: the click checks for a key, and the
 * dialog asks for consent. Then draw runs the job, and its progress and its result go to the same
 * onStatus.
 */
import { Paintbrush } from "lucide-react";
import { useState } from "react";
import { botManager } from "#bots/manager/bot-manager.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { ConfirmDialog } from "../../kit/overlays/ConfirmDialog.tsx";
import { needsGeminiKey, useGeminiKey } from "../use-gemini-key.ts";

/** Has a portrait drawn for each bot that has none. */
export function FacesForAll({ onStatus }: { onStatus: (status: string) => void }) {
  const hasKey = useGeminiKey();
  const [isAsking, setIsAsking] = useState(false);
  const [isDrawing, setIsDrawing] = useState(false);

  async function draw() {
    setIsDrawing(true);
    const options = { mode: "generate_3d", onProgress: onStatus } as const;
    // A rejection becomes text through reasonOf, so a failure is reported in the same way as a
    // result, and the next line is still reached to end the busy state of the button.
    onStatus(await botManager.autoFindAndInstallFacesForAllBots("", options).catch(reasonOf));
    setIsDrawing(false);
  }

  return (
    <>
      <Button icon={Paintbrush} isBusy={isDrawing} onClick={() => (hasKey ? setIsAsking(true) : onStatus(needsGeminiKey))}>Faces for all</Button>
      <ConfirmDialog
        isOpen={isAsking}
        title="Give all bots faces?"
        text="Those that have one of their own keep it. For each of the others Gemini draws one, and your key pays for it."
        confirmLabel="Draw them"
        onConfirm={() => void draw()}
        onClose={() => setIsAsking(false)}
      />
    </>
  );
}
