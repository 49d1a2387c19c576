/*
 * Lists the proposed files by plan and lets the owner compare, edit, drop or take over one file or
 * a whole plan. The proposals live in codeWorkbench; this page only reads its state and calls its
 * methods. Taking over can stop halfway: then "paused" is set and the dialog asks, and confirming
 * repeats the same call with a third argument of true. Each file loads its own diff, and only when
 * it is opened.
 */
import { FileClock } from "lucide-react";
import { useEffect, useState } from "react";
import type { SideBySideDiff, StagedEditEntry } from "#common/operations/studio-operations.ts";
import { codeWorkbench } from "#workbench/studio/code-workbench.ts";
import { getStagedEditDetail } from "#workbench/studio/staged-edits.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Card } from "../../kit/layout/Card.tsx";
import { EmptyState } from "../../kit/layout/EmptyState.tsx";
import { ScrollArea } from "../../kit/layout/ScrollArea.tsx";
import { ConfirmDialog } from "../../kit/overlays/ConfirmDialog.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { Pill } from "../../kit/signs/Pill.tsx";
import { PlannedFiles } from "./PlannedFiles.tsx";
import { SideBySide } from "./SideBySide.tsx";

/** What the studio proposes for the project, beside what stands there now. */
export function StagedPage({ onOpen }: { onOpen: () => void }) {
  const { cwd, staged, busyKey, paused } = useServiceState(codeWorkbench);
  // A Set keeps the order of first appearance, so entries of the plans A, B, A become A with two
  // files, then B with one. The order of the files within a plan stays as it was.
  const plans = [...new Set(staged.map(({ planId }) => planId))].map((planId) => [planId, staged.filter((entry) => entry.planId === planId)] as const);
  return (
    <ScrollArea className="flex flex-col gap-3 p-3">
      {plans.map(([planId, entries]) => {
        // Dropping and taking over both name exactly the files shown here, not the plan alone, so
        // they act on what the owner sees.
        const relPaths = entries.map(({ relPath }) => relPath);
        return (
          <section key={planId} aria-label={entries[0]?.planTitle ?? "Proposed files"} className="flex flex-col gap-2">
            <header className="flex flex-wrap items-center gap-2">
              <h3 className="min-w-0 flex-1 truncate font-semibold">{entries[0]?.planTitle ?? "Proposed files"}</h3>
              <Button onClick={() => drop(planId, relPaths)}>Drop all</Button>
              <Button kind="primary" answers={entries.map(({ stagedSha256 }) => stagedSha256).join()} isBusy={busyKey === "accept"} onClick={() => codeWorkbench.accept(planId, relPaths)}>Take all over</Button>
            </header>
            {entries.map((entry) => (
              <StagedFile key={`${entry.relPath}:${entry.stagedSha256}`} cwd={cwd} entry={entry} onEdit={onOpen} />
            ))}
          </section>
        );
      })}
      <PlannedFiles onStaged={onOpen} />
      {plans.length === 0 && <EmptyState icon={FileClock}>Proposed files wait here until you take them over.</EmptyState>}
      <ConfirmDialog
        isOpen={paused !== null}
        title="Take these files over?"
        text={`${paused?.waiting.join(", ")}: programs run by themselves because of such files, or data changes. Look at them first.`}
        confirmLabel="Take over"
        onConfirm={() => paused && void codeWorkbench.accept(paused.planId, paused.relPaths, true)}
        onClose={codeWorkbench.forgetPaused}
      />
    </ScrollArea>
  );
}

/** Asks nothing: the toast brings the proposals back. */
async function drop(planId: string, relPaths: readonly string[]): Promise<void> {
  // Without a way back in the answer there is no toast either, so an undo is never offered that
  // can't be done.
  const bringBack = await codeWorkbench.reject(planId, relPaths);
  // One file is called by its path, several by their number, such as "3 proposed files".
  const what = relPaths.length === 1 ? relPaths[0] : `${relPaths.length} proposed files`;
  if (bringBack) showToast(`Dropped ${what}`, { undo: () => void bringBack() });
}

/**
 * Its key holds the path and stagedSha256, so a proposal with new content is mounted afresh:
 * closed, and without the diff of the earlier content. The effect below relies on this, as it
 * doesn't watch the hash.
 */
function StagedFile({ cwd, entry, onEdit }: { cwd: string; entry: StagedEditEntry; onEdit: () => void }) {
  const { relPath, planId, stagedSha256, status, additions, deletions, tsErrorCount, phaseLabel } = entry;
  // Kept when the card is closed; opening it again shows this diff at once, until the newly loaded
  // one takes its place.
  const [diff, setDiff] = useState<SideBySideDiff | null>(null);
  const [isOpen, setIsOpen] = useState(false);
  useEffect(() => {
    // Runs at each opening, not at mounting, so a long list loads nothing by itself. An answer
    // that isn't ok clears the diff, and the card then shows no table.
    if (isOpen) void getStagedEditDetail({ cwd, planId, relPath }).then((detail) => setDiff(detail.ok ? detail.diff : null));
  }, [isOpen, cwd, planId, relPath]);

  async function edit() {
    // The proposal is opened before the page changes, so the editor doesn't come up first with
    // another file.
    await codeWorkbench.openStaged(entry);
    onEdit();
  }

  return (
    <Card
      title={relPath}
      aside={tsErrorCount > 0 ? <Pill tone="failed">{tsErrorCount === 1 ? "1 error" : `${tsErrorCount} errors`}</Pill> : <Pill>{status === "new" ? "new" : `+${additions} −${deletions}`}</Pill>}
      buttons={
        <>
          <Button onClick={() => setIsOpen(!isOpen)} aria-expanded={isOpen}>{isOpen ? "Hide" : "Compare"}</Button>
          <Button onClick={() => void edit()}>Edit</Button>
          <Button onClick={() => drop(planId, [relPath])}>Drop</Button>
          <Button answers={stagedSha256} onClick={() => codeWorkbench.accept(planId, [relPath])}>Take over</Button>
        </>
      }
    >
      {phaseLabel}
      {isOpen && diff && <SideBySide diff={diff} />}
    </Card>
  );
}
