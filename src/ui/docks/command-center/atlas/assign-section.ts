/*
 * Gives a section of the app to a bot, or takes it away again, through the shell. Both directions
 * go the same way: no answer gives null, a refusal gives a failed notice, and a success refreshes
 * the atlas before the notice is returned. The caller may word the success itself by passing
 * `describe`.
 */
import type { AtlasOperations, AtlasSectionAssignment } from "#common/operations/atlas-operations.ts";
import { withoutUndefined } from "#common/without-undefined.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { refreshAtlas } from "#workbench/atlas/app-atlas.ts";
import type { DroppedAtlasCard } from "#workbench/atlas/atlas-drop.ts";
import type { Notice } from "./Notice.tsx";

export interface AssignableBot {
  id: string;
  name: string;
}

/**
 * The successful answer alone, so that a `describe` function can read the assignment without
 * asking for `ok` first.
 */
type Assigned = Extract<Awaited<ReturnType<AtlasOperations["atlasDropAssign"]>>, { ok: true }>;

interface Project {
  cwd: string | undefined;
  planId?: string;
}

/** The bot works on this part of the owner's app from now on. */
export async function assignSection(
  { cwd, planId }: Project, bot: AssignableBot, section: DroppedAtlasCard, describe: (assigned: Assigned) => string = describeAssignment,
): Promise<Notice | null> {
  const request = { botId: bot.id, botName: bot.name, section, ...withoutUndefined({ cwd, planId }) };
  const answer = await getShellBridge()?.atlasDropAssign?.(request).catch(asFailure);
  if (!answer) return null;
  if (!answer.ok) return { tone: "failed", text: answer.error };
  await refreshAtlas();
  const text = describe(answer);
  const { worktreeProblem } = answer;
  // An assignment stands even when its worktree could not be made, so the tone remains "done" and
  // the problem is added. The closing full stop is taken off first, so that `to Ann.` goes on as
  // `to Ann. It has no worktree` and not with two stops.
  return { tone: "done", text: worktreeProblem ? `${text.replace(/\.$/, "")}. It has no worktree of its own: ${worktreeProblem}` : text };
}

function describeAssignment({ assignment: { sectionTitle, botName }, parallelWorktreeTriggered }: Assigned): string {
  return `Assigned "${sectionTitle}" to ${botName}${parallelWorktreeTriggered ? " (⚡ Parallel Git Worktree auto-enabled)" : ""}.`;
}

/**
 * Only the assignment's id decides what is removed; the title and the bot's name serve the notice.
 */
export async function unassignSection(cwd: string, { id, sectionTitle, botName }: AtlasSectionAssignment): Promise<Notice | null> {
  const answer = await getShellBridge()?.atlasRemoveAssignment?.({ cwd, assignmentId: id }).catch(asFailure);
  if (!answer) return null;
  if (!answer.ok) return { tone: "failed", text: answer.error };
  await refreshAtlas();
  return { tone: "done", text: `${botName} no longer has "${sectionTitle}".` };
}
