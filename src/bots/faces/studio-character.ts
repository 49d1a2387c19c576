/*
 * Keeps the art style chosen for each bot in the key-value store. Reading accepts earlier names,
 * different case and surrounding spaces, while writing also tells the windows of the change.
 */
import { faceCategories, type FaceCategory } from "#common/bots/face-bundle.ts";
import { keyValueStore } from "#platform/storage/key-value-store.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";

const earlierNames = new Map<string, FaceCategory>([
  ["3d_unreal", "realistic_3d"], ["3d_anime", "anime_3d"], ["3d_pixar", "cartoon_3d"], ["2d_cute", "cute_2d"],
]);

/** An art style under today's name. */
export function normalizeStudioCharacterId(id: string): FaceCategory | undefined {
  const name = id.trim().toLowerCase();
  return earlierNames.get(name) ?? faceCategories.find((category) => category === name);
}

/** The art style that the owner has chosen for the bot. */
export function readStudioCharacter(botId: string): FaceCategory | undefined {
  const key = `daravor_studio_char_${botId}`;
  const stored = keyValueStore.read(key);
  const character = normalizeStudioCharacterId(stored ?? "");
  // A name that was recognized but stored in another form is replaced by today's, without an
  // event. An unknown one stays stored and reads as undefined.
  if (character && character !== stored) keyValueStore.write(key, character);
  return character;
}

export function writeStudioCharacter(botId: string, category: FaceCategory): void {
  keyValueStore.write(`daravor_studio_char_${botId}`, category);
  sendWindowEvent("daravor-studio-char-change");
}
