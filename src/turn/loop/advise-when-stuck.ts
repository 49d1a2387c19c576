import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { withWholeText } from "#agent/browser/snapshot/visible-text.ts";
import { browserToolFacts } from "#common/tools/browser-tools.ts";
import { hideSpokenSecrets } from "#common/vault/hide-spoken-secrets.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { newMessageId } from "#conversation/session/message-id.ts";
import { findVerifiedHiveWorkflow } from "#knowledge/playbooks/playbook-lookup.ts";
import { describeReviewGate } from "#plans/reviews/review-labels.ts";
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
import { withoutOutdatedReadings } from "../replies/page-readings.ts";
import { canSeePictures } from "../replies/pictures-in-words.ts";
import type { StepModels } from "../replies/step-model.ts";
import { asAttachment } from "../replies/step-picture.ts";
import type { TurnRun } from "../turn-run.ts";
import type { LoopWatch } from "./loop-watch.ts";
import { stepNote } from "./step-label.ts";

/** What was advised on a page, until the model has acted there again. */
interface Advice {
  pageUrl: string;
  action: AgentAction;
  macroStep: ReturnType<typeof parseRescueOutput>["macroStep"];
  recordedBefore: number;
}

const elementNumber = /(?<=^\s*\[?#)\d+/gm;
const mostNumbers = 200;
const recipe = /<selector_recipe\b[^]*?(?:<\/selector_recipe\s*>|$)/gi;

/**
 * Where a page has brought nothing twice, another model says how it would go on: once a page, and only where no cloud model helps anyway. The chat's
 * own model reads that, and decides: the other one knows little of what the owner wants. To be called after each step.
 */
export function adviser(run: TurnRun, watch: LoopWatch, models: StepModels): () => Promise<void> {
  const helped = new Set<string>();
  let given: Advice | null = null;
  return async () => {
    if (given) keepWhatHelped(run, watch, given);
    given = null;
    const pageUrl = watch.stuckOn;
    const settings = loadSettings();
    const reviewer = pageUrl && !helped.has(pageUrl) && !run.isStopped ? findReviewer(run, settings) : null;
    if (!reviewer) return;
    const knowsWay = findVerifiedHiveWorkflow(run.goal, pageUrl) !== null;
    if (models.hasTeacherFor(settings, knowsWay, watch.stallsInARow)) return;
    helped.add(pageUrl);

    chatStore.patchMessage(run.sessionId, run.replyId, { liveStepStatus: `${reviewer.model} looks for a way on` });
    const { answer, page } = await askForStep(run, settings, reviewer);
    const { vyraActionTag, macroStep } = parseRescueOutput(answer);
    // Without a proper tag, the step is read as one of any other reply is; the recipe only describes it.
    const { actions } = actionsInReply(vyraActionTag ?? answer.replace(recipe, ""));
    const action = actions.find(({ tool }) => tool in browserToolFacts);
    const last = run.stepMessages.at(-1);
    if (!action || !last || run.isStopped) return;
    given = { pageUrl, action, macroStep, recordedBefore: run.recordedSteps.length };
    // Its numbers are those of the newest reading.
    run.stepMessages.splice(-1, 1, { ...last, content: [...withoutOutdatedReadings([last.content, page]), adviceFor(action)].join("\n\n") });
  };
}

function adviceFor(action: AgentAction): string {
  return `[💡 ADVICE]: Your last steps have brought nothing here. Another model, which has only seen the page, would go on with ${stepNote(action)}. Do so only if it serves what the owner wants. What he hasn't decided, such as a reason, an amount or a person, is not to be chosen for him: ask him.`;
}

/** The model has followed the advice, and it got on. */
function keepWhatHelped(run: TurnRun, watch: LoopWatch, { pageUrl, action, macroStep, recordedBefore }: Advice): void {
  // What the page itself calls the element; the other model may have guessed, or named a person.
  const { ariaName, exactText = "" } = run.recordedSteps[recordedBefore] ?? {};
  const reply = run.stepMessages.findLast(({ role }) => role === "assistant")?.content ?? "";
  const [first] = actionsInReply(reply).actions;
  const isFollowed = first?.tool === action.tool && first.target === action.target;
  if (!isFollowed || !macroStep || !ariaName || watch.stallsInARow > 0 || run.isStopped) return;
  const confirmationSignal = dockedBrowserAgent.getState().currentUrl === pageUrl ? "dom_progressed" : "url_progressed";
  void saveRescuedStepAsPlaybook({ pageUrl, step: { ...macroStep, ariaName, exactText }, goalSummary: run.goal, confirmationSignal });
}

/** What the owner's local model reads stays here, unless he lets a cloud model help it. */
function findReviewer({ task }: TurnRun, settings: AppSettings): ReviewerTarget | null {
  const { seniorArchitectMode, strictLocalOnlyMode } = settings;
  const lane = chooseArchitectReviewLane({ seniorArchitectMode, strictLocalOnlyMode, checkpointMode: "stuck_dom_rescue" });
  const reviewer = resolveReviewerTarget(settings);
  const isOther = reviewer.provider !== "local" || reviewer.model !== task.model.model;
  const staysHere = [task.model.provider, settings.activeProvider].includes("local") || isLocalOnly(settings);
  return lane === "surgical_api" && isOther && (reviewer.provider === "local" || !staysHere) ? reviewer : null;
}

async function askForStep(run: TurnRun, settings: AppSettings, reviewer: ReviewerTarget): Promise<{ answer: string; page: string }> {
  // The last answer may tell only what went wrong.
  const { text } = await dockedBrowserAgent.runStep({ tool: "read_page" }, { signal: run.signal, task: run.task });
  const page = withWholeText(text, dockedBrowserAgent);
  const seesPicture = canSeePictures(reviewer) && (await dockedBrowserAgent.captureSetOfMarkScreenshotForVision());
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
    titleOverride: describeReviewGate("stuck_dom_rescue"),
    userQuestion: hideSpokenSecrets(run.goal),
    goalSummary: run.goal,
    dynamicPayload: estimatedText,
    visibleDomIds: Array.from(page.matchAll(elementNumber), ([number]) => Number(number)).slice(0, mostNumbers),
    screenshotBase64: parts[1]?.inlineData.data,
    screenshotMimeType: parts[1]?.inlineData.mimeType,
    signal: run.signal,
  });
  return { answer: review.ok ? review.text : "", page };
}
