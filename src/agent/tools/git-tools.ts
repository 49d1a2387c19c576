import type { gitToolFacts } from "#common/tools/git-tools.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import type { ExtendedTool, HandlersOf } from "./extended-tools.ts";
import { noDesktop, noProject } from "./project-file.ts";
import { workingFolder } from "./working-folder.ts";

const saveCheckpoint: ExtendedTool = async (action, { getShellBridge, logActivity, task }) => {
  const create = getShellBridge()?.checkpointCreate;
  if (!create) return noDesktop;
  const cwd = workingFolder(actionText(action, "cwd"), task);
  if (!cwd) return noProject;
  const saved = await create({ cwd, label: actionText(action, "label").trim() || "agent-checkpoint" });
  if (!saved.ok) return { outcome: "failed", text: `❌ No checkpoint was saved: ${saved.error}` };
  logActivity(action.tool, `Saved checkpoint ${saved.tag}`);
  return `✅ Saved checkpoint "${saved.tag}" (${saved.commitShort}) on ${saved.currentBranch}. "git_rollback_checkpoint" with this "tag" brings the project's files back.`;
};

const rollBackToCheckpoint: ExtendedTool = async (action, { getShellBridge, logActivity, signal, task }) => {
  const restore = getShellBridge()?.checkpointRestore;
  if (!restore) return noDesktop;
  const cwd = workingFolder(actionText(action, "cwd"), task);
  if (!cwd) return noProject;
  signal.throwIfAborted();
  const restored = await restore({ cwd, checkpointId: actionText(action, "tag").trim() || undefined });
  if (!restored.ok) return { outcome: "failed", text: `❌ The project's files could not all be put back: ${restored.error}` };
  const { restoredFrom, undoRef } = restored;
  logActivity(action.tool, `Put the project's files back to ${restoredFrom}`);
  return `✅ The project's files stand as at "${restoredFrom}"; secrets, branch and staged work are as before. The tag "${undoRef}" brings back what stood there until now.`;
};

export const gitTools: HandlersOf<typeof gitToolFacts> = {
  git_checkpoint: saveCheckpoint,
  git_rollback_checkpoint: rollBackToCheckpoint,
};
