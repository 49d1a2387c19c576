/*
 * Offers the download of the speech model when recordings are attached that can't be understood
 * without it. After the download it transcribes the recordings one by one and writes the words
 * into the draft, where they go along as extractedText. It shows nothing where speech models can't
 * be used, or where the model is already installed.
 */
import { useState } from "react";
import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import { changeDraft } from "#conversation/session/composer-draft.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { canUseSpeechModels, downloadSpeechModel, inMb, useSpeechModel } from "../voice/speech-models.ts";
import { SpeechDownload } from "../voice/SpeechDownload.tsx";
import { attachmentSource } from "./attachment-source.ts";

/** Of attached recordings, a model reads only the words, and the studio first needs a download to hear any. */
export function UnheardRecordings({ recordings }: { recordings: readonly ChatAttachment[] }) {
  const recogniser = useSpeechModel("whisper");
  const canHear = useServiceState(botVoiceEngine.status, canUseSpeechModels);
  const [isListening, setIsListening] = useState(false);
  const names = recordings.map(({ name }) => `“${name}”`).join(", ");
  // Has to stand before the next check: the model is installed by then, and that check would hide
  // the notice while the recordings are still being heard.
  if (isListening) return <output className="px-3 pt-2 text-soft">Listening to {names}…</output>;
  if (!canHear || !recogniser || recogniser.isInstalled) return null;

  async function download() {
    // Without a finished download nothing is heard, and the offer stays on screen.
    if (!(await downloadSpeechModel("whisper"))) return;
    setIsListening(true);
    // In turn, so that the recogniser gets one recording at a time.
    for (const recording of recordings) await hear(recording);
    setIsListening(false);
  }

  return (
    <div className="flex flex-col gap-2 px-3 pt-2">
      <div className="flex flex-wrap items-center justify-between gap-2">
        <p className="min-w-60 flex-1">{recogniser.error ?? `To understand what is said in ${names}, the studio needs a download. It knows English, and the recording stays on this computer.`}</p>
        {!recogniser.isDownloading && <Button size="small" onClick={download}>{`Download ${inMb(recogniser.bytes)}`}</Button>}
      </div>
      {recogniser.isDownloading && <SpeechDownload model={recogniser} />}
    </div>
  );
}

/** The words join the recording, unless it was sent or taken out meanwhile. */
async function hear(recording: ChatAttachment): Promise<void> {
  const source = attachmentSource(recording);
  // A recording that can't be fetched becomes null and is skipped, so the ones after it still get
  // their turn.
  const sound = source && (await fetch(source).then((answer) => answer.blob(), () => null));
  const extractedText = sound ? await botVoiceEngine.transcribeAudioFileOrBuffer(sound) : "";
  if (!extractedText) return;
  // Goes by id through the attachments as they are now, not as they were when listening began. If
  // the recording is gone, no id matches and nothing is added.
  changeDraft(({ attachments }) => ({ attachments: attachments.map((other) => (other.id === recording.id ? { ...other, extractedText } : other)) }));
}
