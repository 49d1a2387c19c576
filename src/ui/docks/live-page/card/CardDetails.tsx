/*
 * Shows four groups about the chosen section: progress and role, kept plans, last checkpoint and
 * reviews. Hooks load the plans and whether the project has files; the review results come only on
 * request and stay in local state. Keeping a plan, going back and checking reviews all pass
 * through one runner, which marks the button as busy and hands the resulting text to `onStatus`.
 * The role is only reported upwards and comes back with the card.
 */
import { FileSearch, History, Pin } from "lucide-react";
import { useState, type ReactNode } from "react";
import type { PreflightCheck, ReviewArtifact } from "#common/operations/live-page-operations.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import type { VisualIdeCard } from "#workbench/card-context/visual-card.ts";
import { sendPanelPrompt } from "../../app/send-panel-prompt.ts";
import { writtenText, type DockWorkspacePlan } from "../../app/workspace-plan.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { Field } from "../../../kit/fields/Field.tsx";
import { Select } from "../../../kit/fields/Select.tsx";
import { StatusLine } from "../../../kit/layout/StatusLine.tsx";
import { Pill } from "../../../kit/signs/Pill.tsx";
import { asPreviewRole, previewRoles, type PreviewRole } from "../preview-roles.ts";
import { restoreLastGreen } from "./card-actions.ts";
import { saveSectionPlan } from "./section-plans.ts";
import { useHasFiles, useSectionPlans } from "./use-card-facts.ts";

interface CardDetailsProps {
  cwd: string;
  plan: DockWorkspacePlan;
  card: VisualIdeCard | null;
  /**
   * Null disables the way back, as there is nothing to go back to.
   */
  greenTag: string | null;
  /**
   * Nothing is kept here: the select shows the new role once the card arrives with another
   * `activePreviewRole`.
   */
  onRole: (role: PreviewRole) => void;
  /** What an action did. */
  onStatus: (text: string) => void;
}

/** What stands behind the page: the section's plans, the state to go back to, and what reviews say. */
export function CardDetails({ cwd, plan, card, greenTag, onRole, onStatus }: CardDetailsProps) {
  // `loadPlans` asks for the list again; it is needed after saving, since the save itself changes
  // nothing in this state.
  const [plans, loadPlans] = useSectionPlans(cwd, card);
  const hasFiles = useHasFiles(cwd);
  // Names the action under way, so that only its own button looks busy.
  const [busy, setBusy] = useState<"plan" | "restore" | "review" | null>(null);
  // Null means that nobody has asked yet, and no results are drawn. Empty lists mean that the
  // question was asked and nothing came.
  const [review, setReview] = useState<{ artifacts: readonly ReviewArtifact[]; checks: readonly PreflightCheck[] } | null>(null);

  // Work that gives no text, such as `lookAtReviews`, is reported as an empty string.
  async function run(what: NonNullable<typeof busy>, work: () => Promise<string | void>) {
    setBusy(what);
    try {
      onStatus((await work()) ?? "");
    } finally {
      // Runs after a rejection too, so the button doesn't stay busy; `onStatus` isn't called in
      // that case.
      setBusy(null);
    }
  }

  async function lookAtReviews() {
    const bridge = getShellBridge();
    // Both questions go out together, and each has its own `catch`: if one fails, it becomes null
    // and the answer of the other still shows. Without that, `Promise.all` would reject for both.
    const [listed, lint] = await Promise.all([
      bridge?.studioReviewListArtifacts?.({ cwd }).catch(() => null),
      bridge?.studioReviewPreflightLint?.({ cwd, planMarkdown: writtenText(plan) }).catch(() => null),
    ]);
    // Null, undefined from a shell without the call, and an answer that isn't `ok` all end as an
    // empty list.
    setReview({ artifacts: listed?.ok ? listed.artifacts : [], checks: lint?.ok ? lint.checks : [] });
  }

  // Relies on the versions being sorted with the newest first. It is undefined for an empty list,
  // which brings up the explaining text and hides the pill.
  const [newest] = plans.versions;
  return (
    <div className="grid grid-cols-[repeat(auto-fit,minmax(14rem,1fr))] gap-x-6 gap-y-3">
      <Group title={card?.title ?? "No section chosen"}>
        <p className="text-soft">{describeProgress(plan, hasFiles)}</p>
        <Field label="Look at it as">
          <Select options={previewRoles.map(({ role, label }) => ({ value: role, label }))} value={asPreviewRole(card?.activePreviewRole)} onChange={onRole} />
        </Field>
      </Group>
      <Group title="Section plan" aside={plans.drift && newest && <Pill tone={plans.drift.drifted ? "waiting" : "done"}>{plans.drift.badgeText}</Pill>}>
        <p className="text-soft" title={plans.drift?.changedFiles.join("\n")}>
          {newest ? `${plans.versions.length} kept, the last one "${newest.title}".` : "Keep the plan with a fingerprint of the section's files, and you see when they change."}
        </p>
        <Button size="small" icon={Pin} isBusy={busy === "plan"} onClick={() => void run("plan", async () => {
          // The save must be over before the plans are loaded, or the list could lack the new one.
          // The text is returned at the end, so that `run` can report it.
          const said = await saveSectionPlan(cwd, card, plan);
          loadPlans();
          return said;
        })}>Keep this plan</Button>
      </Group>
      <Group title="Last checkpoint">
        <p className="w-full truncate text-soft" title={greenTag ?? undefined}>{greenTag ?? "None yet: Checkpoints save one."}</p>
        <Button size="small" icon={History} disabled={!greenTag} isBusy={busy === "restore"} onClick={() => void run("restore", () => restoreLastGreen(cwd, greenTag, sendPanelPrompt))}>
          Go back to it
        </Button>
      </Group>
      <Group title="Reviews">
        {review && <ReviewResults {...review} />}
        <Button size="small" icon={FileSearch} isBusy={busy === "review"} onClick={() => void run("review", lookAtReviews)}>Check the plan</Button>
      </Group>
    </div>
  );
}

/**
 * Steps come first: with 5 steps of which 2 are done it says "2 of 5 steps done", whatever
 * `hasFiles` is.
 */
function describeProgress({ planTitle, planChecklist }: DockWorkspacePlan, hasFiles: boolean | null): string {
  const done = planChecklist.filter(({ status }) => status === "done").length;
  if (planChecklist.length > 0) return `${planTitle}: ${done} of ${planChecklist.length} steps done.`;
  // Compared with `false` on purpose: null means not known yet, and then it mustn't claim that
  // there is no file.
  return hasFiles === false ? "Neither a plan nor a file yet." : "The plan has no steps yet.";
}

/**
 * `aside` may be null or false, as from a condition that doesn't hold; React then draws nothing in
 * its place. `min-w-0` lets a long title shrink and be cut off beside it.
 */
function Group({ title, aside, children }: { title: string; aside?: ReactNode; children: ReactNode }) {
  return (
    <section className="flex min-w-0 flex-col items-start gap-1.5">
      <header className="flex w-full items-center gap-2">
        <h3 className="min-w-0 truncate font-semibold">{title}</h3>
        {aside}
      </header>
      {children}
    </section>
  );
}

/**
 * A check that didn't pass shows as waiting, not as failed. The line about no review depends on
 * the artifacts alone, so it can stand below a list of checks. A click on an artifact opens
 * nothing here but sends its path as a window event.
 */
function ReviewResults({ artifacts, checks }: { artifacts: readonly ReviewArtifact[]; checks: readonly PreflightCheck[] }) {
  return (
    <ul className="flex w-full flex-col gap-1">
      {checks.map(({ id, label, passed, detail }) => (
        <li key={id}><StatusLine tone={passed ? "done" : "waiting"}>{`${label}: ${detail}`}</StatusLine></li>
      ))}
      {artifacts.length === 0 && <li className="text-soft">No review lies in the project yet.</li>}
      {artifacts.map(({ relPath, title }) => (
        <li key={relPath}>
          <Button kind="quiet" size="small" onClick={() => sendWindowEvent("daravor-open-studio-file", { path: relPath })}>{title}</Button>
        </li>
      ))}
    </ul>
  );
}
