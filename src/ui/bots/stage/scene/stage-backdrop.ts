/*
 * Stores which backdrop and custom image each bot has, and tells the stages when that changes.
 * Loose names are turned into one of the known presets both on writing and on reading, so old or
 * odd entries still give a valid one. A bot without an entry takes the default's, and what is set
 * for a leading id is written to the default too. Stages are not handed the new value to keep:
 * they read it again through stageBackdropOf.
 */
import { keyValueStore } from "#platform/storage/key-value-store.ts";
import { sendBroadcast } from "#platform/windows/broadcast.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";

export type StageBackdropPreset = keyof typeof namesOfPresets;

/**
 * The keys are the presets themselves, and the lists hold other words accepted for them. A word
 * belongs in one list only, as the first match wins.
 */
const namesOfPresets = {
  orbital_starfield: ["starfield", "orbital", "galaxy"],
  voice_dots: ["dots"],
  tactical_hud: ["hud", "horizon"],
  obsidian_studio: ["studio", "gradient", "volumetric"],
  custom_image: ["image", "custom"],
  pure_matte_minimal: ["matte", "minimal"],
};

const defaultStageBackdropPreset = "orbital_starfield";
const stagePresetKeyPrefix = "daravor_stage_backdrop_";
const stageCustomBackdropKeyPrefix = "daravor_stage_custom_backdrop_";

/** Its entry holds for every bot that has none. */
const fallbackId = "default";
/** What the owner chooses for these holds for the others too. */
const leadingIds = ["vyra_cofounder", fallbackId];

function normalizeStageBackdropPreset(name: string | null = ""): StageBackdropPreset {
  const wanted = name?.trim().toLowerCase() ?? "";
  const presets = Object.keys(namesOfPresets) as StageBackdropPreset[];
  // " HUD " becomes tactical_hud. Missing, blank and unknown names all end as the starfield.
  return presets.find((preset) => preset === wanted || namesOfPresets[preset].includes(wanted)) ?? defaultStageBackdropPreset;
}

export function stageBackdropOf(botId: string): { preset: StageBackdropPreset; imageUrl: string } {
  // Preset and image fall back separately, so a bot with its own preset may still show the
  // default's image. Only a missing entry falls back.
  const read = (prefix: string) => keyValueStore.read(prefix + botId) ?? keyValueStore.read(prefix + fallbackId);
  return { preset: normalizeStageBackdropPreset(read(stagePresetKeyPrefix)), imageUrl: read(stageCustomBackdropKeyPrefix) ?? "" };
}

/** Every window's stages of the bot change at once. */
export function setStageBackdropPreset(botId: string, name: string): StageBackdropPreset {
  const preset = normalizeStageBackdropPreset(name);
  const id = botId.trim() || fallbackId;
  for (const key of keysOf(id)) keyValueStore.write(stagePresetKeyPrefix + key, preset);
  // The broadcast is for other windows and the event for this one. Both come after the writing,
  // because listeners read the store again.
  sendBroadcast("daravor_avatar_stage", { type: "STAGE_PRESET_CHANGED", botId: id, preset });
  sendWindowEvent("daravor-stage-backdrop-changed", { botId: id, preset });
  return preset;
}

export function setStageCustomBackdrop(botId: string, imageUrl: string): void {
  const id = botId.trim() || fallbackId;
  // Clearing removes just the entry of this id. The default's image, if there is one, shows from
  // then on.
  if (imageUrl) for (const key of keysOf(id)) keyValueStore.write(stageCustomBackdropKeyPrefix + key, imageUrl);
  else keyValueStore.remove(stageCustomBackdropKeyPrefix + id);
  sendWindowEvent("daravor-stage-backdrop-changed", { botId: id, customBgUrl: imageUrl });
}

function keysOf(id: string): string[] {
  // For the fallback itself the list names the same key twice, which merely writes the same value
  // again.
  return leadingIds.includes(id) ? [id, fallbackId] : [id];
}
