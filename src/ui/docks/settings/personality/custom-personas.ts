import type { AppSettings, CustomPersona } from "#settings/app-settings.ts";
import { defaultSettings } from "#settings/default-settings.ts";

export interface PersonaDraft {
  name: string;
  shortDescription: string;
  promptInstructions: string;
}

/** The new one is chosen at once. Null where it has no name, or nothing to follow. */
export function withCustomPersona(settings: AppSettings, draft: PersonaDraft): AppSettings | null {
  const [name, promptInstructions] = [draft.name.trim(), draft.promptInstructions.trim()];
  if (!name || !promptInstructions) return null;
  const persona: CustomPersona = {
    id: `custom_persona_${Date.now()}`,
    name,
    shortDescription: draft.shortDescription.trim() || "Custom user-created bot personality",
    promptInstructions,
    defaultEmotion: "warm",
    isCustom: true,
    badge: "Custom",
  };
  return { ...settings, customPersonalities: [...(settings.customPersonalities ?? []), persona], botPersonality: persona.id };
}

export function withoutCustomPersona(settings: AppSettings, id: string): AppSettings {
  const customPersonalities = settings.customPersonalities?.filter((persona) => persona.id !== id);
  const botPersonality = settings.botPersonality === id ? defaultSettings.botPersonality : settings.botPersonality;
  return { ...settings, customPersonalities, botPersonality };
}

/** What the owner has written since stays. */
export function withPersonaBack(settings: AppSettings, persona: CustomPersona): AppSettings {
  const others = settings.customPersonalities?.filter(({ id }) => id !== persona.id) ?? [];
  return { ...settings, customPersonalities: [...others, persona], botPersonality: persona.id };
}
