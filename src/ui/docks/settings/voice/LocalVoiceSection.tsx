/*
 * Offers the voice models that run on this computer, or PageVoice where there is no shell bridge.
 * The engine's status decides which size suits, and the section disappears when no model is left
 * to show.
 */
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { canUseSpeechModels, localVoiceFor, useSpeechModels } from "../../../chat/voice/speech-models.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { SettingsSection } from "../SettingsSection.tsx";
import { PageVoice } from "./PageVoice.tsx";
import { SpeechModelRow } from "./SpeechModelRow.tsx";

/**
 * The keys are model ids and also decide which models count as voices here; one without an entry
 * gets no row.
 */
const purposes = { "kokoro-q8": "Small, for any computer.", "kokoro-fp32": "Speaks soonest on a strong computer like this." };

/** The voice that needs nobody else. */
export function LocalVoiceSection() {
  const models = useSpeechModels();
  const suited = useServiceState(botVoiceEngine.status, (status) => (canUseSpeechModels(status) ? localVoiceFor(status) : null));
  // What doesn't suit stays in sight only while it takes up room.
  const isShown = ({ id, receivedBytes }: (typeof models)[number]) => id === suited || receivedBytes > 0;
  const voices = models.filter((model) => model.id in purposes && isShown(model));
  // Stands after the hooks, which have to run on each render. If kokoro-fp32 suits and kokoro-q8
  // has bytes on disk, both get a row, and q8 is called "Other size".
  if (!getShellBridge()) return <PageVoice />;
  if (voices.length === 0) return null;
  return (
    <SettingsSection title="Voice on this computer" hint="What it speaks never leaves your computer. Until it is here, you hear your system's voice.">
      {voices.map((model) => (
        <SpeechModelRow key={model.id} model={model} name={voices.length > 1 && model.id !== suited ? "Other size" : "Natural voice"} purpose={purposes[model.id as keyof typeof purposes]} />
      ))}
    </SettingsSection>
  );
}
