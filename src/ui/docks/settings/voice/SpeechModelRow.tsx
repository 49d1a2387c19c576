/*
 * Shows one speech model with its size and the action that fits its state: download, go on, or
 * remove after a question. The state comes in with the model prop, and the actions go to the
 * speech-models module, so the row changes when its parent passes a newer state. Its own state is
 * only whether the question is open.
 */
import { useState } from "react";
import type { SpeechModelState } from "#common/operations/voice-operations.ts";
import { downloadSpeechModel, inMb, removeSpeechModel } from "../../../chat/voice/speech-models.ts";
import { SpeechDownload } from "../../../chat/voice/SpeechDownload.tsx";
import { Button } from "../../../kit/controls/Button.tsx";
import { ConfirmDialog } from "../../../kit/overlays/ConfirmDialog.tsx";
import { showToast } from "../../../kit/overlays/show-toast.ts";

/**
 * The name also appears in the question before removal, and the purpose gives way to the model's
 * error while there is one.
 */
interface SpeechModelRowProps {
  model: SpeechModelState;
  name: string;
  purpose: string;
}

/** One download that speech can use: how large it is, whether it is here, and the way to get or remove it. */
export function SpeechModelRow({ model, name, purpose }: SpeechModelRowProps) {
  const { id, bytes, receivedBytes, isInstalled, isDownloading, error } = model;
  const [isAsking, setIsAsking] = useState(false);

  async function remove() {
    // The outcome tells of a failure by its ok field, and only that is shown. Success needs no
    // message, since the row follows the model.
    const outcome = await removeSpeechModel(id);
    if (!outcome.ok) showToast(outcome.error, { tone: "failed" });
  }

  // Bytes already received turn "Download" into "Go on", but the same call is made for both. While
  // a download runs, SpeechDownload takes the place of the size and the button.
  return (
    <div className="flex flex-col gap-2">
      <div className="flex items-center gap-3">
        <div className="min-w-0 flex-1">
          <p>{name}</p>
          <p className={error ? "text-failed" : "text-soft"}>{error ?? purpose}</p>
        </div>
        {!isDownloading && <span className="shrink-0 text-soft tabular-nums">{inMb(bytes)}</span>}
        {isInstalled && <Button onClick={() => setIsAsking(true)}>Remove</Button>}
        {!isInstalled && !isDownloading && (
          <Button onClick={() => void downloadSpeechModel(id)}>{receivedBytes > 0 ? "Go on" : "Download"}</Button>
        )}
      </div>
      {isDownloading && <SpeechDownload model={model} />}
      <ConfirmDialog
        isOpen={isAsking}
        onClose={() => setIsAsking(false)}
        title={`Remove “${name}”?`}
        text={`That frees ${inMb(bytes)}. You can download it again at any time.`}
        confirmLabel="Remove"
        isDangerous
        onConfirm={() => void remove()}
      />
    </div>
  );
}
