import type { CouncilLeg, CouncilLegResult, CouncilRunRequest, CouncilTarget } from "../council-types.ts";
import { noteMatchedRules } from "../learning/living-checklist.ts";
import { askSeat } from "./ask-seat.ts";
import { buildCouncilReviewerPrompts, type GroundTruthFile } from "./council-prompts.ts";
import { readReviewerAnswer } from "./reviewer-answer.ts";
import { isCloudSeat } from "./seat-privacy.ts";
import { takeTurns } from "./turns.ts";

interface SeatTask extends Pick<CouncilRunRequest, "planTitle" | "planMarkdown"> {
  groundTruthFiles: readonly GroundTruthFile[];
  reReviewDiffMarkdown: string;
  sessionId: string;
  companyEntityId?: string;
  signal: AbortSignal;
}

/** Of the six connections that a browser opens to the host, so that the owner's next message needn't wait. */
const mostSeatsAtOnce = 4;
const connection = takeTurns(mostSeatsAtOnce);
const graphicsProcessor = takeTurns(1);
const browserTab = takeTurns(1);

/** Has one seat review the plan when its turn comes, and tells how it goes. Null when nothing came of it. */
export async function runSeat(
  target: CouncilTarget, task: SeatTask, tell: (leg: Partial<CouncilLeg>) => void,
): Promise<CouncilLegResult | null> {
  return inTurn(target, async () => {
    if (task.signal.aborted) return null;
    const startedAt = Date.now();
    const { systemPrompt, userPrompt, contextTruncatedWarning, matchedRules } = buildCouncilReviewerPrompts({
      ...task, target, scrubForCloud: isCloudSeat(target),
    });
    noteMatchedRules(matchedRules);
    tell({ status: target.unloadAfterReview ? "waking_vram" : "running", hasReadOnlyPart: contextTruncatedWarning || undefined });
    const answer = await askSeat({
      ...task,
      target,
      system: systemPrompt,
      messages: [{ role: "user", content: userPrompt }],
      format: "json",
      onLoaded: () => tell({ status: "running" }),
      onWaitingForOwner: (isWaiting) => tell({ status: isWaiting ? "paused_for_login" : "running" }),
    });
    const result = answer.ok ? readReviewerAnswer(answer.text, target) : null;
    const error = answer.ok && !result ? "The answer was no review." : answer.error;
    tell({ status: answer.ok && !result ? "error" : answer.status, error, summary: result?.summary, durationMs: Date.now() - startedAt });
    return result;
  });
}

/** What two seats would fight over, one has at a time. */
function inTurn<Result>({ backend }: CouncilTarget, work: () => Promise<Result>): Promise<Result> {
  if (backend === "web_ai") return browserTab(work);
  const isLocal = backend === "local_ollama" || backend === "self_hosted_openai";
  return isLocal ? graphicsProcessor(() => connection(work)) : connection(work);
}
