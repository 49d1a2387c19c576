import type { AppSettings, CustomPersona } from "#settings/app-settings.ts";
import { defaultSettings } from "#settings/default-settings.ts";

export interface PersonaDraft {
  name: string;
  shortDescription: string;
  promptInstructions: string;
}

/** What was written is chosen at once, in place of the one with the same id. Null where it has no name, or nothing to follow. */
export function withCustomPersona(settings: AppSettings, draft: PersonaDraft, id = `custom_persona_${Date.now()}`): AppSettings | null {
  const [name, promptInstructions] = [draft.name.trim(), draft.promptInstructions.trim()];
  if (!name || !promptInstructions) return null;
  const persona: CustomPersona = {
    id,
    name,
    shortDescription: draft.shortDescription.trim() || "Custom user-created bot personality",
    promptInstructions,
    defaultEmotion: "warm",
    isCustom: true,
    badge: "Custom",
  };
  return withPersonaBack(settings, persona);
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
