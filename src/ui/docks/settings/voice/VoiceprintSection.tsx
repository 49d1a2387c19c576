/*
 * Teaches the studio the owner's voice and lists the voices it listens to. The speech model has to
 * be installed first; then enrolling records through the voice engine, and forgetting goes over
 * the shell bridge. After either one succeeds the profiles are fetched again, so the list shows
 * what the shell holds and not what this component assumes. One status text serves both actions
 * and appears as the hint of the name field.
 */
import { useEffect, useState } from "react";
import type { VoiceprintProfile } from "#common/operations/voice-operations.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { recordUndisturbed } from "../../../chat/voice/live-voice.ts";
import { useSpeechModel } from "../../../chat/voice/speech-models.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { Field } from "../../../kit/fields/Field.tsx";
import { TextInput } from "../../../kit/fields/TextInput.tsx";
import { showToast } from "../../../kit/overlays/show-toast.ts";
import { SettingsSection } from "../SettingsSection.tsx";
import { SpeechModelRow } from "./SpeechModelRow.tsx";

/** Lets the studio answer only those whose voices it knows. */
export function VoiceprintSection() {
  const model = useSpeechModel("voiceprint");
  const [profiles, setProfiles] = useState<readonly VoiceprintProfile[]>([]);
  const [name, setName] = useState("");
  const [status, setStatus] = useState("");

  // The void matters: an effect that returned the promise would hand React something that is no
  // cleanup function.
  useEffect(() => void enrolledProfiles().then(setProfiles), []);

  async function enrollOwnerVoiceprint() {
    // The typed name comes first, then the one in the settings, then "Owner". Blanks count as
    // empty: with "  " typed and " Ada " in the settings, the label is "Ada".
    const label = (name.trim() || loadSettings().ownerName?.trim()) || "Owner";
    setStatus(`Starting 10-second mic calibration for ${label}...`);
    // The engine gets setStatus as its reporter, so its messages replace the starting text while
    // it records.
    const result = await recordUndisturbed(() => botVoiceEngine.enrollOwnerVoiceprintInteractive(label, setStatus));
    // On failure the typed name stays in the field for another attempt; it is cleared only after
    // success.
    if (!result.ok) return setStatus(`⚠️ ${result.error}`);
    setName("");
    setProfiles(await enrolledProfiles());
    setStatus(`✅ Voiceprint enrolled for ${label} (${result.utteranceCount} samples calibrated).`);
    showToast(`🎙️ Voiceprint Lock active (${result.utteranceCount} samples).`);
  }

  async function forget() {
    // A missing bridge gives undefined and a failed call gives null. Both count as a refusal on
    // the next line, where the general message stands in because there is no error to quote.
    const outcome = await getShellBridge()?.invoke("bot-voice:voiceprint-forget").catch(() => null);
    if (!outcome?.ok) return setStatus(`⚠️ ${outcome?.error ?? "The studio on your computer doesn't answer."}`);
    setStatus("");
    setProfiles(await enrolledProfiles());
  }

  // Until the state of the model is known there is nothing to show. The profiles are asked for
  // regardless, as the effect above runs even when this returns null.
  if (!model) return null;
  // The list of known voices doesn't depend on the model being installed, so the way back to
  // listening to everybody remains after the model is removed.
  return (
    <SettingsSection title="Only your voice" hint="The microphone then ignores everybody else in the room. What tells your voice stays sealed on this computer.">
      <SpeechModelRow model={model} name="Tells voices apart" purpose="Needed to learn yours." />
      {profiles.length > 0 && (
        <div className="flex items-center gap-3">
          <p className="min-w-0 flex-1">Listens to {profiles.map(({ ownerLabel }) => ownerLabel).join(", ")}</p>
          <Button onClick={forget}>Listen to everybody</Button>
        </div>
      )}
      {model.isInstalled && (
        <Field label="Whose voice" hint={status || "You read three short sentences aloud."}>
          <span className="flex flex-wrap justify-end gap-2">
            <span className="min-w-48 flex-1">
              <TextInput value={name} onChange={setName} placeholder={loadSettings().ownerName || "Owner"} />
            </span>
            <Button onClick={enrollOwnerVoiceprint}>Learn it</Button>
          </span>
        </Field>
      )}
    </SettingsSection>
  );
}

async function enrolledProfiles(): Promise<readonly VoiceprintProfile[]> {
  // Without a bridge the whole chain stops at once, and a rejected call becomes null. Either way
  // the result is an empty list, so callers need no error handling, but can't tell "nobody
  // enrolled" from "no answer".
  const answer = await getShellBridge()?.invoke("bot-voice:voiceprint-status").catch(() => null);
  return answer?.profiles ?? [];
}
