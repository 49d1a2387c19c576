/*
 * Holds the settings for spoken replies: whether they are read aloud, by which engine, how fast
 * and how much of them. The settings store is the single source; each control shows a value from
 * it and writes back through save, or through botVoiceEngine for the delivery mode. The chosen
 * engine decides which fields appear below its selector, and these get the same settings and the
 * same save.
 */
import { currentSettings, updateSettings } from "#settings/settings-store.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { ownersVoiceMode, voiceDeliveryModes } from "#voice/catalogue/delivery-modes.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { Field } from "../../../kit/fields/Field.tsx";
import { Select } from "../../../kit/fields/Select.tsx";
import { Slider } from "../../../kit/fields/Slider.tsx";
import { Switch } from "../../../kit/fields/Switch.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { SettingsSection } from "../SettingsSection.tsx";
import { chosenEngine, engineChoices } from "./voice-choices.ts";
import { ElevenLabsFields, F5Fields, GeminiVoice, LocalVoiceField, SystemVoice } from "./EngineFields.tsx";
import { TestSentence } from "./TestSentence.tsx";
import { VerbosityCards } from "./VerbosityCards.tsx";

const modes = Object.values(voiceDeliveryModes).map(({ id, icon, label }) => ({ value: id, label: `${icon} ${label}` }));
/**
 * One component for each engine that can be chosen. The table stands outside the component, so a
 * component keeps its identity between renders and its fields keep their state until another
 * engine is chosen.
 */
const engineFields = { gemini: GeminiVoice, kokoro: LocalVoiceField, system: SystemVoice, elevenlabs: ElevenLabsFields, f5tts: F5Fields };

/** Whether the owner hears replies, and how they sound. */
export function SpeakingSection() {
  const settings = useServiceState(currentSettings);
  // An engine that isn't on offer has become "gemini" here, so the lookup below finds a component.
  const engine = chosenEngine(settings);
  const EngineFields = engineFields[engine];
  // Merges the change into the settings as they are when the update runs, not as they were at the
  // last render, so two quick changes to different fields don't undo each other.
  const save = (change: Partial<AppSettings>) => void updateSettings((current) => ({ ...current, ...change }));
  // The first switch stands for two settings. It is on only if both are true; turning it on sets
  // both, while turning it off clears autoSpeak alone and leaves voiceEnabled as it was.
  return (
    <SettingsSection title="Speaking">
      <Switch
        label="Speak replies aloud"
        hint={settings.voiceEnabled ? "While the microphone is on, you hear the answers either way." : undefined}
        isOn={settings.voiceEnabled && settings.autoSpeak}
        onChange={(autoSpeak) => save(autoSpeak ? { autoSpeak, voiceEnabled: true } : { autoSpeak })}
      />
      <Field label="Voice from" hint="If it fails, the next one speaks. A bot with a voice of its own keeps that.">
        <Select options={engineChoices} value={engine} onChange={(ttsEngine) => save({ ttsEngine })} />
      </Field>
      <EngineFields settings={settings} save={save} />
      <Field label="Speed">
        <Slider label="Speed" min={0.5} max={2} step={0.05} value={settings.voiceRate} onChange={(voiceRate) => save({ voiceRate })} format={(rate) => `${rate.toFixed(2)}×`} />
      </Field>
      <TestSentence />
      <Field label="What you hear of a reply">
        <Select options={modes} value={ownersVoiceMode(settings)} onChange={(mode) => botVoiceEngine.setVoiceDeliveryMode(mode, false)} />
      </Field>
      {/* All other manners have a length of their own. */}
      {ownersVoiceMode(settings) === "concise" && <VerbosityCards level={settings.speechVerbosity} onChange={(speechVerbosity) => save({ speechVerbosity })} />}
    </SettingsSection>
  );
}
