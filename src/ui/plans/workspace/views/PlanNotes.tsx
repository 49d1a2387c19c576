/*
 * Lists the notes on the newest revision and lets the owner add one to a section or remove one.
 * What is being typed lives in the screen state of the plan, so it outlasts a switch to another
 * page, while the chosen section is local and starts afresh. Adding and removing are sent to the
 * plan store, and what follows them happens only if the result is ok; the list itself changes when
 * a new head comes in.
 */
import { X } from "lucide-react";
import { useMemo, useState } from "react";
import type { PlanArtifact, PlanRevision } from "#common/plans/plan-record.ts";
import { splitBlueprintSections } from "#plans/blueprint/blueprint-sections.ts";
import { addPlanComment, removePlanComment } from "#plans/store/changes/owners-changes.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { IconButton } from "../../../kit/controls/IconButton.tsx";
import { Form } from "../../../kit/fields/Form.tsx";
import { Select } from "../../../kit/fields/Select.tsx";
import { TextArea } from "../../../kit/fields/TextArea.tsx";
import { showToast } from "../../../kit/overlays/show-toast.ts";
import { tellRefusal } from "../../tell-refusal.ts";
import { changePlanScreen, usePlanScreen } from "../screen-state/plan-screen.ts";

/**
 * The choice for a note on no section in particular. It is sent as the heading like any other.
 */
const general = "General";

/** What the owner thinks of single sections. Whoever changes, reviews or carries out the plan gets to read it. */
export function PlanNotes({ plan, head }: { plan: PlanArtifact; head: PlanRevision }) {
  const { planId, companyEntityId } = plan;
  const note = usePlanScreen(plan, "note") ?? "";
  const [section, setSection] = useState(general);
  const sections = useMemo(() => sectionsOf(head), [head]);

  async function add() {
    // The button is disabled for blank text, but the form's own handler checks it too, so a blank
    // note isn't sent by another way of submitting.
    if (!note.trim()) return;
    const added = await tellRefusal(addPlanComment({ planId, companyEntityId, sectionHeading: section, comment: note }));
    // Emptied only after the note was taken: a refused one stays in the field and can be sent
    // again.
    if (added.ok) changePlanScreen(plan, { note: undefined });
  }

  // Undo adds the note anew from its heading and text, which are taken from the entry before it
  // goes. Its old id isn't passed on.
  async function remove({ id, sectionHeading, comment }: PlanRevision["comments"][number]) {
    const removed = await tellRefusal(removePlanComment({ planId, companyEntityId, commentId: id }));
    const bringBack = () => void tellRefusal(addPlanComment({ planId, companyEntityId, sectionHeading, comment }));
    if (removed.ok) showToast("The note is removed.", { undo: bringBack });
  }

  return (
    <>
      {head.comments.length === 0 && <p className="text-soft">Note down what you think of a section. Whoever works on the plan gets to read it.</p>}
      <ul aria-label="Notes" className="flex flex-col gap-2 empty:hidden">
        {head.comments.map((entry) => (
          <li key={entry.id} className="flex items-start gap-2 rounded-control border border-line bg-raised py-2 pr-1 pl-3">
            <div className="min-w-0 flex-1 wrap-anywhere">
              <p className="text-label text-soft">{entry.sectionHeading}</p>
              <p className="whitespace-pre-wrap">{entry.comment}</p>
            </div>
            <IconButton
              icon={X}
              label="Remove this note"
              size="small"
              onClick={() => remove(entry)}
            />
          </li>
        ))}
      </ul>
      <Form className="flex flex-col gap-2" onSubmit={add}>
        <TextArea aria-label="New note" placeholder="A new note…" rows={2} value={note} onChange={(text) => changePlanScreen(plan, { note: text })} />
        <div className="flex justify-end gap-2">
          <Select
            label="Section"
            options={sections.map((title) => ({ value: title, label: title }))}
            value={sections.includes(section) ? section : general}
            onChange={setSection}
          />
          <Button type="submit" disabled={!note.trim()}>Add</Button>
        </div>
      </Form>
    </>
  );
}

/**
 * The titles to choose from, with the general one first. The Set keeps the first of equal titles,
 * so that no two options share a value, and empty titles are dropped: "Goal", "Steps", "Goal"
 * become General, Goal, Steps.
 */
function sectionsOf({ markdown }: PlanRevision): string[] {
  return [...new Set([general, ...splitBlueprintSections(markdown).sections.map(({ cleanTitle }) => cleanTitle)])].filter(Boolean);
}
