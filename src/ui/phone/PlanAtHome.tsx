/*
 * Shows a plan's text in a sheet and, where it waits for a yes, lets the owner accept it or ask
 * for a change. The text is read from the computer whenever the sheet opens or the plan's version
 * changes, and again after a step is toggled. Both answers go through `decide`, which closes the
 * sheet once the decision has gone through.
 */
import { SendHorizontal } from "lucide-react";
import { useEffect, useState } from "react";
import { reasonOf } from "#common/text/reason-of.ts";
import { readPlanAtHome, tellDecision } from "#workbench/mission/phone/ask-home.ts";
import { homeMission, isBeingChanged, planIdOf } from "#workbench/mission/phone/home-mission.ts";
import type { PhonePlan } from "#workbench/mission/phone/phone-mission.ts";
import { MarkdownView } from "../chat/markdown/MarkdownView.tsx";
import { PlanText } from "../plans/text/PlanText.tsx";
import { withoutTitle } from "../plans/text/without-title.ts";
import { Button } from "../kit/controls/Button.tsx";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { Form } from "../kit/fields/Form.tsx";
import { TextArea } from "../kit/fields/TextArea.tsx";
import { useServiceState } from "../kit/hooks/use-service-state.ts";
import { ScrollArea } from "../kit/layout/ScrollArea.tsx";
import { Sheet } from "../kit/overlays/Sheet.tsx";
import { showToast } from "../kit/overlays/show-toast.ts";
import { Spinner } from "../kit/signs/Spinner.tsx";
import { decideOnPlan } from "./decide-on-plan.ts";

interface PlanAtHomeProps {
  plan: PhonePlan;
  /** For his yes. */
  doesWait?: boolean;
  isOpen: boolean;
  onClose: () => void;
}

/** The whole plan, to read before the yes. What should be different, the owner writes beneath it. */
export function PlanAtHome({ plan, doesWait = false, isOpen, onClose }: PlanAtHomeProps) {
  // Null until the first answer, then either the text or the reason why there is none. It isn't
  // cleared for a later read, so the old text stays in view until the new one arrives.
  const [text, setText] = useState<{ markdown: string } | { error: string } | null>(null);
  const [wish, setWish] = useState("");
  // Blocks the yes while the plan is being changed. The button is also blocked while a wish is
  // written, so that a yes can't pass over words not yet sent.
  const isChanging = useServiceState(homeMission, (home) => isBeingChanged(home, plan));
  const problem = useServiceState(homeMission, (home) => home.problem);
  // Once the computer can be reached again, so can the plan.
  const heldBackBy = text !== null && "error" in text ? problem : "";
  // The plan itself comes anew with each look at the computer.
  const { planId, companyEntityId, version } = plan;
  // It depends on the single fields, since a new `plan` object with the same values must not cause
  // another read. `heldBackBy` adds the retry: after a failed read it follows the connection's
  // problem, and when that changes or goes away, the plan is read again. While text is shown it
  // stays empty, so a lost connection doesn't replace the text with an error.
  useEffect(() => {
    if (!isOpen) return;
    // An answer that arrives after closing, or after a newer read has begun, is dropped; otherwise
    // a slow old version could cover the new one.
    let isWanted = true;
    const show = (next: typeof text) => isWanted && setText(next);
    readPlanAtHome({ planId, companyEntityId, version }).then((markdown) => show({ markdown }), (error: unknown) => show({ error: reasonOf(error) }));
    return () => {
      isWanted = false;
    };
  }, [isOpen, planId, companyEntityId, version, heldBackBy]);

  // The text is read again after the decision, so the tick shows what the computer has kept. On
  // failure the old text stays, and a toast gives the reason.
  async function toggleStep(position: number) {
    try {
      await tellDecision({ about: "plan-step", plan: { planId, companyEntityId, version }, position });
      setText({ markdown: await readPlanAtHome(plan) });
    } catch (error) {
      showToast(reasonOf(error), { tone: "failed" });
    }
  }
  // Without `change` it is the plain yes. If the decision doesn't go through, the sheet stays open
  // and the wish stays in its field to be sent again.
  const decide = async (change = "") => {
    if (!(await decideOnPlan(plan, change))) return;
    setWish("");
    onClose();
  };
  return (
    <Sheet isOpen={isOpen} onClose={onClose} title={plan.title}>
      <ScrollArea label="The plan" className="p-4">
        {text === null ? <Spinner label="Fetching the plan" /> : "error" in text ? <p>{text.error}</p> : <PlanText markdown={withoutTitle(text.markdown, plan.title)} onToggleStep={toggleStep} />}
      </ScrollArea>
      {doesWait && (
        <footer className="flex flex-col gap-2 border-t border-line p-3">
          {plan.reply && <ScrollArea label="What your computer says to your wish" className="max-h-[25dvh]"><MarkdownView content={plan.reply} /></ScrollArea>}
          <Form className="flex items-end gap-1" onSubmit={() => decide(wish)}>
            <TextArea aria-label="What is to change in the plan" placeholder="Ask for a change…" rows={1} value={wish} onChange={setWish} />
            <IconButton type="submit" icon={SendHorizontal} label="Ask for this change" disabled={!wish.trim()} />
          </Form>
          <Button kind="primary" answers={planIdOf(plan)} disabled={isChanging || text === null || "error" in text || wish.trim() !== ""} onClick={() => decide()}>Yes, begin</Button>
        </footer>
      )}
    </Sheet>
  );
}
