/*
 * Carries one question to an AI chat in a docked tab and brings back either an answer or the
 * reason why there is none. The files are read and the data policy is consulted before a tab is
 * taken; if the page fails, the question may go to a model over its API instead, under strict
 * conditions. Failures on the way become a result rather than an exception, so the status, the
 * review and the listener are all brought to an end on one path. The text for the model is made
 * from that result last.
 */
import type { DockedBrowserAgent } from "#agent/browser/core/contract.ts";
import { withClosedFence } from "#common/text/code-fence.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { wrapUntrustedExternalData } from "#conversation/limits/untrusted-data.ts";
import { getOwnersTask } from "#conversation/session/session-prompts.ts";
import { noteMissingFiles } from "#plans/project/context-files.ts";
import { completeArchitectReview, startArchitectReview } from "#plans/reviews/records/review-runs.ts";
import { appendArchitectReviewDelta } from "#plans/reviews/records/review-streams.ts";
import { beginReviewWork } from "#plans/reviews/running-work.ts";
import { isLocalOnly } from "#settings/chosen-model.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { webAiProviders, type WebAiProviderId } from "#settings/web-ai-providers.ts";
import { failOverToArchitectApi } from "./ask-api-instead.ts";
import { askChat, shortestAnswerMs } from "./ask-chat.ts";
import { leaveChat, takeChat } from "./chat/chat-tab.ts";
import { noteTalk } from "./chat/consulted-tabs.ts";
import { isProviderNamed } from "./chat/find-provider.ts";
import { chatMeant } from "./chat/open-chats.ts";
import { formatConsultAnswerInline } from "./consult-answer.ts";
import type { ConsultOptions, ConsultOutcome, ConsultRequest } from "./consult-types.ts";
import { projectFolderOf, readFilesFor, saveAnswer, showStatus, type ConsultAnswer, type Consultation } from "./consultation.ts";

/** For all that comes after the answer. */
const lastStepsMs = 15_000;
/**
 * Goes after a closed fence: in an answer that stopped inside a code block, this note would
 * otherwise become part of the code.
 */
const brokenOff = "\n\n---\n\n*The answer broke off here.*";

/**
 * The two cases are told apart by the presence of "problem", so an answer must never get a field
 * of that name.
 */
type Result = ConsultAnswer | { problem: string; provider: WebAiProviderId };

/** Asks an AI chat in a docked tab; gives the text for the model. Never rejects. */
export async function executeConsultWebAi(agent: DockedBrowserAgent, request: ConsultRequest, options: ConsultOptions = {}): Promise<string> {
  const result = await consultWebAi(agent, request, options);
  if ("problem" in result) {
    return `⚠️ ${webAiProviders[result.provider].name} gave no answer, and nobody else was asked: ${result.problem} If the page wants something of the owner, bring its tab to the front with switch_tab, ask him with ask_user, and consult it again afterwards.`;
  }
  const { provider, url, markdown, savedFilePath, isPartial, elapsedMs, apiNote, missingNote } = result;
  // Whoever keeps the answers himself gets the bare Markdown, without notes, header or wrapping.
  if (options.keepsNoReview) return markdown;
  // The page's words are marked as data from outside, with their address as source, before the
  // model sees them.
  const asOutsideText = (rawText: string) => {
    return wrapUntrustedExternalData({ rawText, sourceLabel: url, sessionId: options.sessionId ?? "" }).wrappedText;
  };
  const answer = formatConsultAnswerInline({
    provider, url, savedFilePath, elapsedMs, fullMarkdown: markdown, timedOut: isPartial, asOutsideText,
  });
  // Notes that are undefined or "" drop out, so they leave no blank lines.
  return [apiNote, missingNote, answer].filter(Boolean).join("\n");
}

/** The same for those who read the answer in its review, or take it from `onOutcome`. */
export async function consultWebAi(agent: DockedBrowserAgent, request: ConsultRequest, options: ConsultOptions): Promise<Result> {
  // Only a question that the agent asks for itself may go to the API or show a status; either
  // option rules out both.
  const isAgents = !options.disableSurgicalFailover && !options.keepsNoReview;
  const provider = chatMeant(agent, request.siteName ?? "", options);
  // An empty id stands for no review, and streaming, saving and closing all skip it. The || also
  // makes an empty override begin a new review.
  const reviewId = options.keepsNoReview ? "" : options.reviewIdOverride || beginReview(request, options, provider);
  const { signal, end } = beginReviewWork(options.signal, { kind: "review", reviewId });
  const projectPath = options.projectPath ?? projectFolderOf(agent, options.companyEntityId);
  // With longestMs at 300,000 the answer has to be there within 285 seconds, which leaves 15 for
  // saving and closing. Without a limit this stays Infinity, and every later comparison still
  // works.
  const endsAt = performance.now() + (options.longestMs ?? Infinity) - lastStepsMs;
  const consultation: Consultation = { agent, request, options, provider, reviewId, projectPath, isAgents, endsAt, signal, files: [] };
  // Catching here lets the steps below run after a failure too. After a stop, the error itself
  // says little, since any step may have thrown it, so the signal decides the wording.
  const result = await findAnswer(consultation).catch((error: unknown): Result => {
    return { problem: signal.aborted ? "It was stopped." : reasonOf(error), provider };
  });
  end();
  if (isAgents) showStatus(agent, "");
  // The review is closed before the listener hears of the outcome, so that it finds the review
  // finished.
  endReview(consultation, result);
  options.onOutcome?.(outcomeOf(result));
  return result;
}

async function findAnswer(consultation: Consultation): Promise<Result> {
  const { agent, request, options, provider, isAgents, signal } = consultation;
  // Thrown outside the try below, so that the API isn't asked either.
  if (isLocalOnly(loadSettings())) throw new Error('"Local models only" is on: nothing leaves this computer.');
  const files = await readFilesFor(consultation);
  // Reading files can take a while, and a stop during it must not open a tab.
  signal.throwIfAborted();
  // Paths, question and contents are judged together, as each of them alone can give sensitive
  // data away.
  const { blockConsumerWebAiTabs, allowScrubbedSurgicalApiReview, reasons } = agent.evaluateCurrentRegulatedState({
    filePaths: files.map(({ path }) => path),
    rawPromptText: `${request.question ?? ""}\n${request.prompt ?? ""}`,
    contextContentText: files.map(({ content }) => content).join("\n"),
  });
  // A copy with the files in it, so that the tab and the API work from the same ones.
  const withFiles = { ...consultation, files };
  const missingNote = noteMissingFiles(request.contextFiles ?? [], files);
  try {
    // Thrown inside the try on purpose: the catch may still send the question to the API, if the
    // policy allows that.
    if (blockConsumerWebAiTabs) throw new Error(`Financial, payroll or tax data is in play, and no public AI chat may get it: ${reasons.join("; ")}.`);
    return { ...(await askInTab(withFiles)), missingNote };
  } catch (error) {
    // Someone who stopped the question wants no answer from elsewhere.
    signal.throwIfAborted();
    const hasTime = consultation.endsAt - performance.now() > shortestAnswerMs;
    // Whoever wants to hear this one is not served with another.
    const isNamedByOwner = isProviderNamed(provider, getOwnersTask(options.sessionId ?? ""));
    // All conditions must hold. If tabs are blocked and the scrubbed API review isn't allowed, for
    // example, nobody is asked, however much time is left.
    const mayAskApi = isAgents && !isNamedByOwner && hasTime && (!blockConsumerWebAiTabs || allowScrubbedSurgicalApiReview);
    const answer = mayAskApi && (await failOverToArchitectApi(withFiles, reasonOf(error)));
    if (answer) return { ...answer, missingNote };
    // Without a substitute, the reason why the tab failed is what gets reported.
    throw error;
  }
}

async function askInTab(consultation: Consultation): Promise<ConsultAnswer> {
  const { agent, options, provider, reviewId } = consultation;
  const startedAt = Date.now();
  const { targetPinnedTabId: tabId, companyEntityId, sessionId } = options;
  // A chat that was taken has to be left again, which the finally below sees to. Where none was
  // opened there is nothing to leave, so that check comes before the try.
  const chat = await takeChat(agent, { provider, tabId, companyEntityId, sessionId });
  if (!chat) throw new Error("The docked browser opened no page.");
  try {
    // Each call brings the whole text so far, which replaces what the review shows instead of
    // adding to it.
    const onText = (text: string) => reviewId && appendArchitectReviewDelta(reviewId, text, { isFullSnapshot: true });
    const { markdown, isPartial } = await askChat(consultation, chat, onText);
    // Read after the answer, because a new conversation may get its own address only once it has
    // begun.
    const url = chat.page.getURL();
    const elapsedMs = Date.now() - startedAt;
    // Only the saved file gets the note about the break; the returned Markdown stays as it was,
    // with isPartial to tell of it.
    const { savedFilePath, keptFilePath } = await saveAnswer(consultation, isPartial ? withClosedFence(markdown) + brokenOff : markdown);
    agent.logActivity("consult_web_ai", `Asked ${chat.provider}: ${markdown.length} characters`, { url, isPictured: false });
    return { provider: chat.provider, url, markdown, savedFilePath, keptFilePath, isPartial, elapsedMs };
  } finally {
    // Noted after a failure as well, so that the session's next question can find this
    // conversation again.
    noteTalk(chat.id, chat.page.getURL(), sessionId);
    leaveChat(chat);
  }
}

/** What the answer streams into. */
export function beginReview({ question, prompt }: ConsultRequest, options: ConsultOptions, provider: WebAiProviderId): string {
  // Without a gate the review counts as a plan audit, and only the gate "question" gets a title
  // made here. For chatgpt the model reads "CHATGPT Web".
  return startArchitectReview({
    reviewId: options.reviewIdOverride,
    planId: options.planId,
    sessionId: options.sessionId,
    companyEntityId: options.companyEntityId,
    gate: options.gateOverride ?? "plan_audit",
    source: "web_ai",
    provider,
    model: `${provider.toUpperCase()} Web`,
    title: options.titleOverride ?? (options.gateOverride === "question" ? `Question to ${webAiProviders[provider].name}` : undefined),
    userQuestion: options.userQuestion ?? question ?? prompt,
    isBrowserInteractiveOrManualCoop: true,
  });
}

function endReview({ reviewId }: Consultation, result: Result): void {
  // The reviewer's model has ended its review itself.
  if (!reviewId || "apiNote" in result) return;
  // Goes into both endings, so that a failed review carries the same mark as a finished one.
  const display = { isBrowserInteractiveOrManualCoop: true };
  if ("problem" in result) return void completeArchitectReview(reviewId, { ok: false, errorText: result.problem, ...display });
  const { markdown, isPartial, provider, elapsedMs, keptFilePath } = result;
  completeArchitectReview(reviewId, {
    ok: true,
    fullText: isPartial ? withClosedFence(markdown) + brokenOff : markdown,
    provider,
    model: `${provider.toUpperCase()} Web`,
    durationMs: elapsedMs,
    savedFilePath: keptFilePath || undefined,
    ...display,
  });
}

function outcomeOf(result: Result): ConsultOutcome {
  // An answer that broke off still counts as ok; only isPartial sets it apart from a whole one.
  if ("problem" in result) return { ok: false, error: result.problem };
  return { ok: true, markdown: result.markdown, isPartial: result.isPartial };
}
