/*
 * Draws the progress of one speech model's download, with a button that cancels it by the model's
 * id.
 */
import type { SpeechModelState } from "#common/operations/voice-operations.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { ProgressBar } from "../../kit/signs/ProgressBar.tsx";
import { cancelSpeechDownload, inMb } from "./speech-models.ts";

/** Of a download that runs, wherever it is shown. */
export function SpeechDownload({ model: { id, bytes, receivedBytes } }: { model: SpeechModelState }) {
  // With 45,600,000 of 91,200,000 bytes received, the bar stands at 0.5 and the text begins with
  // 46.
  return (
    <div className="flex items-center gap-3">
      <ProgressBar label="Download" value={receivedBytes / bytes} isAlive />
      <span className="shrink-0 text-soft tabular-nums">
        {Math.round(receivedBytes / 1e6)} of {inMb(bytes)}
      </span>
      <Button size="small" onClick={() => void cancelSpeechDownload(id)}>
        Cancel
      </Button>
    </div>
  );
}
