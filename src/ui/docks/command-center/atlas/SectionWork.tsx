/*
 * Offers what can be done with a section's worktree, and archiving and taking back beside it. With
 * a worktree, the owner can merge or discard it; without one, a menu of coders makes a new one.
 * The actions on worktrees go through the shared `run`, so their outcome appears in the board's
 * banner, and the buttons change over once the caller passes a different `worktree`.
 */
import { Archive, GitBranch, GitMerge, History, Trash2 } from "lucide-react";
import { useState } from "react";
import type { SectionWorktree } from "#common/operations/section-operations.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { IconButton } from "../../../kit/controls/IconButton.tsx";
import { ConfirmDialog } from "../../../kit/overlays/ConfirmDialog.tsx";
import { Menu } from "../../../kit/overlays/Menu.tsx";
import type { Notices } from "./Notice.tsx";
import { coderTargets, discardWorktree, mergeWorktree, provisionWorktree, type WorktreePlace } from "./section-worktrees.ts";

interface SectionWorkProps {
  /**
   * Making a worktree takes the whole place; merging and discarding need its `cwd` and the
   * worktree.
   */
  place: WorktreePlace;
  worktree: SectionWorktree | undefined;
  notices: Notices;
  /**
   * The caller wraps this in `run` itself, so it is called directly here.
   */
  onArchive: () => void;
  isRewinding: boolean;
  /** Missing where there is nothing to go back to. */
  onRewind?: (() => void) | undefined;
}

/** The section's own folder, in which a coder leaves the rest of the app alone, and its plan. */
export function SectionWork({ place, worktree, notices, onArchive, isRewinding, onRewind }: SectionWorkProps) {
  // Belongs to all who share these notices: while a merge runs, archiving shows as busy as well,
  // and so does a merge while something else is under way.
  const { isBusy, run } = notices;
  // The bin button just opens the dialog. Discarding starts on confirming, and `onClose` resets
  // this.
  const [isDiscarding, setIsDiscarding] = useState(false);
  return (
    <div className="flex flex-wrap items-center gap-2">
      {worktree ? (
        <>
          <p title={worktree.path} className="flex min-w-0 basis-full items-center gap-1.5 text-soft">
            <GitBranch aria-hidden className="shrink-0" />
            <span className="truncate">{`Its work goes to the branch ${worktree.branchName}`}</span>
          </p>
          <Button size="small" icon={GitMerge} isBusy={isBusy} onClick={() => void run(() => mergeWorktree(place.cwd, worktree))}>Verify and merge</Button>
          <IconButton size="small" icon={Trash2} label="Discard the worktree" disabled={isBusy} onClick={() => setIsDiscarding(true)} />
          <ConfirmDialog
            isOpen={isDiscarding}
            title={`Discard ${worktree.branchName}?`}
            text="The project stays as it is. What was done in the worktree is kept as a checkpoint."
            confirmLabel="Discard"
            isDangerous
            onConfirm={() => void run(() => discardWorktree(place.cwd, worktree))}
            onClose={() => setIsDiscarding(false)}
          />
        </>
      ) : (
        <Menu
          trigger={<Button size="small" icon={GitBranch} disabled={isBusy}>New worktree</Button>}
          entries={[
            { heading: "Who works on it apart from the rest?" },
            ...coderTargets.map((target) => ({ label: target.botName, onSelect: () => void run(() => provisionWorktree(place, target)) })),
          ]}
        />
      )}
      <Button size="small" icon={Archive} isBusy={isBusy} onClick={onArchive}>Archive plan</Button>
      {onRewind && <Button size="small" icon={History} aria-pressed={isRewinding} onClick={onRewind}>Take back…</Button>}
    </div>
  );
}
