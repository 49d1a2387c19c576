import { isXrayPlanRequest } from "#conversation/intent/plan-requests.ts";
import { chatFact } from "#conversation/session/chat-fact.ts";
import { extractShortBulletLabels } from "./bullet-labels.ts";
import { isReconTargetCaptured, type CapturedReconView } from "./recon-target-match.ts";

/** A view of a website that was looked at in this chat. */
export interface ReconCapture extends CapturedReconView {
  /** From which the like can be built without the original. */
  specification: string;
  /** How it looks, for whoever may take that over. */
  look: readonly string[];
}

/** Of the views that the owner wants a plan of, those that are still to be looked at. */
export interface ReconDigestState {
  required: boolean;
  remainingTargets: string[];
  captures: readonly ReconCapture[];
}

const mostCaptures = 30;
const reconCaptures = chatFact<readonly ReconCapture[]>([]);

/** The newest look at a view counts. */
export function keepReconCapture(sessionId: string, capture: ReconCapture): void {
  reconCaptures.update(sessionId, (known) => [...known.filter(({ url }) => url !== capture.url), capture].slice(-mostCaptures));
}

export function getReconCaptures(sessionId: string): readonly ReconCapture[] {
  return reconCaptures.get(sessionId);
}

export function getReconDigestState(goal: string, sessionId: string): ReconDigestState {
  const required = isXrayPlanRequest(goal);
  const captures = getReconCaptures(sessionId);
  const wanted = required ? extractShortBulletLabels(goal) : [];
  return { required, captures, remainingTargets: wanted.filter((view) => !isReconTargetCaptured(view, captures)) };
}
