/*
 * Builds the faces that the studio offers: one for each art style, then the built-in presets,
 * which all count as anime. A style uses its category as id and preset id alike, which is what
 * lets `characterOfStyle` find it again.
 */
import { builtInFacePresets } from "#bots/faces/face-presets.ts";
import type { FaceDisplayMode } from "#bots/faces/face-choice.ts";
import { faceCategories, type FaceCategory } from "#common/bots/face-bundle.ts";

/** A face that comes with the studio. */
export interface StudioCharacter {
  id: string;
  shortLabel: string;
  category: FaceCategory;
  presetId: string;
  displayMode: FaceDisplayMode;
}

const styleLabels: Readonly<Record<FaceCategory, string>> = { realistic_3d: "Realistic", anime_3d: "Anime", cartoon_3d: "Cartoon", cute_2d: "Cute" };
const styles = faceCategories.map((category): StudioCharacter => (
  { id: category, shortLabel: styleLabels[category], category, presetId: category, displayMode: "nano_expression_atlas" }
));

/**
 * The label drops everything from the first " (" on: a preset named "Mia (Casual)" would show as
 * "Mia".
 */
export const studioCharacters: readonly StudioCharacter[] = [
  ...styles,
  ...builtInFacePresets.map(({ id, name }): StudioCharacter => ({
    id, shortLabel: name.replace(/ \(.*/, ""), category: "anime_3d", presetId: id, displayMode: "anime_live2d",
  })),
];

/** The one under which faces of an art style are worn. */
export function characterOfStyle(category: FaceCategory): StudioCharacter {
  // Searches `styles` alone; the cast holds as long as `faceCategories` lists the category.
  return styles.find(({ id }) => id === category) as StudioCharacter;
}

export const styleChoices = styles.map(({ category, shortLabel }) => ({ value: category, label: shortLabel }));
