import { sandboxOf } from "#agent/task/take-task-facts.ts";
import { errandOf } from "#common/guards/owner/errand.ts";
import { agreedOrder } from "#common/guards/owner/owners-speech.ts";
import { asksForTextAlone } from "#common/guards/owner/text-edit.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { getOwnFiles } from "#conversation/limits/own-files.ts";
import { getOwnNames, hasMetStrangers, isOwnersSite } from "#conversation/limits/own-names.ts";
import { getSettledQuestions } from "#conversation/limits/settled-questions.ts";
import { getUntrustedInputTaint } from "#conversation/limits/untrusted-data.ts";
import { getActiveScopeLock } from "#conversation/limits/url-scope-lock.ts";
import { getWordOrigins } from "#conversation/limits/word-origins.ts";
import { getAgreedQuestion } from "#conversation/session/agreed-question.ts";
import { getOwnersChat, getOwnersTask } from "#conversation/session/session-prompts.ts";
import { findApprovedPlanText } from "#plans/store/plan-origins.ts";
import type { DockedBrowserAgent } from "../../core/contract.ts";
import { canHoldSending } from "../hold-sending.ts";
import type { PressedElement } from "../read-pressed.ts";
import type { StepFacts } from "./step-guards.ts";

const noSurroundings = { formText: "", pageText: "", hasPaymentFields: false, isSender: false, isInDialog: false, opensPage: false };

export const noElement: PressedElement = { id: "", label: "", button: "", beside: "", href: "", address: "", formAddress: "", isSecretField: false, use: "unread", place: "", surroundings: noSurroundings };

export function factsOf(agent: DockedBrowserAgent, task: TaskFacts, element: PressedElement): StepFacts {
  const { sessionId, executionMode, cardLocks, ownersWords } = task;
  const agreedQuestion = getAgreedQuestion(sessionId);
  const ownersTask = ownersWords && `${getOwnersTask(sessionId)}\n${agreedQuestion}`;
  const { hasReadOutside, hasReadSinceAsked, worksOnProject, suspectedPromptInjection } = getUntrustedInputTaint(sessionId);
  // A text of the project can mislead as a page can: anybody may have written in it.
  const isAboutText = asksForTextAlone(ownersTask);
  return {
    executionMode,
    scopeLock: getActiveScopeLock(),
    cardLocks,
    safeMode: agent.isSafeModeInForce(sessionId),
    lease: agent.getActiveFullAutoLease(sessionId),
    bot: sandboxOf(task),
    currentUrl: agent.currentUrl,
    currentTitle: agent.currentTitle,
    tab: agent.tabs.find(({ id }) => id === agent.activeTabId),
    element,
    ownersWords,
    ownersTask,
    // What somebody else has begun is judged by the other rules.
    errand: errandOf(ownersWords && `${getOwnersTask(sessionId)}\n${agreedOrder(agreedQuestion)}`) ?? "change",
    holdsSending: canHoldSending(agent),
    hasReadOutside: hasReadOutside || isAboutText,
    hasReadSinceAsked: hasReadSinceAsked || isAboutText,
    hasMetStrangers: hasMetStrangers(sessionId),
    worksOnProject: worksOnProject && !isAboutText,
    hasSuspectInput: suspectedPromptInjection,
    ownersChat: `${getOwnersChat(sessionId)}\n${agreedQuestion}`,
    agreedQuestion,
    projectFolder: task.project?.path ?? "",
    approvedPlan: findApprovedPlanText(ownersTask, task.project?.path),
    ownFiles: getOwnFiles(sessionId),
    settled: getSettledQuestions(sessionId),
    wordOrigins: getWordOrigins(sessionId),
    isOwnersSite: (address) => isOwnersSite(sessionId, address),
    ownNames: getOwnNames(sessionId),
    knownAddresses: agent.discoveredPageHrefs,
  };
}
