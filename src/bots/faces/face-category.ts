import type { FaceCategory } from "#common/bots/face-bundle.ts";
import { normalizeStudioCharacterId, readStudioCharacter } from "./studio-character.ts";

const styleWords: readonly [words: RegExp, category: FaceCategory][] = [
  [/2d cute|live2d|cute_2d/i, "cute_2d"],
  [/cel-shaded|anime/i, "anime_3d"],
  [/pixar|cartoon/i, "cartoon_3d"],
  [/metahuman|photorealistic|unreal engine/i, "realistic_3d"],
];

/** The art style of a face, by its name, its description or what the owner has chosen for the bot. */
export function normalizeFaceCategory(category = "", prompt = "", botId = ""): FaceCategory {
  return normalizeStudioCharacterId(category)
    ?? styleWords.find(([words]) => words.test(prompt))?.[1]
    ?? (botId ? readStudioCharacter(botId) : undefined)
    ?? "realistic_3d";
}
