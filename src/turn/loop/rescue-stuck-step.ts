/*
 * Gets a turn moving again when the watch reports a stuck page, by asking another model for a
 * single next step and running it. Control goes from choosing a reviewer, through a fresh page
 * reading and the review, to parsing the answer and handing one browser action to runActions. The
 * returned function shares one set of helped pages across its calls, so it has to be kept for as
 * long as that limit should hold. It gives null where no help is due or no browser action comes
 * back.
 */
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { withWholeText } from "#agent/browser/snapshot/visible-text.ts";
import { browserToolFacts } from "#common/tools/browser-tools.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { newMessageId } from "#conversation/session/message-id.ts";
import { findVerifiedHiveWorkflow } from "#knowledge/playbooks/playbook-lookup.ts";
import { chooseArchitectReviewLane } from "#plans/reviews/review-lane.ts";
import { resolveReviewerTarget, type ReviewerTarget } from "#plans/reviews/reviewer/reviewer-target.ts";
import { runArchitectReview } from "#plans/reviews/run-architect-review.ts";
import { buildLeanRescuePrompt, parseRescueOutput, saveRescuedStepAsPlaybook } from "#plans/reviews/stuck-step-rescue.ts";
import { companyOfProject } from "#plans/store/plan-company.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { isLocalOnly } from "#settings/chosen-model.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { notesForTask } from "../context/notes-for-task.ts";
import { actionsInReply } from "../replies/actions-in-reply.ts";
import { canSeePictures } from "../replies/pictures-in-words.ts";
import type { StepModels } from "../replies/step-model.ts";
import { asAttachment } from "../replies/step-picture.ts";
import type { TurnRun } from "../turn-run.ts";
import type { LoopWatch } from "./loop-watch.ts";
import { runActions, type BatchResult } from "./run-actions.ts";

interface RescuedStep extends BatchResult {
  /** The action as the other model has written it. */
  reply: string;
}

/**
 * The lookbehind leaves only the digits in the match, and only at the start of a line: "[#12]
 * Save" gives 12, "see #12" gives nothing.
 */
const elementNumber = /(?<=^\s*\[?#)\d+/gm;
const mostNumbers = 200;
/**
 * A recipe whose closing tag is missing is taken up to the end of the text.
 */
const recipe = /<selector_recipe\b[^]*?(?:<\/selector_recipe\s*>|$)/gi;

/** Where a page has brought nothing twice, another model names the next step: once a page, and only where no cloud model helps anyway. */
export function stepRescue(run: TurnRun, watch: LoopWatch, models: StepModels): () => Promise<RescuedStep | null> {
  const helped = new Set<string>();
  return async () => {
    const pageUrl = watch.stuckOn;
    const settings = loadSettings();
    const reviewer = pageUrl && !helped.has(pageUrl) && !run.isStopped ? findReviewer(run, settings) : null;
    if (!reviewer) return null;
    const knowsWay = findVerifiedHiveWorkflow(run.goal, pageUrl) !== null;
    if (models.hasTeacherFor(settings, knowsWay, watch.stallsInARow)) return null;
    // Marked before the wait, so a failed or useless answer uses up the page's one try too. The
    // returns above leave the page open for a later call.
    helped.add(pageUrl);

    chatStore.patchMessage(run.sessionId, run.replyId, { liveStepStatus: `${reviewer.model} looks for a way on` });
    const answer = await askForStep(run, settings, reviewer);
    const { vyraActionTag, macroStep } = parseRescueOutput(answer);
    // Without a proper tag, the step is read as one of any other reply is; the recipe only describes it.
    const { actions } = actionsInReply(vyraActionTag ?? answer.replace(recipe, ""));
    // Only the first browser action is run; whatever else the answer asks for is dropped.
    const action = actions.find(({ tool }) => tool in browserToolFacts);
    if (!action || run.isStopped) return null;
    // With 4 steps recorded before, the rescued one lands at index 4. If it was not recorded,
    // nothing is there, ariaName is missing and no playbook is saved.
    const recordedBefore = run.recordedSteps.length;
    const result = await runActions(run, [action], watch);
    // What the page itself calls the element; the other model may have guessed, or named a person.
    const { ariaName, exactText = "" } = run.recordedSteps[recordedBefore] ?? {};
    // By now runActions has let the watch check the step, so a stall count above zero keeps it out
    // of the playbooks.
    if (macroStep && ariaName && watch.stallsInARow === 0 && !run.isStopped) {
      const confirmationSignal = dockedBrowserAgent.getState().currentUrl === pageUrl ? "dom_progressed" : "url_progressed";
      // The recorded names come after the spread so that they replace the other model's. Nothing
      // waits for the saving.
      void saveRescuedStepAsPlaybook({ pageUrl, step: { ...macroStep, ariaName, exactText }, goalSummary: run.goal, confirmationSignal });
    }
    return { reply: vyraActionTag ?? `<vyra_action>${JSON.stringify(action)}</vyra_action>`, ...result };
  };
}

/** What the owner's local model reads stays here, unless he lets a cloud model help it. */
function findReviewer({ task }: TurnRun, settings: AppSettings): ReviewerTarget | null {
  const { seniorArchitectMode, strictLocalOnlyMode } = settings;
  const lane = chooseArchitectReviewLane({ seniorArchitectMode, strictLocalOnlyMode, checkpointMode: "stuck_dom_rescue" });
  const reviewer = resolveReviewerTarget(settings);
  // A local reviewer with the task's own model name would be no second opinion; one from any other
  // provider counts as another model.
  const isOther = reviewer.provider !== "local" || reviewer.model !== task.model.model;
  const staysHere = [task.model.provider, settings.activeProvider].includes("local") || isLocalOnly(settings);
  // With a local task, a cloud reviewer gives null, while a different local model may still help.
  return lane === "surgical_api" && isOther && (reviewer.provider === "local" || !staysHere) ? reviewer : null;
}

async function askForStep(run: TurnRun, settings: AppSettings, reviewer: ReviewerTarget): Promise<string> {
  // The last answer may tell only what went wrong.
  const { text } = await dockedBrowserAgent.runStep({ tool: "read_page" }, { signal: run.signal, task: run.task });
  const page = withWholeText(text, dockedBrowserAgent);
  const seesPicture = canSeePictures(reviewer) && (await dockedBrowserAgent.captureSetOfMarkScreenshotForVision());
  // Taken only after the capture has succeeded; otherwise the reading goes out without a picture.
  const picture = seesPicture ? dockedBrowserAgent.takePendingPicture() : null;
  const reading = { id: newMessageId("rescue_obs"), role: "user" as const, content: page, timestamp: Date.now(), attachments: picture ? [asAttachment(picture)] : [] };
  const { contents: [{ parts }], estimatedText } = buildLeanRescuePrompt({
    sessionId: run.sessionId,
    messages: [...run.conversation, reading],
    dynamicTurnContext: dockedBrowserAgent.getDynamicBrowserStateContext({ isContinuationStep: true, notes: notesForTask(dockedBrowserAgent) }),
    includeVisualFallbackScreenshot: true,
  });
  const review = await runArchitectReview({
    mode: "stuck_dom_rescue",
    settings,
    sessionId: run.sessionId,
    companyEntityId: companyOfProject(run.task.project),
    isBrowserInteractiveOrManualCoop: true,
    goalSummary: run.goal,
    dynamicPayload: estimatedText,
    visibleDomIds: Array.from(page.matchAll(elementNumber), ([number]) => Number(number)).slice(0, mostNumbers),
    screenshotBase64: parts[1]?.inlineData.data,
    screenshotMimeType: parts[1]?.inlineData.mimeType,
    signal: run.signal,
  });
  // A failed review becomes an empty answer instead of an error.
  return review.ok ? review.text : "";
}
