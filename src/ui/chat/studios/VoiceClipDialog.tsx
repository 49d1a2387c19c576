/*
 * Takes a recording and a mood from the owner and gives them to a bot as its voice, either as a
 * clip or copied by ElevenLabs. The form first checks that the file can be decoded, then turns it
 * into a data URL and hands it to the bot manager. A failure keeps the dialog open with a message.
 * Success shows a toast, closes the dialog and then plays a sample.
 */
import { useState } from "react";
import { botManager } from "#bots/manager/bot-manager.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { sampleRate } from "#common/voice/speech-models.ts";
import { toDataUrl } from "#platform/data-url.ts";
import { isLocalOnly } from "#settings/chosen-model.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { FileButton } from "../../kit/controls/FileButton.tsx";
import { Checkbox } from "../../kit/fields/Checkbox.tsx";
import { Field } from "../../kit/fields/Field.tsx";
import { Select } from "../../kit/fields/Select.tsx";
import { Spinner } from "../../kit/signs/Spinner.tsx";
import { DialogForm, FormDialog } from "../../kit/overlays/FormDialog.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";

const moods = [
  { value: "default", label: "None in particular" },
  { value: "happy", label: "Happy" },
  { value: "excited", label: "Excited" },
  { value: "flirty", label: "Flirty" },
  { value: "empathetic", label: "Caring" },
  { value: "sad", label: "Sad" },
  { value: "angry", label: "Angry" },
  { value: "whisper", label: "Whispering" },
] as const;
/**
 * Derived from the table above, so a mood added there is at once allowed here. This depends on `as
 * const`, without which the type would be plain string.
 */
type Mood = (typeof moods)[number]["value"];

/** Some minutes, and as much as ElevenLabs takes. */
const mostBytes = 10 * 1024 * 1024;

interface VoiceClipDialogProps {
  bot: BotRecord;
  onClose: () => void;
}

/**
 * Open for as long as it is mounted; the parent closes it by no longer rendering it once `onClose`
 * has been called.
 */
export function VoiceClipDialog({ bot, onClose }: VoiceClipDialogProps) {
  return (
    <FormDialog isOpen onClose={onClose} title={`A recorded voice for ${bot.name}`} submitLabel="Import">
      <VoiceClipForm bot={bot} onDone={onClose} />
    </FormDialog>
  );
}

function VoiceClipForm({ bot, onDone }: { bot: BotRecord; onDone: () => void }) {
  // Worked out once, when the form mounts, so the choice between checkbox and explanation does not
  // change while the form is in use. A key of blanks counts as none.
  const [canClone] = useState(() => Boolean(loadSettings().elevenlabsApiKey?.trim()) && !isLocalOnly(loadSettings()));
  const [file, setFile] = useState<File | null>(null);
  const [mood, setMood] = useState<Mood>("default");
  // Copying is ticked from the start where it is possible. Elsewhere the checkbox is not rendered,
  // so this stays false.
  const [isCloned, setIsCloned] = useState(canClone);
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState("");

  async function importClip() {
    const problem = await problemOf(file);
    // An empty text here also removes the message of an earlier attempt.
    setError(problem);
    // `problemOf` already reports a missing file; the second test tells TypeScript that `file` is
    // not null below.
    if (problem || !file) return;
    setIsBusy(true);
    const clip = { fileName: file.name, emotionTag: mood, cloneWithElevenLabs: isCloned };
    // The one catch covers both reading the file and importing it, and turns a rejection into the
    // same shape as a refused import, so the busy sign below is taken away in either case.
    const { ok, message, clonedVoiceId } = await toDataUrl(file)
      .then((dataUrl) => botManager.importOrCloneVoiceForBot(bot.id, { ...clip, dataUrl }))
      .catch(() => ({ ok: false, message: "Failed to import audio file.", clonedVoiceId: undefined }));
    setIsBusy(false);
    if (!ok) return setError(message);
    // An import can succeed without the copy: if copying was asked for and no voice id came back,
    // the toast has the tone of a failure although the dialog closes.
    showToast(message, { tone: isCloned && !clonedVoiceId ? "failed" : "done" });
    onDone();
    // Not awaited, so the sample starts after the dialog has been told to close and does not hold
    // up the submit.
    void letHear(bot.id, mood, clonedVoiceId !== undefined);
  }

  return (
    <DialogForm onSubmit={importClip}>
      <Field label="Recording" error={error} hint={file?.name ?? "Half a minute in which only this voice is heard is best."}>
        <FileButton accept="audio/*" onFiles={([chosen]) => setFile(chosen ?? null)}>{file ? "Choose another" : "Choose a file"}</FileButton>
      </Field>
      <Field label="Mood">
        <Select options={moods} value={mood} onChange={setMood} />
      </Field>
      {canClone
        ? <Checkbox label="Let ElevenLabs copy the voice, so that the bot speaks with it" isChecked={isCloned} onChange={setIsCloned} />
        : <p className="text-soft">To speak like this, a bot needs ElevenLabs or a server of your own: see “Voice” in the settings. Until then you hear only the recording itself.</p>}
      {isBusy && <output className="flex items-center gap-2 text-soft"><Spinner /> {isCloned ? "ElevenLabs listens to it…" : `Importing "${file?.name}" voice model...`}</output>}
    </DialogForm>
  );
}

/** "" for a recording that can be heard. */
async function problemOf(file: File | null): Promise<string> {
  if (!file) return "Choose a recording first.";
  // The limit itself is allowed: a file of exactly 10,485,760 bytes passes. The size is tested
  // before the file is read into memory.
  if (file.size > mostBytes) return "This recording is too long. Half a minute is enough.";
  try {
    // Decoding is only a trial and its result is dropped. One channel and one frame are enough for
    // the context, as nothing is rendered with it. A file that cannot be decoded rejects and lands
    // in the catch.
    await new OfflineAudioContext(1, 1, sampleRate).decodeAudioData(await file.arrayBuffer());
    return "";
  } catch {
    return "Nothing can be heard in this file. Choose a recording, such as a WAV or MP3 file.";
  }
}

/** The recording itself, or the voice that was copied from it. */
async function letHear(botId: string, mood: Mood, isCopied: boolean): Promise<void> {
  // Looks the bot up by id, because the `bot` prop of the form dates from before the import.
  const { voiceProfile = {}, name } = botManager.resolveTargetBot(botId);
  // For a copied voice the clips are left out of the profile handed on, so that the copy is heard
  // and not the recording. The stored profile is not touched.
  const voice = isCopied ? { ...voiceProfile, emotionalAudioClips: {} } : voiceProfile;
  // Voice is switched on for this one call only; nothing is saved to the settings.
  await botVoiceEngine.auditionBotEmotion(mood, `Hello, I'm ${name}. This is how I sound.`, { ...loadSettings(), voiceEnabled: true }, voice, botId);
}
