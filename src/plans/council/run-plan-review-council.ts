/*
 * Runs one review of a plan by several reviewers and shows its progress in a chat message. A call
 * first claims the plan's key, then looks up earlier runs, opens the message and lets `review`
 * fill it through `change`, so the run inside the message is the state that the steps share. Seats
 * work side by side, and their results are merged as they come in. When the work ends without a
 * stop, `keepResults` files the outcome and words the closing line of the chat.
 */
import { reasonOf } from "#common/text/reason-of.ts";
import { sha256 } from "#common/text/sha256.ts";
import { chatStore, getCurrentChatSessionId, messagesIn } from "#conversation/session/chat-store.ts";
import { stoppedCouncil } from "#conversation/session/stopped-council.ts";
import { findPlanProjectFolder } from "../project/plan-project-folder.ts";
import { saveReviewFile } from "../project/review-file.ts";
import { allReviews } from "../reviews/records/review-state.ts";
import { beginReviewWork } from "../reviews/running-work.ts";
import { findFetchedPlan } from "../store/fetch-plan.ts";
import { planKeyText } from "../store/plan-key.ts";
import { selectPlan } from "../store/plan-store.ts";
import { openCouncilMessage, type CouncilMessage } from "./council-message.ts";
import type { CouncilLeg, CouncilRun, CouncilRunRequest } from "./council-types.ts";
import { mergeReviews } from "./merge-reviews.ts";
import { councilFileName, renderCouncilArchive } from "./papers/council-archive.ts";
import { describeReader, sendIdeHandoff } from "./papers/ide-handoff.ts";
import { keepCouncilAsReview } from "./papers/keep-as-review.ts";
import { changesSince, findPreviousRuns, readGroundTruth, type PreviousRun } from "./seats/plan-context.ts";
import { runSeat } from "./seats/run-seat.ts";
import { writeExecutiveBrief } from "./write-brief.ts";

/** The plans that this window has under review. */
const underReview = new Set<string>();

/** Has all seats of the request review its plan, and shows it in the chat. */
export async function runPlanReviewCouncil(request: CouncilRunRequest): Promise<void> {
  const { planSlug: planId, companyEntityId, targets, autoSendToIde } = request;
  // Company and plan together make the key, so plans of two companies that share a slug don't
  // block each other.
  const key = planKeyText({ companyEntityId, planId });
  // A second click means the same review, also one in another window.
  if (targets.length === 0 || underReview.has(key) || isUnderReviewElsewhere(request)) return;
  // Claimed before the first await. The message that `isUnderReviewElsewhere` looks for opens only
  // after the earlier runs are found, so until then this entry alone turns a second click away.
  underReview.add(key);
  // "Work the findings in" means this one.
  selectPlan(planId, undefined, companyEntityId);
  // The owner may turn to another company while the earlier reviews are looked for.
  const chatId = getCurrentChatSessionId();
  // Has to come before the message opens, for `newRun` takes the next version number from these
  // runs.
  const previous = await findPreviousRuns(request);
  const work = beginReviewWork(undefined, { kind: "council" });
  // Resolves on a stop, and doesn't reject, so that a stop ends the race below without passing
  // through the catch as a failure.
  const stopped = new Promise<void>((resolve) => work.signal.addEventListener("abort", () => resolve(), { once: true }));
  const message = openCouncilMessage(newRun(request, previous), chatId);
  try {
    // A stop wins at once, even if a seat is slow to notice the signal. `review` may then still be
    // running, which is why it checks the signal again after its long waits.
    await Promise.race([stopped, review(request, message, previous, work.signal)]);
    if (work.signal.aborted) message.change(stoppedCouncil);
  } catch (error) {
    console.error("[DaraVor Council] a review failed", error);
    // A brief that the run already holds is worth more than the error, so the reason shows only
    // where the brief is still empty.
    message.change(({ executiveBrief }) => ({ status: "error", executiveBrief: executiveBrief || `The review failed: ${reasonOf(error)}` }));
  }
  work.end();
  underReview.delete(key);
  // A stopped run closes with no text, and nothing of it is filed or handed off.
  message.end(work.signal.aborted ? "" : await keepResults(message, autoSendToIde));
}

/** Its message streams here as well, until its window is done with it or gone. */
function isUnderReviewElsewhere({ planSlug, companyEntityId }: CouncilRunRequest): boolean {
  return chatStore.getState().sessions.some(({ id }) => messagesIn(id).some(({ isStreaming, planReviewCouncil: run }) =>
    isStreaming && run?.status === "running" && run.planSlug === planSlug && run.companyEntityId === companyEntityId));
}

/** The chat of a review may be gone, and its file must not go with the next one. */
function lastVersion({ planSlug, companyEntityId }: CouncilRunRequest, previous: readonly PreviousRun[]): number {
  // Only council reviews of this plan in this company count, since each plan has its own row of
  // versions.
  const kept = allReviews().filter((review) => review.source === "council" && review.planId === planSlug && review.companyEntityId === companyEntityId);
  // A path that ends in "_v3.md" gives 3. A review without a saved file, or with another kind of
  // name, gives 0 and so can't raise the version.
  const filed = kept.map(({ savedFilePath = "" }) => Number(/_v(\d+)\.md$/.exec(savedFilePath)?.[1] ?? 0));
  // Runs at versions 1 and 2 and a file that ends in "_v4.md" give 4, so the new run becomes 5.
  // With nothing found the 0 remains, and the first run is version 1.
  return Math.max(0, ...previous.map(({ run }) => run.version), ...filed);
}

function newRun(request: CouncilRunRequest, previous: readonly PreviousRun[]): CouncilRun {
  const { planSlug, companyEntityId, planTitle, planMarkdown, targets } = request;
  // Starting values, for the message has to show something before any seat answers. `review` sets
  // `planHash` and `isReReview` once it has them.
  return {
    planTitle,
    planSlug,
    companyEntityId,
    projectPath: findPlanProjectFolder(planMarkdown, companyEntityId, findFetchedPlan(planSlug, companyEntityId)),
    version: lastVersion(request, previous) + 1,
    planHash: "",
    status: "running",
    verdict: "WARNINGS",
    isReReview: false,
    legs: targets.map(({ id, label, modelId, roleLens = "architecture" }) => ({ targetId: id, label, modelId, roleLens, status: "waiting" })),
    findings: [],
    executiveBrief: "",
    comparisonRows: [],
    strengths: [],
    legResults: [],
    trainingEligible: false,
    startedAt: Date.now(),
  };
}

/**
 * Gathers the context, asks the seats, then has the brief written. It only changes the run in the
 * message; an error goes to the caller, which turns it into the status "error".
 */
async function review(
  request: CouncilRunRequest, { sessionId, getRun, change }: CouncilMessage, previous: readonly PreviousRun[], signal: AbortSignal,
): Promise<void> {
  const { planTitle, planMarkdown, companyEntityId, targets } = request;
  // None of the three needs another's result, so they are fetched together.
  const [planHash, reReviewDiffMarkdown, groundTruthFiles] = await Promise.all([
    sha256(planMarkdown), changesSince(previous, request), readGroundTruth(request, getRun().projectPath),
  ]);
  // An empty diff means that there is nothing to compare with, and the run counts as a first
  // review.
  change(() => ({ planHash, isReReview: reReviewDiffMarkdown !== "" }));
  const task = { planTitle, planMarkdown, reReviewDiffMarkdown, groundTruthFiles, sessionId, companyEntityId, signal };

  await Promise.all(targets.map(async (target) => {
    // Patches only the leg of this target, so seats that report at the same time leave each
    // other's legs alone. After a stop it does nothing, or a late seat would overwrite what
    // `stoppedCouncil` has set.
    const tell = (leg: Partial<CouncilLeg>) => {
      if (!signal.aborted) change(({ legs }) => ({ legs: legs.map((one) => (one.targetId === target.id ? { ...one, ...leg } : one)) }));
    };
    const result = await runSeat(target, task, tell);
    // A seat without a result adds nothing to the merge, and the others go on.
    if (!result || signal.aborted) return;
    // Works from the run as it is at this moment, not from a copy taken before the wait, or the
    // result of a seat that finished meanwhile would be lost. The merge starts anew from all
    // results so far.
    change((run) => {
      const legResults = [...run.legResults, result];
      return { legResults, ...mergeReviews(run, legResults) };
    });
  }));
  if (signal.aborted) return;
  // Waits for all seats, because the brief is drawn from the merged run.
  const brief = await writeExecutiveBrief(getRun(), targets, signal);
  if (signal.aborted) return;
  // One answer out of three seats is enough for "done"; none at all gives "error". Where no brief
  // was written, the one already in the run stays.
  change(({ legResults, executiveBrief }) => ({
    status: legResults.length > 0 ? "done" : "error",
    executiveBrief: brief ?? (executiveBrief || "None of the reviewers gave an answer."),
  }));
}

/** Gives what the chat says of the run. */
async function keepResults({ sessionId, getRun, keptFindingIds }: CouncilMessage, autoSendToIde: boolean): Promise<string> {
  const run = getRun();
  const { status, planTitle, verdict, readinessScore, projectPath = "" } = run;
  if (status !== "done") return `No reviewer of "${planTitle}" gave an answer.`;
  // Saved before the review is kept, because the review's record carries the path of this file. If
  // saving fails, the review is kept all the same, without a path.
  const archive = await saveReviewFile(projectPath, councilFileName("council", run), renderCouncilArchive(run));
  keepCouncilAsReview(run, { sessionId, savedFilePath: archive.ok ? `${projectPath}/${archive.path}` : undefined });
  // Stays false when the hand-off is switched off. The chosen findings are read here, as they
  // stand at the end of the run.
  const handoff = autoSendToIde && (await sendIdeHandoff({ run, checkedIds: keptFindingIds() }));
  // Parts that don't apply are false or empty and get filtered out, so the sentences join without
  // gaps.
  return [
    `The reviewers are through with "${planTitle}": ${verdict}${readinessScore === undefined ? "" : `, ${readinessScore} of 100`}.`,
    archive.ok && `The whole review lies in \`${archive.path}\`.`,
    handoff && (handoff.ok ? `The hand-off for your coding program lies in \`${handoff.path}\`. ${describeReader(handoff.reader)}` : handoff.error),
  ].filter(Boolean).join(" ");
}
