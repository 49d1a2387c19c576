/*
 * Offers a picture of the locally running app and a yes to the plan that waits. The two are
 * independent, each with its own status line: peek asks dockedBrowserAgent for a picture, approve
 * announces the owner's yes as a window event. The plan comes from plansState and is read again
 * just before that event, because the owner may have taken a while to confirm.
 */
import { Camera, ShieldCheck } from "lucide-react";
import { useState } from "react";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { canPeek, takeSafePeek } from "#agent/browser/vision/safe-peek.ts";
import type { PlanSummary } from "#common/plans/plan-record.ts";
import { findWaitingPlan, plansState } from "#plans/store/plan-store.ts";
import { getPhoneBridge } from "#platform/phone/phone-bridge.ts";
import { requestBiometricApproval } from "#platform/phone/biometric-approval.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";

/**
 * A constant because it is compared as well as shown: this one message is hidden while a plan
 * waits, whereas a cancelled or refused approval stays readable beside it.
 */
const approvedStatus = "✅ Review Before Live approved.";

/** A look at the app as it runs at home, and the owner's yes to the plan that waits for it. */
export function SafePeekPanel() {
  const waitingPlan = useServiceState(plansState, findWaitingPlan);
  const [peekStatus, setPeekStatus] = useState("");
  const [picture, setPicture] = useState("");
  const [approvalStatus, setApprovalStatus] = useState("");
  const [isPeeking, setPeeking] = useState(false);

  async function peek() {
    // The old picture goes first, so it can't stand next to the status of a peek that failed or
    // was blocked.
    setPicture("");
    if (!canPeek(dockedBrowserAgent)) return setPeekStatus("Safe Peek available when localhost preview is active.");
    setPeekStatus("Capturing localhost Safe Peek…");
    setPeeking(true);
    try {
      // A refusal comes back as an answer with a reason, a failure as a rejection. For a good one
      // the size is turned into KB, so 51200 bytes read as 50 KB.
      const answer = await takeSafePeek(dockedBrowserAgent);
      if (answer.ok) setPicture(answer.dataUrl);
      setPeekStatus(answer.ok ? `Live Localhost · ${Math.round(answer.sizeBytes / 1024)} KB · DLP ✓` : `🛡️ Blocked (${answer.reason})`);
    } catch {
      setPeekStatus("Safe Peek unavailable.");
    }
    // Reached after success, refusal and failure alike, since the catch doesn't rethrow; otherwise
    // the button would stay busy.
    setPeeking(false);
  }

  // Takes the plan as it was drawn on the button, so the yes is bound to what the owner saw.
  async function approve(shown: PlanSummary) {
    // Where there is no phone bridge, the tap itself is the approval.
    if (getPhoneBridge()) {
      const { approved } = await requestBiometricApproval("Review Before Live", "Confirm owner approval to continue live execution");
      if (!approved) return setApprovalStatus("Biometric approval cancelled.");
    }
    // If nothing waits any more, both values are undefined and can't match the shown plan. A newer
    // version is refused too: a yes to version 2 doesn't count once version 3 waits.
    const { planId, version } = findWaitingPlan() ?? {};
    if (planId !== shown.planId || version !== shown.version) return setApprovalStatus("Another plan waits for your yes now. Read it first.");
    sendWindowEvent("daravor-execute-approved-plan", { title: "Review Before Live Approval", version: 1, shown });
    setApprovalStatus(approvedStatus);
  }

  // Beside a plan that still waits, or the next one, it would be read as said of that.
  const approvalLine = approvalStatus === approvedStatus && waitingPlan ? "" : approvalStatus;
  return (
    <section aria-label="Safe Peek" className="flex flex-col gap-2">
      {waitingPlan && <p>{`“${waitingPlan.title}” waits for your yes.`}</p>}
      <div className="flex flex-wrap gap-2">
        <Button icon={Camera} isBusy={isPeeking} onClick={() => void peek()}>Safe Peek</Button>
        {waitingPlan && <Button kind="primary" icon={ShieldCheck} answers={`${waitingPlan.planId} ${waitingPlan.version}`} onClick={() => approve(waitingPlan)}>Approve Review Before Live</Button>}
      </div>
      {approvalLine && <output className="text-soft">{approvalLine}</output>}
      {peekStatus && <output className="text-soft">{peekStatus}</output>}
      {picture && <img src={picture} alt="The app as it runs at home" className="max-h-96 w-full rounded-control border border-line object-cover object-top" />}
    </section>
  );
}
