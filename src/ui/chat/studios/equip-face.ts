/*
 * Puts a face on a bot, either a built-in character or one that the owner has made, and reports
 * progress through `tell`. Both ways store the style's category, wait for the bot manager to
 * change the preset, and only then read the voice for the status line. An own face without a full
 * set of frames goes on to a second step that renders them.
 */
import type { CustomFaceEntry } from "#bots/database/face-bundles.ts";
import { writeStudioCharacter } from "#bots/faces/studio-character.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { voiceInUse } from "#bots/voices/voice-profile.ts";
import { isStudioAi6FrameBundle } from "#common/bots/face-bundle.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { nameOfVoice } from "./name-of-voice.ts";
import { characterOfStyle, type StudioCharacter } from "./studio-characters.ts";

type Tell = (status: string) => void;

export async function equipCharacter(bot: BotRecord, { id, shortLabel, category, presetId, displayMode }: StudioCharacter, description: string, tell: Tell): Promise<void> {
  writeStudioCharacter(bot.id, category);
  // A blank description falls back to the character's id, so the manager gets a prompt in any
  // case.
  const prompt = description.trim() || id;
  await botManager.updateBotFacePreset(bot.id, presetId, "", prompt, { avatarDisplayMode: displayMode, clearCustomAvatar: true });
  tell(`Equipped Built-In "${shortLabel} Default" 6-Frame 3D WebGL Rig • Voice: "${voiceNow(bot)}".`);
}

/** The number is the face's place among those of its style. */
export async function equipOwnFace(bot: BotRecord, { url, category, prompt }: CustomFaceEntry, number: number, tell: Tell): Promise<void> {
  const { id, shortLabel, presetId } = characterOfStyle(category);
  writeStudioCharacter(bot.id, category);
  // A missing bundle comes back as null or undefined; both go on as undefined.
  const customFrames = (await botManager.getSavedFaceBundleForUrl(url, bot.id)) ?? undefined;
  await botManager.updateBotFacePreset(bot.id, presetId, url, prompt || id, { avatarDisplayMode: "nano_expression_atlas", customFrames });
  tell(`Equipped Custom ${shortLabel} Face #${number} • Active Model Voice: "${voiceNow(bot)}" (Change anytime in Voice Studio tab)!`);
  // The face is already worn here. Only one whose saved frames don't yet make up the full bundle
  // goes on to the rendering.
  if (isStudioAi6FrameBundle(customFrames)) return;

  tell(`Step 2/2: Rendering 5 Studio Expressions (blink, talk, smile, pout) for Custom ${shortLabel} #${number}...`);
  try {
    // A failure from here on changes only the status: the error is caught, and the preset set
    // above isn't rolled back.
    const face = await botManager.upgradeSavedPortraitToV4StudioRig(bot.id, url, tell);
    tell(isStudioAi6FrameBundle(face)
      ? `Upgraded Custom ${shortLabel} Face #${number} to full 6-Frame Studio AI Rig (neutral, blink, talk_small, talking, happy, pout)!`
      : `Could not complete all 5 expression frames for Custom ${shortLabel} #${number}.`);
  } catch {
    tell(`Could not upgrade Custom ${shortLabel} Face #${number}.`);
  }
}

/** Each face brings its voice with it. */
function voiceNow({ id }: BotRecord): string | undefined {
  // Looks the bot up again by its id, because the record that the caller holds may date from
  // before the face was changed.
  return nameOfVoice(voiceInUse(botManager.resolveTargetBot(id), loadSettings()));
}
