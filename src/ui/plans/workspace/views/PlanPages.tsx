/*
 * Lays out the view of a plan: the choice of page, the choice of version, and the page itself. The
 * page is kept in the screen state of the plan, while a version goes through selectPlan into the
 * plan store and comes back by useShownRevision. Text, changes and effort follow the chosen
 * version, but notes are those of the head.
 */
import { useDeferredValue, useMemo } from "react";
import type { PlanArtifact } from "#common/plans/plan-record.ts";
import { undoPlanRevision } from "#plans/store/changes/plan-history.ts";
import { headOf } from "#plans/store/plan-revision.ts";
import { selectPlan } from "#plans/store/plan-store.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { dayAndClock } from "../../../kit/dates.ts";
import { SegmentedControl } from "../../../kit/fields/SegmentedControl.tsx";
import { Select } from "../../../kit/fields/Select.tsx";
import { tellRefusal } from "../../tell-refusal.ts";
import { changePlanScreen, usePlanScreen, type PlanPage } from "../screen-state/plan-screen.ts";
import { useShownRevision } from "../screen-state/use-shown-revision.ts";
import { hasSimpleSteps } from "./checklist-tiers.ts";
import { PlanChanges } from "./PlanChanges.tsx";
import { PlanDocument } from "./PlanDocument.tsx";
import { PlanEffort } from "./PlanEffort.tsx";
import { PlanNotes } from "./PlanNotes.tsx";
import { PlanPartChoice } from "./PlanPartChoice.tsx";

/** What there is to see of a plan, in whichever version the owner has chosen. */
export function PlanPages({ plan }: { plan: PlanArtifact }) {
  const { planId, companyEntityId, revisions } = plan;
  const chosenPage = usePlanScreen(plan, "page") ?? "text";
  const head = headOf(plan);
  const revision = useShownRevision(plan);
  // Looking for simple steps reads the whole text, so it may lag behind while the plan itself is
  // drawn at once. The fallback is needed because this hook also runs when there is no revision.
  const settled = useDeferredValue(revision?.markdown ?? "");
  const canSaveEffort = useMemo(() => hasSimpleSteps(settled), [settled]);
  // Must stay below the hooks, since React needs the same ones to run in each render.
  if (!head || !revision) return null;
  // The stored choice isn't changed. If the owner is on the effort page and picks a version
  // without simple steps, he sees the text, and gets the effort page again with a version that has
  // them.
  const page = chosenPage === "effort" && !canSaveEffort ? "text" : chosenPage;
  // Counted on the head, as the notes page shows its notes whichever version is chosen.
  const noteCount = head.comments.length;

  // The versions are listed newest last in `revisions` only as far as their order there says;
  // toReversed makes a copy for the menu, because the page of changes finds the earlier version by
  // its place in the unreversed list. For the first entry that place is -1, which gives undefined,
  // and PlanChanges takes this as having nothing before it. The menu works with strings, so a
  // version goes in as "3" and is turned back into 3 for selectPlan.
  return (
    <div className="mx-auto flex w-full max-w-[860px] flex-1 flex-col gap-2">
      <div className="flex flex-wrap items-center gap-2">
        <SegmentedControl<PlanPage>
          label="What to see of the plan"
          options={[
            { value: "text", label: "Plan" },
            { value: "changes", label: "Changes" },
            { value: "notes", label: noteCount > 0 ? `Notes ${noteCount}` : "Notes" },
            ...(canSaveEffort ? [{ value: "effort" as const, label: "Effort" }] : []),
          ]}
          value={page}
          onChange={(next) => changePlanScreen(plan, { page: next })}
        />
        {page === "text" && <PlanPartChoice plan={plan} revision={revision} />}
        {revisions.length > 1 && (
          <div className="ml-auto flex">
            <Select
              label="Version"
              options={revisions.toReversed().map(({ version, changeSummary, createdAt }) => ({
                value: String(version), label: `Version ${version}`, hint: `${changeSummary} · ${dayAndClock.format(createdAt)}`,
              }))}
              value={String(revision.version)}
              onChange={(version) => selectPlan(planId, Number(version))}
            />
          </div>
        )}
      </div>
      {revision !== head && (
        <div data-tone="waiting" className="flex flex-wrap items-center gap-2 rounded-control border border-tone/25 bg-tone/8 py-1 pr-1 pl-3">
          <p className="min-w-0 flex-1">{`This is version ${revision.version} of ${head.version}.`}</p>
          <Button size="small" onClick={() => tellRefusal(undoPlanRevision({ planId, companyEntityId, targetVersion: revision.version }))}>
            Go back to it
          </Button>
          <Button size="small" onClick={() => selectPlan(planId, head.version)}>Show the newest</Button>
        </div>
      )}
      {page === "text" && <PlanDocument plan={plan} revision={revision} />}
      {page === "changes" && <PlanChanges before={revisions[revisions.indexOf(revision) - 1]} revision={revision} />}
      {page === "notes" && <PlanNotes plan={plan} head={head} />}
      {page === "effort" && <PlanEffort planId={planId} revision={revision} />}
    </div>
  );
}
