/*
 * Gathers what decides how the owner is heard: the speech model, the microphone, a playback of the
 * last recording and the threshold against room noise. The parts don't pass data to one another;
 * they meet in the shared services, chiefly botVoiceEngine, the settings store and voiceFocus.
 * Microphones are listed unasked only where permission already stands; otherwise a button starts
 * it.
 */
import { useEffect, useState } from "react";
import { currentSettings, updateSettings } from "#settings/settings-store.ts";
import { voiceFocus } from "#voice/listening/voice-focus.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { changeMicrophone, recordUndisturbed } from "../../../chat/voice/live-voice.ts";
import { canUseSpeechModels, useSpeechModel } from "../../../chat/voice/speech-models.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { Field } from "../../../kit/fields/Field.tsx";
import { Select } from "../../../kit/fields/Select.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { showToast } from "../../../kit/overlays/show-toast.ts";
import { SettingsSection } from "../SettingsSection.tsx";
import { SpeechModelRow } from "./SpeechModelRow.tsx";

/** What the studio understands the owner by. */
export function ListeningSection() {
  const recogniser = useSpeechModel("whisper");
  // An installed model keeps its row even where speech models can't be used, so it doesn't vanish
  // while it is still there.
  const isUsable = useServiceState(botVoiceEngine.status, canUseSpeechModels);
  return (
    <SettingsSection title="Listening" hint="For the microphone button beside the text field.">
      {recogniser && (isUsable || recogniser.isInstalled) && (
        <SpeechModelRow model={recogniser} name="Understands English" purpose="On this computer: nothing that you say leaves it." />
      )}
      <MicrophoneChoice />
      <LastRecording />
      <RoomNoise />
    </SettingsSection>
  );
}

/**
 * Browsers may list the system's device under this id. It is the value of the first option here,
 * but is stored as an empty text.
 */
const usual = "default";

/**
 * A new choice is saved before changeMicrophone runs, so that call comes after the setting has
 * changed.
 */
function MicrophoneChoice() {
  const selectedMicId = useServiceState(currentSettings, (settings) => settings.selectedMicId);
  const [microphones, setMicrophones] = useState<readonly MediaDeviceInfo[]>([]);

  useEffect(() => {
    // Else the browser would ask an owner who only looks at his settings.
    void mayUseMicrophone().then((isAllowed) => (isAllowed ? botVoiceEngine.getAvailableMicrophones() : [])).then(setMicrophones);
  }, []);

  // Drops the "default" device, which has its own option, and devices without an id, which
  // browsers give while permission is missing and which couldn't be chosen.
  const named = microphones.filter(({ deviceId }) => deviceId && deviceId !== usual).map(({ deviceId, label }) => ({ value: deviceId, label: label || "Unnamed microphone" }));
  // If the stored microphone is unplugged, the list shows the system's choice and the hint says
  // so. The stored id isn't touched, so it is selected again once a later listing contains it.
  const isConnected = named.some(({ value }) => value === selectedMicId);
  return (
    <Field label="Microphone" hint={selectedMicId && microphones.length > 0 && !isConnected ? "The chosen one isn't connected." : undefined}>
      {microphones.length > 0 ? (
        <Select
          options={[{ value: usual, label: "The system's choice" }, ...named]}
          value={isConnected && selectedMicId ? selectedMicId : usual}
          onChange={(id) => void updateSettings((settings) => ({ ...settings, selectedMicId: id === usual ? "" : id })).then(changeMicrophone)}
        />
      ) : (
        <Button className="w-fit" onClick={() => void botVoiceEngine.getAvailableMicrophones().then(setMicrophones)}>Choose…</Button>
      )}
    </Field>
  );
}

/** A microphone that is too far away, or the wrong one, is heard at once. */
function LastRecording() {
  // The button is there during a live session only.
  const isLive = useServiceState(botVoiceEngine.status, ({ isLiveSession }) => isLiveSession);
  if (!isLive) return null;
  return (
    <Field label="How you sound" hint="Say something, then hear what the studio has heard.">
      <Button className="w-fit" onClick={() => void botVoiceEngine.playLastRecordedMicAudio()}>Play it</Button>
    </Field>
  );
}

/**
 * Looks up the permission without asking for it. A browser without the permissions interface gives
 * undefined, a rejected query null, and an undecided owner "prompt"; they all count as no.
 */
async function mayUseMicrophone(): Promise<boolean> {
  const status = await navigator.permissions?.query({ name: "microphone" }).catch(() => null);
  return status?.state === "granted";
}

/** What is quieter than the owner at his desk isn't taken for speech. */
function RoomNoise() {
  const threshold = useServiceState(voiceFocus, ({ nearFieldThresholdDbfs }) => nearFieldThresholdDbfs);
  const [status, setStatus] = useState("");

  async function calibrateNearFieldGate() {
    // Runs the measurement inside recordUndisturbed and hands it setStatus, so its progress shows
    // as the hint of the field.
    const result = await recordUndisturbed(() => botVoiceEngine.calibrateNearFieldNoiseFloorInteractive(setStatus));
    // On failure the reason takes the place of the hint, and no toast appears.
    if (!result.ok) return setStatus(`⚠️ ${result.error}`);
    const { recommendedThresholdDbfs, ambientDbfs } = result;
    showToast(`🎚️ Near-Field Mic Gate calibrated to ${recommendedThresholdDbfs} dBFS (room floor ${ambientDbfs} dBFS).`);
  }

  // Compares with undefined because 0 is a number like any other here. A threshold of -42 reads
  // "only what is louder than -42 dBFS counts as speech."
  const measured = threshold === undefined ? "If the studio misses what you say, or takes a fan or other voices for yours, let it hear your quiet room." : `Measured: only what is louder than ${threshold} dBFS counts as speech.`;
  return (
    <Field label="Noise of the room" hint={status || measured}>
      <Button className="w-fit" onClick={calibrateNearFieldGate}>Measure</Button>
    </Field>
  );
}
