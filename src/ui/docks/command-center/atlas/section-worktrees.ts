/*
 * Makes, merges and discards the separate worktrees in which bots work on sections, by way of the
 * shell, and words each outcome as a notice. A notice can carry an offer, whose `run` either hands
 * a task to the agent or repeats the merge with the owner's consent. The offers to commit and to
 * settle conflicts don't retry anything themselves: the owner starts the step again afterwards. No
 * answer from the shell gives null throughout.
 */
import type { SectionOperations, SectionWorktree } from "#common/operations/section-operations.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { markInPlanReviewsAppliedLive } from "#plans/reviews/records/review-application.ts";
import { companyOnScreen } from "#plans/store/plan-company.ts";
import { refreshAtlas } from "#workbench/atlas/app-atlas.ts";
import { sendPanelPrompt } from "../../app/send-panel-prompt.ts";
import type { Notice } from "./Notice.tsx";

/** Who can work on a section in a folder of its own. */
export const coderTargets = [
  { id: "gpu_0", botId: "coder-gpu0", botName: "CODER-1" },
  { id: "gpu_1", botId: "coder-gpu1", botName: "CODER-2" },
  { id: "cloud", botId: "coder-cloud", botName: "CLOUD-ARCHITECT" },
] as const;

type MergeAnswer = Awaited<ReturnType<SectionOperations["verifyAndMergeWorktree"]>>;

export interface WorktreePlace {
  cwd: string;
  sectionId: string;
  sectionRoute: string;
  subsectionId?: string | undefined;
  planId: string;
}

/** Who has never used git can't get past the gate by himself. */
const haveCommitted: Notice["offer"] = {
  label: "Have them committed",
  // Returns null when the prompt wasn't sent, so that no notice claims that the agent is at work.
  run: async () => {
    const request = "Commit what has changed in my project.";
    const isSent = await sendPanelPrompt(`${request} Say in the message what it is about, and leave out files that don't belong into a commit.`, { ownersWords: request, label: request, isAboutWholeProject: true });
    return isSent ? { tone: "waiting", text: "The agent commits the changes. Then make the worktree." } : null;
  },
};

/**
 * Made for one failed merge, since the prompt needs its branch and files. The project is merged
 * into the branch and not the other way round, so the conflicts are settled in the worktree's
 * folder and the next merge can go through.
 */
function haveSettled(branch: string, files: readonly string[]): Notice["offer"] {
  return {
    label: "Have it settled",
    run: async () => {
      const request = `Bring the project's changes into the branch ${branch}, and settle the conflicts.`;
      const how = "Merge the branch that the project's own folder is on (the first of `git worktree list`) into this folder's, keep what both sides wanted, and commit. This folder's own work is committed already.";
      const isSent = await sendPanelPrompt(`${request} ${how} Both have changed ${files.join(", ")}.`, { ownersWords: request, label: request });
      return isSent ? { tone: "waiting", text: "The agent settles the conflict. Then merge again." } : null;
    },
  };
}

export async function provisionWorktree(place: WorktreePlace, { id: gpuTarget, botId, botName }: (typeof coderTargets)[number]): Promise<Notice | null> {
  const answer = await getShellBridge()?.provisionSectionWorktree?.({ ...place, botId, botName, gpuTarget }).catch(asFailure);
  if (!answer) return null;
  // The offer to commit appears only if the error has "commit" as a word of its own: "Commit your
  // changes first" matches, "uncommitted changes" doesn't. Without a match `false` is spread,
  // which adds nothing.
  if (!answer.ok) return { tone: "failed", text: answer.error || "Worktree provisioning blocked by Spine-First gate.", ...(/\bcommit\b/i.test(answer.error) && { offer: haveCommitted }) };
  await refreshAtlas();
  return { tone: "done", text: `Provisioned isolated worktree '${answer.worktree.branchName}' (${gpuTarget.toUpperCase()}).` };
}

/** Brings the section's work into the project, unless the owner has to agree first. */
export async function mergeWorktree(cwd: string, worktree: SectionWorktree, humanConfirmed = false): Promise<Notice | null> {
  // Calls itself at most through the offer below, with `humanConfirmed` set; the first attempt
  // leaves it false, so the host can ask for consent.
  const bridge = getShellBridge();
  const worktreeId = worktree.id;
  // The owner may turn to another company while the code is checked.
  const companyEntityId = companyOnScreen.getState();
  const answer: MergeAnswer | undefined = await bridge?.verifyAndMergeWorktree?.({ cwd, worktreeId, humanConfirmed }).catch(asFailure);
  if (!answer) return null;
  if (answer.ok) {
    // Uses the company remembered before the wait, so the reviews are marked for the one whose
    // code was merged.
    markInPlanReviewsAppliedLive({ companyEntityId, includeApprovedAudits: true });
    // The merge stands even if the folder can't be removed, so a rejected call is swallowed and
    // the notice still reports success.
    await bridge?.removeSectionWorktree?.({ cwd, worktreeId }).catch(() => {});
    await refreshAtlas();
    const branch = `'${worktree.branchName}' cleanly.`;
    return { tone: "done", text: answer.isTypeChecked ? `Verified (tsc --noEmit 0 new errors) & merged ${branch}` : `Merged ${branch} No check of types ran.` };
  }
  const { error, requiresHumanConfirmation, humanGateReason, conflictingFiles = [] } = answer;
  // Comes before the conflicts, so a merge that waits for consent offers the confirmation and not
  // the settling.
  if (requiresHumanConfirmation) {
    return {
      tone: "failed",
      text: `[🔒 HUMAN-APPROVAL-LOCK] ${(humanGateReason || error).replace(/\.$/, "")}. Click 'Confirm Owner Merge' to authorize.`,
      offer: { label: "Confirm Owner Merge", run: () => mergeWorktree(cwd, worktree, true) },
    };
  }
  // Names only files that the error doesn't mention yet: with "Conflict in a.ts" and the files
  // a.ts and b.ts, just b.ts is added. The offer still gets both.
  const files = conflictingFiles.filter((file) => !error.includes(file));
  return {
    tone: "failed",
    text: [error || "Worktree verification/merge failed.", files.join(", ")].filter(Boolean).join(" "),
    ...(conflictingFiles.length > 0 && { offer: haveSettled(worktree.branchName, conflictingFiles) }),
  };
}

/** The host keeps what was never merged as a checkpoint. */
export async function discardWorktree(cwd: string, { id: worktreeId, branchName }: SectionWorktree): Promise<Notice | null> {
  const answer = await getShellBridge()?.removeSectionWorktree?.({ cwd, worktreeId }).catch(asFailure);
  if (!answer) return null;
  // Refreshed after a refusal too, unlike in the functions above, so the atlas is read anew
  // whatever the host answered.
  await refreshAtlas();
  return answer.ok ? { tone: "done", text: `Removed '${branchName}'. What was done there is kept as a checkpoint.` } : { tone: "failed", text: answer.error };
}
