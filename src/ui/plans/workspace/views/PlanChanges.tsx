/*
 * Compares two revisions of a plan and draws the summary with the counts of added and removed
 * lines, then the changed lines themselves. The diff goes through foldUnchanged, which turns the
 * longer unchanged stretches into a single line with their number.
 */
import { useMemo } from "react";
import type { PlanRevision } from "#common/plans/plan-record.ts";
import { diffPlanRevisions } from "#plans/blueprint/plan-line-diff.ts";
import { DiffLine } from "../../../kit/layout/DiffLine.tsx";
import { foldUnchanged } from "./fold-unchanged.ts";

interface PlanChangesProps {
  /** Missing for the first version. */
  before: PlanRevision | undefined;
  revision: PlanRevision;
}

/** What a version made different, line by line. */
export function PlanChanges({ before, revision }: PlanChangesProps) {
  // Compared again only when one of the two revision objects is replaced. Without an earlier
  // revision the result is undefined, which leads to the sentence about the first version.
  const diff = useMemo(() => before && diffPlanRevisions(before, revision), [before, revision]);
  if (!diff) return <p className="text-soft">This is the first version.</p>;
  const { addedCount, removedCount, lines } = diff;
  return (
    <>
      <p className="flex flex-wrap gap-x-3 text-soft">
        <span className="min-w-0 flex-1 wrap-anywhere">{revision.changeSummary}</span>
        <span className="tabular-nums">
          <span className="text-done">{`+${addedCount}`}</span> <span className="text-failed">{`−${removedCount}`}</span>
        </span>
      </p>
      {addedCount + removedCount === 0 ? (
        <p className="text-soft">{`Its text is the same as that of version ${diff.fromVersion}.`}</p>
      ) : (
        <div className="overflow-hidden rounded-control border border-line bg-window py-1 font-mono text-code">
          {foldUnchanged(lines).map((line, index) =>
            line.type === "skipped" ? (
              <p key={index} className="my-1 border-y border-line bg-raised px-3 font-sans text-label text-soft first:-mt-1 first:border-t-0 last:-mb-1 last:border-b-0">
                {line.count === 1 ? "1 line unchanged" : `${line.count} lines unchanged`}
              </p>
            ) : (
              <DiffLine key={index} {...line} />
            ))}
        </div>
      )}
    </>
  );
}
