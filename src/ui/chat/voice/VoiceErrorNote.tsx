/*
 * Shows a voice error that can be dismissed and, where the missing speech recogniser is the cause,
 * offers its download in the same place. The button gives way to a progress display while the
 * download runs, and success clears the error.
 */
import { X } from "lucide-react";
import { needsRecogniserText } from "#voice/listening/why-nobody-listens.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { StatusDot } from "../../kit/signs/StatusDot.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { voiceError } from "./live-voice.ts";
import { downloadSpeechModel, inMb, useSpeechModel } from "./speech-models.ts";
import { SpeechDownload } from "./SpeechDownload.tsx";

/** Why the studio doesn't hear the owner, and what helps where that is a download. */
export function VoiceErrorNote({ children }: { children: string }) {
  const recogniser = useSpeechModel("whisper");
  // The cause is told by comparing the exact text, so the message must reach this note unchanged.
  // `=== false` also rules out a model whose state isn't known yet.
  const canDownload = children === needsRecogniserText && recogniser?.isInstalled === false;
  // The empty string stands for no error, on which `VoiceNotes` takes this note away.
  const close = () => voiceError.update("");

  async function download() {
    // Without success the note stays, and with it the way to try again.
    if (!(await downloadSpeechModel("whisper"))) return;
    close();
    showToast("The studio understands you now. Press the microphone, and talk.", { tone: "done" });
  }

  return (
    <div className="flex flex-col gap-2 rounded-control border border-line bg-raised py-1 pr-1.5 pl-3">
      <div data-tone={canDownload ? "waiting" : "failed"} className="flex flex-wrap items-center gap-2">
        <StatusDot />
        <p role="alert" className="min-w-0 flex-1 py-1 max-tablet:basis-3/4">{children}</p>
        {canDownload && !recogniser.isDownloading && (
          <Button size="small" className="max-tablet:order-last max-tablet:mb-1 max-tablet:ml-4" onClick={() => void download()}>{`Download ${inMb(recogniser.bytes)}`}</Button>
        )}
        <IconButton icon={X} label="Dismiss" size="small" onClick={close} />
      </div>
      {canDownload && recogniser.isDownloading && <SpeechDownload model={recogniser} />}
    </div>
  );
}
