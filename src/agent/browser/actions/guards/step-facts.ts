import { sandboxOf } from "#agent/task/take-task-facts.ts";
import { agreedOrder } from "#common/guards/owner/owners-speech.ts";
import { readWishes } from "#common/guards/owner/read-wishes.ts";
import { isLocalServerUrl } from "#common/net/local-server.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { originKeyOf } from "#conversation/limits/lease-origins.ts";
import { getOwnFiles } from "#conversation/limits/own-files.ts";
import { getOwnNames, hasMetStrangers, isOwnersSite } from "#conversation/limits/own-names.ts";
import { getSettledQuestions } from "#conversation/limits/settled-questions.ts";
import { getUntrustedInputTaint } from "#conversation/limits/untrusted-data.ts";
import { getActiveScopeLock } from "#conversation/limits/url-scope-lock.ts";
import { getWordOrigins } from "#conversation/limits/word-origins.ts";
import { getAgreedQuestion } from "#conversation/session/agreed-question.ts";
import { getOwnersChat, getOwnersTask, getPinnedGoal } from "#conversation/session/session-prompts.ts";
import { findApprovedPlanText } from "#plans/store/plan-origins.ts";
import type { DockedBrowserAgent } from "../../core/contract.ts";
import { canHoldSending } from "../hold-sending.ts";
import type { PressedElement } from "../read-pressed.ts";
import { mayFilesMislead } from "./owners-requests.ts";
import type { StepFacts } from "./step-guards.ts";

const noSurroundings = { formText: "", pageText: "", hasPaymentFields: false, isSender: false, isInDialog: false, isFilledIn: false, entries: "", isSignedIn: false, frame: "" };

export const noElement: PressedElement = { id: "", label: "", button: "", beside: "", href: "", address: "", formAddress: "", isSecretField: false, held: "", use: "unread", place: "", surroundings: noSurroundings };

/** Everything that a functional test enters carries this. */
const testTag = /VYRA-QA-/i;

function isTestRecord({ activeE2eQaPlan: plan, currentUrl }: DockedBrowserAgent, { label, button, beside }: PressedElement): boolean {
  return plan !== null && !plan.finalizedAt && isLocalServerUrl(currentUrl) && testTag.test(`${label} ${button} ${beside}`);
}

export function factsOf(agent: DockedBrowserAgent, task: TaskFacts, element: PressedElement): StepFacts {
  const { sessionId, executionMode, cardLocks, ownersWords } = task;
  const agreed = agreedOrder(getAgreedQuestion(sessionId));
  const ownersTask = ownersWords && `${getOwnersTask(sessionId)}\n${agreed}`;
  const ownersChat = `${getOwnersChat(sessionId)}\n${agreed}`;
  const wishes = readWishes({ ownersWords, ownersTask, ownersChat });
  const { hasReadOutside, hasReadSinceAsked, worksOnProject, suspectedPromptInjection } = getUntrustedInputTaint(sessionId);
  return {
    ...wishes,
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
    goal: getPinnedGoal(sessionId).trim(),
    ownersTask,
    ownersChat,
    isTestRecord: isTestRecord(agent, element),
    holdsSending: canHoldSending(agent),
    hasReadOutside,
    hasReadSinceAsked: hasReadSinceAsked || mayFilesMislead(wishes),
    hasMetStrangers: hasMetStrangers(sessionId),
    worksOnProject,
    hasSuspectInput: suspectedPromptInjection,
    projectFolder: task.project?.path ?? "",
    approvedPlan: findApprovedPlanText(ownersTask, task.project?.path),
    ownFiles: getOwnFiles(sessionId),
    settled: getSettledQuestions(sessionId),
    wordOrigins: getWordOrigins(sessionId),
    isOwnersSite: (address) => isOwnersSite(sessionId, address) || (element.surroundings.isSignedIn && originKeyOf(address) === originKeyOf(agent.currentUrl)),
    ownNames: getOwnNames(sessionId),
    knownAddresses: agent.discoveredPageHrefs,
  };
}
