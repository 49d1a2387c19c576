import { X } from "lucide-react";
import { Button } from "../../kit/controls/Button.tsx";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { StatusDot } from "../../kit/signs/StatusDot.tsx";
import { voiceError } from "./live-voice.ts";
import { downloadSpeechModel, inMb, useSpeechModel } from "./speech-models.ts";
import { SpeechDownload } from "./SpeechDownload.tsx";

/** Why the studio doesn't hear the owner, and what helps where that is a download. */
export function VoiceErrorNote({ children }: { children: string }) {
  const recogniser = useSpeechModel("whisper");
  const canDownload = recogniser?.isInstalled === false;
  const close = () => voiceError.update("");

  async function download() {
    if (await downloadSpeechModel("whisper")) close();
  }

  return (
    <div className="flex flex-col gap-2 rounded-control border border-line bg-raised py-1 pr-1.5 pl-3">
      <div data-tone={canDownload ? "waiting" : "failed"} className="flex items-center gap-2">
        <StatusDot />
        <p role="alert" className="min-w-0 flex-1 py-1">{children}</p>
        {canDownload && !recogniser.isDownloading && (
          <Button size="small" onClick={() => void download()}>{`Download ${inMb(recogniser.bytes)}`}</Button>
        )}
        <IconButton icon={X} label="Dismiss" size="small" onClick={close} />
      </div>
      {recogniser?.isDownloading && <SpeechDownload model={recogniser} />}
    </div>
  );
}
