/*
 * Draws the footer of a plan, where the owner asks for a change, submits the plan for review or
 * has it carried out. The typed wish lives in the plan's screen state and is cleared once the
 * request has gone through. Both ways of carrying it out run through one function, which marks the
 * plan as being approved until the attempt has ended. Where an overlay surrounds the footer, it
 * closes after success, so that the chat comes into view.
 */
import { SendHorizontal } from "lucide-react";
import { useState } from "react";
import { hasCodingProgram, programForTask } from "#agent/ide-bridge/bridge-programs.ts";
import type { PlanArtifact } from "#common/plans/plan-record.ts";
import { headOf, sectionNotesOf } from "#plans/store/plan-revision.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { Form, submitOnEnter } from "../../kit/fields/Form.tsx";
import { TextArea } from "../../kit/fields/TextArea.tsx";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { useSurroundingOverlay } from "../../kit/overlays/overlay-layer.ts";
import { approveAndWatch, letBuildAndWatch } from "../approve-and-watch.ts";
import { usePlanAtWork } from "../use-plan-at-work.ts";
import { askForRevision } from "./ask-for-revision.ts";
import { changePlanScreen, usePlanScreen } from "./screen-state/plan-screen.ts";
import { useShownRevision } from "./screen-state/use-shown-revision.ts";
import { SubmitForReview } from "./SubmitForReview.tsx";

/** What others are to do with the plan: change it, judge it, carry it out. */
export function PlanActions({ plan }: { plan: PlanArtifact }) {
  const wish = usePlanScreen(plan, "wish") ?? "";
  const [isApproving, setIsApproving] = useState(false);
  const { isAgentAtWork, isProgramAtWork } = usePlanAtWork(plan);
  // False without a coding program, which hides the button below; otherwise the name that the
  // button shows.
  const program = useBrowserAgent((agent) => hasCodingProgram(agent) && programForTask(agent, plan.projectPath).name);
  const head = headOf(plan);
  // An older version can be looked at, but both buttons that carry out the plan are disabled for
  // it.
  const isNewest = useShownRevision(plan) === head;
  const notes = sectionNotesOf(head);
  // Notes on sections are enough without a typed wish. A wish of only spaces without notes isn't.
  const canAsk = Boolean(wish.trim() || notes);
  // Where the dock lies over the chat, nobody would see what comes of it.
  const { close: uncoverChat } = useSurroundingOverlay();

  async function ask() {
    // Checked here too, since a form can be submitted without its button. If the request isn't
    // accepted, the function ends before the wish is cleared, so the owner's text stays in the
    // field.
    if (!canAsk || !(await askForRevision(plan, wish))) return;
    changePlanScreen(plan, { wish: undefined });
    uncoverChat?.();
  }

  // Takes the function that starts the work, so that approving for the agent and handing over to a
  // coding program share the same busy state and the same ending.
  async function approve(begin: typeof approveAndWatch) {
    setIsApproving(true);
    const isApproved = await begin(plan);
    setIsApproving(false);
    // After a refusal the overlay stays open, and the owner remains at the plan.
    if (isApproved) uncoverChat?.();
  }

  return (
    <footer className="flex shrink-0 flex-col gap-2 border-t border-line p-3">
      <Form className="flex items-end gap-1" onSubmit={ask}>
        <TextArea
          aria-label="What is to change in the plan"
          placeholder={notes ? "Have your notes worked in, or ask for more…" : "Ask for a change…"}
          rows={1}
          value={wish}
          onChange={(text) => changePlanScreen(plan, { wish: text })}
          onKeyDown={submitOnEnter}
        />
        <IconButton type="submit" icon={SendHorizontal} label="Ask for this change in the chat" disabled={!canAsk} />
      </Form>
      <div className="flex flex-wrap justify-end gap-2">
        <SubmitForReview plan={plan} />
        {plan.status !== "completed" && program && (
          <Button disabled={!isNewest || isApproving || isAgentAtWork || isProgramAtWork} onClick={() => void approve(letBuildAndWatch)}>
            {isProgramAtWork ? `${program} is at work` : `Let ${program} build it`}
          </Button>
        )}
        {plan.status !== "completed" && (
          <Button
            kind="primary"
            title={isNewest ? undefined : "Only the newest version can be carried out"}
            disabled={!isNewest}
            answers={plan.version}
            isBusy={isApproving || isAgentAtWork}
            onClick={() => void approve(approveAndWatch)}
          >
            {plan.requiresApproval ? "Approve & Execute" : "Execute"}
          </Button>
        )}
      </div>
    </footer>
  );
}
