import { currentSettings } from "#settings/settings-store.ts";
import { useServiceState } from "../kit/hooks/use-service-state.ts";

export const needsGeminiKey = "Google Gemini draws faces, and needs your key for that: see “Models and keys” in the settings.";

/** Of a voice. */
export const speaksBetterWithGeminiKey = "This needs your Gemini key. Without one, this computer speaks in a similar voice.";

/** Whether the owner has given what new faces are drawn with, and Gemini's voices speak with. */
export function useGeminiKey(): boolean {
  return useServiceState(currentSettings, ({ providers }) => Boolean(providers.gemini_byok?.apiKey));
}
