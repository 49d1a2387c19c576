/*
 * Hands a card dropped on a bot to the shell, with the bot's id and name and the active project's
 * path, if there is one. A toast then tells the owner how it went. The atlas is refreshed only
 * after a success.
 */
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { refreshAtlas } from "#workbench/atlas/app-atlas.ts";
import type { DroppedAtlasCard } from "#workbench/atlas/atlas-drop.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";

/** The bot works on this part of the owner's app from now on. */
export async function assignDroppedSection({ id, name }: BotRecord, section: DroppedAtlasCard): Promise<void> {
  const cwd = projectHub.getActiveProject()?.path;
  const answer = await getShellBridge()?.atlasDropAssign?.({ botId: id, botName: name, section, ...(cwd && { cwd }) }).catch(asFailure);
  // With no bridge, or a bridge without this call, the whole chain gives undefined, and nothing is
  // shown.
  if (!answer) return;
  if (!answer.ok) return showToast(answer.error, { tone: "failed" });
  const { sectionTitle, route } = answer.assignment;
  const place = route ? ` (${route})` : "";
  showToast(`Assigned "${sectionTitle}"${place}${answer.parallelWorktreeTriggered ? " · Isolated Git Worktree Active" : ""}`, { tone: "done" });
  await refreshAtlas();
}
