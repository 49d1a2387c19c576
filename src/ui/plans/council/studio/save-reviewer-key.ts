/*
 * Finds the council seat that belongs to a provider, and stores a new key together with the choice
 * of that seat. The key goes into the settings first, because the seat is looked up in a catalogue
 * built from them. The chosen seats in the council preferences are rewritten last.
 */
import type { Outcome } from "#common/operations/operation-types.ts";
import type { CouncilTarget } from "#plans/council/council-types.ts";
import { councilPrefs } from "#plans/council/targets/council-prefs.ts";
import { listCouncilTargetCatalogue } from "#plans/council/targets/council-targets.ts";
import type { ProviderId } from "#settings/app-settings.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { changeProvider } from "../../../docks/settings/providers/provider-changes.ts";

/**
 * Counted after trimming: 14 characters are refused, 15 pass.
 */
const shortestKey = 15;

/** The provider's account at the same maker's AI chat. */
const webChats: Partial<Record<ProviderId, string>> = {
  gemini_byok: "web_ai:gemini", claude: "web_ai:claude", openai: "web_ai:chatgpt", deepseek: "web_ai:deepseek",
};

/** The reviewer that is asked with the provider's key. */
export function seatOf(provider: ProviderId): CouncilTarget | undefined {
  const settings = loadSettings();
  const seats = listCouncilTargetCatalogue(settings, councilPrefs.getState()).filter(({ backend }) => backend === provider);
  // Prefers the seat of the provider's default model, then the first one listed; undefined when
  // the provider has none.
  return seats.find(({ modelId }) => modelId === settings.providers[provider].defaultModel) ?? seats[0];
}

/** Stores the key and seats the provider's model, in place of the maker's chat on the web. */
export async function saveReviewerKey(provider: ProviderId, typed: string): Promise<Outcome> {
  const apiKey = typed.trim();
  if (apiKey.length < shortestKey) return { ok: false, error: `API key looks too short (minimum ${shortestKey} characters).` };
  // Stands before the first write, so this refusal leaves settings and seats as they were.
  if (loadSettings().isAwaitingSecrets) return { ok: false, error: "Settings unavailable — try reopening Quendrel Settings." };
  const saved = await changeProvider(provider, { apiKey, enabled: true });
  const seat = seatOf(provider);
  councilPrefs.update((prefs) => {
    // For `claude` in a council, a choice of "web_ai:claude" and x becomes x and the new seat. A
    // seat that was already chosen is taken out and added again at the end, so it isn't doubled.
    // In single mode the others are dropped.
    const others = prefs.selectedTargetIds.filter((id) => id !== webChats[provider] && id !== seat?.id);
    return { ...prefs, selectedTargetIds: [...(prefs.mode === "single" ? [] : others), ...(seat ? [seat.id] : [])] };
  });
  return saved;
}
