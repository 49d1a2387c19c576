/*
 * Holds the fields that belong to one speech engine each: Gemini, the local voice, the system's
 * voices, ElevenLabs and F5. They share one contract: values come in through settings, and a
 * change goes out through save as a partial. What they keep themselves is passing state, such as a
 * key being typed, a fetched list of voices or the message of a test. The choice of a voice runs
 * through VoiceField, except for F5, which takes a recording and its text instead.
 */
import { useEffect, useState } from "react";
import { keyInLine } from "#common/vault/key-in-line.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { speaksBetterWithGeminiKey } from "#ui/bots/use-gemini-key.ts";
import { elevenLabsPresetVoices } from "#voice/catalogue/elevenlabs-voices.ts";
import { usualDelivery } from "#voice/synthesis/elevenlabs-voice.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import type { VoicePreset } from "#voice/voice-types.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { Field } from "../../../kit/fields/Field.tsx";
import { SecretInput } from "../../../kit/fields/SecretInput.tsx";
import { Select } from "../../../kit/fields/Select.tsx";
import { Slider } from "../../../kit/fields/Slider.tsx";
import { SavedText } from "../SavedText.tsx";
import { geminiVoices, localVoices, systemVoicesFor, type VoiceChoice } from "./voice-choices.ts";

/**
 * Sliders run from 0 to 1 and show per cent. Rounding hides what floating point leaves over: 0.55
 * * 100 is slightly more than 55 but shows as "55 %".
 */
const share = { min: 0, max: 1, step: 0.05, format: (part: number) => `${Math.round(part * 100)} %` };

interface EngineFieldsProps {
  settings: AppSettings;
  /**
   * Takes just the fields that change, so callers needn't pass the other settings along.
   */
  save: (change: Partial<AppSettings>) => void;
}

export function GeminiVoice({ settings, save }: EngineFieldsProps) {
  // A key of nothing but blanks counts as none, so the hint still shows.
  const hint = settings.providers.gemini_byok.apiKey.trim() ? undefined : speaksBetterWithGeminiKey;
  return <VoiceField hint={hint} options={geminiVoices} value={settings.geminiVoice} onChange={(geminiVoice) => save({ geminiVoice })} />;
}

export function LocalVoiceField({ settings, save }: EngineFieldsProps) {
  return <VoiceField options={localVoices} value={settings.kokoroVoice} onChange={(kokoroVoice) => save({ kokoroVoice })} />;
}

export function SystemVoice({ settings, save }: EngineFieldsProps) {
  // Passes the function itself, so React calls it for the first render only.
  const [voices, setVoices] = useState(listSystemVoices);
  useEffect(() => {
    // Some browsers find them only after they were asked for.
    const look = () => setVoices(listSystemVoices());
    // The browser may lack speechSynthesis, hence the "?.". Adding and removing must get the same
    // function, or the listener would outlive the component.
    globalThis.speechSynthesis?.addEventListener("voiceschanged", look);
    return () => globalThis.speechSynthesis?.removeEventListener("voiceschanged", look);
  }, []);
  if (voices.length === 0) return <p className="text-soft">This browser has no voices yet. Your system's settings may offer some.</p>;
  return (
    <>
      <VoiceField options={voices} value={settings.selectedVoiceURI} onChange={(selectedVoiceURI) => save({ selectedVoiceURI })} />
      <Field label="Pitch">
        <Slider label="Pitch" min={0.5} max={2} step={0.05} value={settings.voicePitch} onChange={(voicePitch) => save({ voicePitch })} format={(pitch) => `${pitch.toFixed(2)}×`} />
      </Field>
    </>
  );
}

export function ElevenLabsFields({ settings, save }: EngineFieldsProps) {
  const { elevenlabsApiKey = "", elevenlabsVoiceId } = settings;
  // The stored one may still come from the vault.
  const [typed, setTyped] = useState<string | null>(null);
  // Null means untouched, so the stored key shows, even if it arrives late. An emptied field is
  // "", which "??" keeps; "||" would bring the stored key back while he deletes it.
  const key = typed ?? elevenlabsApiKey;
  // Until the account has been asked, the preset voices stand in the list.
  const [{ voices, message }, setAccount] = useState<{ voices: readonly VoicePreset[]; message: string }>({ voices: elevenLabsPresetVoices, message: "" });
  const [isAsking, setIsAsking] = useState(false);

  // Saves first, then drops the typed text so that the field follows the stored key again. The key
  // of this render stays in the constant, so the request below still has it after the reset.
  async function takeKey() {
    save({ elevenlabsApiKey: key.trim() });
    setTyped(null);
    // An empty key has just been saved, which forgets the old one. The account's voices go with
    // it, and nobody is asked.
    if (!key.trim()) return setAccount({ voices: elevenLabsPresetVoices, message: "" });
    setIsAsking(true);
    setAccount(await botVoiceEngine.fetchElevenLabsVoices(key));
    setIsAsking(false);
  }

  // The names of the account's own voices are known only once it was asked.
  const nameless = elevenlabsVoiceId && !voices.some(({ id }) => id === elevenlabsVoiceId) ? [{ id: elevenlabsVoiceId, name: "Your own voice" }] : [];
  // The Map leaves one option per id; of two voices with the same id the later name wins, in the
  // earlier one's place. A chosen id that the list doesn't know is added as "Your own voice", so
  // the field doesn't look unset.
  const options = [...new Map([...voices, ...nameless].map(({ id, name }) => [id, { value: id, label: name }])).values()];
  return (
    <>
      <Field label="ElevenLabs key" hint={message || "Each reply costs what your ElevenLabs plan says."}>
        <span className="flex flex-wrap justify-end gap-2">
          <span className="min-w-48 flex-1">
            <SecretInput value={key} onChange={(text) => setTyped(keyInLine(text))} />
          </span>
          <Button isBusy={isAsking} disabled={!key.trim() && !elevenlabsApiKey} onClick={() => void takeKey()}>
            {key.trim() || !elevenlabsApiKey ? "Save and list voices" : "Forget the key"}
          </Button>
        </span>
      </Field>
      <VoiceField options={options} value={elevenlabsVoiceId} onChange={(voice) => save({ elevenlabsVoiceId: voice })} />
      <Field label="Model" hint="As ElevenLabs calls it. Empty means its quick one.">
        <SavedText value={settings.elevenlabsModelId ?? ""} placeholder="The usual one" onSave={(elevenlabsModelId) => save({ elevenlabsModelId })} />
      </Field>
      <Field label="Steadiness" hint="Less of it sounds livelier.">
        <Slider label="Steadiness" {...share} value={settings.elevenlabsStability ?? usualDelivery.stability} onChange={(elevenlabsStability) => save({ elevenlabsStability })} />
      </Field>
      <Field label="Likeness to the recorded voice">
        <Slider label="Likeness to the recorded voice" {...share} value={settings.elevenlabsSimilarity ?? usualDelivery.similarity} onChange={(elevenlabsSimilarity) => save({ elevenlabsSimilarity })} />
      </Field>
    </>
  );
}

export function F5Fields({ settings, save }: EngineFieldsProps) {
  const [message, setMessage] = useState("");
  const address = settings.f5ttsUrl ?? "";
  // Shows the server's message as the hint of the address field, whether the test went well or
  // not.
  const test = async (typed: string) => setMessage((await botVoiceEngine.testF5Server(typed)).message);
  return (
    <>
      <Field label="Address of the server" hint={message || undefined}>
        <SavedText
          value={address}
          inputMode="url"
          placeholder="http://127.0.0.1:7860"
          onSave={(f5ttsUrl) => {
            save({ f5ttsUrl });
            // Tests the text just entered, because the settings of this render still hold the
            // former address.
            void test(f5ttsUrl);
          }}
        />
      </Field>
      <Field label="Recording of the voice" hint="Its address, as the server reads it.">
        <SavedText value={settings.f5ttsRefAudioUrl ?? ""} onSave={(f5ttsRefAudioUrl) => save({ f5ttsRefAudioUrl })} />
      </Field>
      <Field label="What is said in it">
        <SavedText value={settings.f5ttsRefText ?? ""} onSave={(f5ttsRefText) => save({ f5ttsRefText })} />
      </Field>
    </>
  );
}

interface VoiceFieldProps {
  hint?: string | undefined;
  options: readonly VoiceChoice[];
  value: string | undefined;
  onChange: (voice: string) => void;
}

function VoiceField({ hint, options, value, onChange }: VoiceFieldProps) {
  // A value that isn't among the options becomes null, and the placeholder shows. With options "a"
  // and "b", a stored "c" reads as "The usual one", though the setting itself isn't changed.
  return (
    <Field label="Voice" hint={hint}>
      <Select options={options} value={options.some((option) => option.value === value) ? (value ?? null) : null} onChange={onChange} placeholder="The usual one" />
    </Field>
  );
}

/**
 * Asks the engine anew at each call, which is why the voiceschanged listener can simply call it
 * again.
 */
function listSystemVoices(): VoiceChoice[] {
  return systemVoicesFor(navigator.language, botVoiceEngine.getAvailableVoices());
}
