import type { AtlasSectionAssignment } from "#common/operations/atlas-operations.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { refreshAtlas } from "#workbench/atlas/app-atlas.ts";
import type { DroppedAtlasCard } from "#workbench/atlas/atlas-drop.ts";
import type { Notice } from "./Notice.tsx";

export interface AssignableBot {
  id: string;
  name: string;
}

export async function assignSection(
  cwd: string, planId: string, bot: AssignableBot, section: DroppedAtlasCard, { namesBranch = false } = {},
): Promise<Notice | null> {
  const request = { cwd, botId: bot.id, botName: bot.name, section, planId };
  const answer = await getShellBridge()?.atlasDropAssign?.(request).catch(asFailure);
  if (!answer) return null;
  if (!answer.ok) return { tone: "failed", text: answer.error };
  await refreshAtlas();
  const branch = namesBranch ? `: ${answer.assignment.worktreeBranch ?? "isolated branch"}` : "";
  const note = answer.parallelWorktreeTriggered ? ` (⚡ Parallel Git Worktree auto-enabled${branch})` : "";
  const problem = answer.worktreeProblem ? ` It has no worktree of its own: ${answer.worktreeProblem}` : "";
  return { tone: "done", text: `Assigned "${answer.assignment.sectionTitle}" to ${bot.name}${note}.${problem}` };
}

export async function unassignSection(cwd: string, { id, sectionTitle, botName }: AtlasSectionAssignment): Promise<Notice | null> {
  const answer = await getShellBridge()?.atlasRemoveAssignment?.({ cwd, assignmentId: id }).catch(asFailure);
  if (!answer) return null;
  if (!answer.ok) return { tone: "failed", text: answer.error };
  await refreshAtlas();
  return { tone: "done", text: `${botName} no longer has "${sectionTitle}".` };
}
