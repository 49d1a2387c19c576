/*
 * Shows a form over one plan's draft. The draft lives outside the component: each edit goes to
 * changePlanScreen as a whole new value and comes back through the edited prop. Saving hands the
 * text to upsertPlanArtifact and clears the draft only when that went well, so a refused save
 * leaves the text where it was. Clearing the draft is also what closes the editor, since PlanView
 * shows it only while there is one.
 */
import { useEffect, useRef, useState, type KeyboardEvent } from "react";
import type { PlanArtifact } from "#common/plans/plan-record.ts";
import { upsertPlanArtifact } from "#plans/store/changes/save-plan.ts";
import { headOf } from "#plans/store/plan-revision.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Form } from "../../kit/fields/Form.tsx";
import { TextArea } from "../../kit/fields/TextArea.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import { Banner } from "../../kit/layout/Banner.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { deletePlan } from "../delete-plan.ts";
import { tellRefusal } from "../tell-refusal.ts";
import type { EditedPlan } from "./screen-state/kept-drafts.ts";
import { changePlanScreen, headingOf, withHeading } from "./screen-state/plan-screen.ts";

/** The plan as text. Saving makes it the next version. */
export function PlanEditor({ plan, edited }: { plan: PlanArtifact; edited: EditedPlan }) {
  const { planId, companyEntityId, sessionId, version } = plan;
  const { markdown, basedOn, steps, isNew } = edited;
  // A title typed on its own goes first, then the heading in the text, then the stored title. An
  // emptied field holds "", which ?? lets through, so it stays empty on screen, and save falls
  // back to the stored title.
  const title = edited.title ?? headingOf(markdown) ?? plan.title;
  // Compares with the newest revision, not with the one the draft began from. Spaces around the
  // title don't count as a change.
  const isChanged = title.trim() !== plan.title || markdown !== headOf(plan)?.markdown;
  const [isSaving, setIsSaving] = useState(false);
  const text = useRef<HTMLTextAreaElement>(null);
  useEffect(() => text.current?.focus({ preventScroll: true }), []);
  // Builds on the draft of this render, so a second call before the next render would drop what
  // the first one changed.
  const change = (next: Partial<EditedPlan>) => changePlanScreen(plan, { edited: { ...edited, ...next } });
  const close = () => changePlanScreen(plan, { edited: undefined });

  function changeTitle(typed: string) {
    // As long as the draft has no title of its own and the text has a heading, typing in the title
    // field rewrites that heading. Otherwise the title is kept apart, and the heading no longer
    // decides it.
    const isHeading = edited.title === undefined && headingOf(markdown) !== undefined;
    change(isHeading ? { markdown: withHeading(markdown, typed) } : { title: typed });
  }

  /** What was typed comes back with an undo. */
  function discard() {
    // A plan that was begun with this draft and has had no version since goes away as a whole.
    // Once a later version exists, only the draft is dropped and the plan stays.
    if (isNew && version === basedOn) return void deletePlan(plan);
    close();
    if (isChanged) showToast("Your changes are discarded", { undo: () => changePlanScreen(plan, { edited }) });
  }

  async function save() {
    // The shortcut submits the form without going through the disabled button, so empty text has
    // to be stopped here, too.
    if (!markdown.trim()) return;
    // Text that equals the newest version makes no further version; the editor just closes.
    if (!isChanged) return close();
    setIsSaving(true);
    const saved = await tellRefusal(upsertPlanArtifact({
      planId,
      companyEntityId,
      sessionId,
      title: title.trim() || plan.title,
      markdown,
      changeSummary: `Inline user edit -> v${version + 1}`,
      source: "user_edit",
      stepsFound: steps,
    }));
    // Comes before the check, so that after a refusal the text can be written in again.
    setIsSaving(false);
    if (saved.ok) close();
  }

  function saveByKey(event: KeyboardEvent<HTMLTextAreaElement>) {
    if (!(event.ctrlKey || event.metaKey) || (event.key !== "s" && event.key !== "Enter")) return;
    // Keeps the browser from opening its own dialog for saving the page on Ctrl+S or Cmd+S.
    event.preventDefault();
    // Fires the submit event as the button does, so both ways end in save. A plain submit() would
    // skip that event.
    event.currentTarget.form?.requestSubmit();
  }

  return (
    <Form aria-label={`Edit ${plan.title}`} className="flex min-h-0 flex-1 flex-col" onSubmit={save}>
      {version !== basedOn && (
        <Banner tone="waiting">{`Version ${version} came in while you were writing. Saving puts your text on top of it.`}</Banner>
      )}
      <div className="flex min-h-0 flex-1 flex-col gap-2 p-3">
        <TextInput aria-label="Title" value={title} onChange={changeTitle} />
        <TextArea
          aria-label="Text of the plan"
          ref={text}
          value={markdown}
          // Saving closes the editor, and with it what would be typed meanwhile.
          readOnly={isSaving}
          onChange={(typed) => change({ markdown: typed })}
          onKeyDown={saveByKey}
          className="max-h-none! flex-1 font-mono text-code!"
        />
      </div>
      <footer className="flex shrink-0 flex-wrap items-center justify-end gap-2 border-t border-line px-3 py-2">
        <p className="min-w-0 flex-1 text-label text-soft">{"A line that begins with “- [ ]” is a step, one with “##” a heading."}</p>
        <Button onClick={discard}>Discard</Button>
        <Button kind="primary" type="submit" disabled={!markdown.trim()}>{`Save as version ${version + 1}`}</Button>
      </footer>
    </Form>
  );
}
