/*
 * Gives a bot a face, found or newly drawn, through three tools that share one function and differ
 * only in their options. Each settles the bot and the style first, then leaves the work to the
 * manager and reports its message.
 */
import { botManager } from "#bots/manager/bot-manager.ts";
import { normalizeStudioCharacterId } from "#bots/faces/studio-character.ts";
import { faceCategories, type FaceCategory } from "#common/bots/face-bundle.ts";
import type { NewFaceOptions } from "#bots/faces/face-types.ts";
import { botToChange, textIn } from "./changed-bot.ts";
import type { ExtendedTool } from "./extended-tools.ts";

/** Finds or draws the face that the model describes. */
function giveFace(options: NewFaceOptions): ExtendedTool {
  return async (action, { logActivity, signal, task }) => {
    const bot = botToChange(action, task);
    if (typeof bot === "string") return bot;
    // A style named by the model goes before the tool's own, which is only the default.
    const stylePreset = styleIn(textIn(action, "stylePreset") ?? "") ?? options.stylePreset;
    signal.throwIfAborted();
    const { ok, message } = await botManager.findAndInstallFaceForBot(bot.id, textIn(action, "prompt"), { ...options, stylePreset });
    // A failure isn't logged as activity. The model gets the ways that are left to the owner
    // instead.
    if (!ok) return `⚠️ ${message} Without a drawing, the owner can choose a ready face or take a picture of his own: "Face and voice…" in the menu of the bot. Tell him so.`;
    logActivity(action.tool, `Gave "${bot.name}" a face`);
    return `✅ ${message}`;
  };
}

/** "Anime" and "3D cartoon" too. */
function styleIn(written: string): FaceCategory | undefined {
  const words = written.toLowerCase().split(/[\s_-]+/);
  // A category is sought by its part before the first underscore: "realistic_3d" would be found by
  // the word "realistic".
  return normalizeStudioCharacterId(written) ?? faceCategories.find((category) => words.includes(category.replace(/_.*/, "")));
}

export const findAndInstallBotFace = giveFace({ mode: "find" });
export const generateBotFace = giveFace({ mode: "generate_3d", forceRegenerate: true });
export const generate3dBotFace = giveFace({ mode: "generate_3d", forceRegenerate: true, stylePreset: "realistic_3d" });
