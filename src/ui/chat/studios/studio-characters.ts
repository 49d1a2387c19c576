import { builtInFacePresets } from "#bots/faces/face-presets.ts";
import type { FaceDisplayMode } from "#bots/faces/face-choice.ts";
import type { FaceCategory } from "#common/bots/face-bundle.ts";

/** A face that comes with the studio. */
export interface StudioCharacter {
  id: string;
  shortLabel: string;
  category: FaceCategory;
  presetId: string;
  displayMode: FaceDisplayMode;
}

const styles: readonly StudioCharacter[] = [
  { id: "realistic_3d", shortLabel: "Realistic", category: "realistic_3d", presetId: "orsela_cyber", displayMode: "nano_expression_atlas" },
  { id: "anime_3d", shortLabel: "Anime", category: "anime_3d", presetId: "orsela_cyber", displayMode: "nano_expression_atlas" },
  { id: "cartoon_3d", shortLabel: "Cartoon", category: "cartoon_3d", presetId: "orsela_cyber", displayMode: "nano_expression_atlas" },
  { id: "cute_2d", shortLabel: "Cute", category: "cute_2d", presetId: "orsela_cyber", displayMode: "nano_expression_atlas" },
];

export const studioCharacters: readonly StudioCharacter[] = [
  ...styles,
  ...builtInFacePresets.map(({ id, name }): StudioCharacter => ({
    id, shortLabel: name.replace(/ \(.*/, ""), category: "anime_3d", presetId: id, displayMode: "anime_live2d",
  })),
];

/** The one under which faces of an art style are worn. */
export function characterOfStyle(category: FaceCategory): StudioCharacter {
  return styles.find(({ id }) => id === category) as StudioCharacter;
}

export const styleChoices = styles.map(({ category, shortLabel }) => ({ value: category, label: shortLabel }));
