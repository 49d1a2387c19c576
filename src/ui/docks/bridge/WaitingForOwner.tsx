/*
 * Draws a card for each pending decision and each unread note of one project, decisions first, and
 * nothing if there are none. The buttons pass the owner's answer to projectHub or, for a note, to
 * a program. The cards keep no state of their own: one disappears when the project comes in again
 * with a changed status.
 */
import { hasCodingProgram } from "#agent/ide-bridge/bridge-programs.ts";
import type { ArchitectureDecision, CrossProjectInboxItem } from "#projects/hub/project-lists.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { Card } from "../../kit/layout/Card.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { giveNoteToProgram } from "./bridge-actions.ts";

/** Choices that the work left to the owner, and notes that came from his other projects. */
export function WaitingForOwner({ project: { decisionQueue, crossProjectInbox } }: { project: ProjectRecord }) {
  return (
    <>
      {decisionQueue.filter(({ status }) => status === "pending").map((decision) => <Decision key={decision.id} decision={decision} />)}
      {crossProjectInbox.filter(({ status }) => status === "unread").map((item) => <Note key={item.id} item={item} />)}
    </>
  );
}

function Decision({ decision }: { decision: ArchitectureDecision }) {
  const { id, projectId, question, contextSummary, optionA, optionB, recommendedOption } = decision;
  // Ties together the letter that recommendedOption is compared with, the status to store and the
  // words on the button. With "B" recommended, the second button is the primary one, and a click
  // on it stores "approved_b". "as const" keeps the rows as tuples, so that the map below can take
  // them apart with exact types.
  const options = [["A", "approved_a", optionA.label], ["B", "approved_b", optionB.label]] as const;

  async function decide(status: string, label: string) {
    // Awaited first, so the toast doesn't report a decision that failed to be stored. Its undo
    // opens the same decision again by the same two ids.
    await projectHub.resolveArchitectureDecision(projectId, id, status);
    showToast(`Decided: ${label}`, { undo: () => projectHub.reopenArchitectureDecision(projectId, id) });
  }

  return (
    <Card
      tone="waiting"
      title={question}
      buttons={options.map(([name, status, label]) => (
        <Button
          key={name}
          kind={name === recommendedOption ? "primary" : "secondary"}
          className="h-auto! min-h-control py-1 text-left"
          onClick={() => decide(status, label)}
        >
          {label}
        </Button>
      ))}
    >
      {contextSummary}
    </Card>
  );
}

function Note({ item }: { item: CrossProjectInboxItem }) {
  // The note is filed under the project that received it, so both triage buttons pass
  // targetProjectId. Of the sending project only the name is shown.
  const { id, targetProjectId, sourceProjectName, note } = item;
  // Giving the note away as a task takes a coding program. The button comes and goes with this
  // state, while the other two are there in any case.
  const hasProgram = useBrowserAgent(hasCodingProgram);
  return (
    <Card
      tone="waiting"
      title={`A note from ${sourceProjectName}`}
      buttons={(
        <>
          <Button onClick={() => projectHub.triageCrossProjectInboxItem(targetProjectId, id, "keep_in_notes")}>Keep as a note</Button>
          <Button onClick={() => projectHub.triageCrossProjectInboxItem(targetProjectId, id, "promote_to_milestone")}>Make it a milestone</Button>
          {hasProgram && <Button onClick={() => giveNoteToProgram(item)}>Give it as a task</Button>}
        </>
      )}
    >
      <p className="whitespace-pre-wrap wrap-anywhere">{note}</p>
    </Card>
  );
}
