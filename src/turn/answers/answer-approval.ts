import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { readApprovalAnswer } from "#common/guards/approvals/approval-answer.ts";
import { inPlainWords } from "#common/guards/owner/plain-words.ts";
import type { PlanSummary } from "#common/plans/plan-record.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { getTaskAtWork } from "#conversation/limits/task-facts.ts";
import { approvedScope, isBuildApprovalPhrase } from "#conversation/intent/build-approval.ts";
import { messagesIn } from "#conversation/session/chat-store.ts";
import { planKeyText } from "#plans/store/plan-key.ts";
import { isOpenPlan } from "#plans/store/plan-store.ts";
import { asksOwner } from "./answers-question.ts";
import { approvePlan } from "./execute-approved-plan.ts";
import { isOtherWindowsStep } from "./share-approvals.ts";

/** Nobody has read a card or a plan that came up while he pressed Enter. */
const glanceMs = 1000;

/**
 * The owner may answer in words what the approval card asks. False when he says something else, or answers what he is asked in
 * that chat, where another task than the card's is talked of. The words don't go into the chat: beside the next prompt, a
 * model would take them for a part of it.
 */
export function answerApproval(sessionId: string, text: string): boolean {
  const { pendingApproval } = dockedBrowserAgent.getState();
  const isApproved = pendingApproval && readApprovalAnswer(text, pendingApproval.description, pendingApproval.card.headline);
  if (!pendingApproval || isApproved === null || Date.now() - pendingApproval.shownAt < glanceMs) return false;
  const last = messagesIn(sessionId).at(-1);
  const isOfChat = getTaskAtWork()?.sessionId === sessionId || isOtherWindowsStep(pendingApproval.action);
  if (last && asksOwner(last) && !isOfChat) return false;
  pendingApproval.resolve(isApproved);
  return true;
}

/** Said to whoever has written the plan: "Perfect, thank you" begins nothing. */
const onlyThanks = /^(?:(?:ok|okay|alright|fine|great|(?:looks|sounds) good|perfect)\W+)*(?:danke|gracias|grazie|merci|thanks|thank you)(?: (?:a lot|(?:so|very) much))?\W*$/i;
const namesPlan = /\b(?:plan|blueprint)\b/i;
/** Whoever speaks of "the plan" after more than these may mean another one. */
const newestMessages = 9;

/**
 * A yes right beneath a plan that waits means its button, and so does one that speaks of the plan, further down. False when the owner says
 * something else, or it isn't clear to what.
 */
export async function answerPlanGate(sessionId: string, text: string): Promise<boolean> {
  if (onlyThanks.test(inPlainWords(text))) return false;
  const messages = messagesIn(sessionId).slice(namesPlan.test(text) ? -newestMessages : -1);
  const cards = messages.flatMap(({ planArtifacts = [] }) => planArtifacts).filter((card) => card.requiresApproval && isOpenPlan(card));
  const waiting = new Map(cards.map((card) => [planKeyText(card), card]));
  // What the studio sends for an inspected app isn't about the plan.
  const saysBuild = isBuildApprovalPhrase(text) && !approvedScope.test(text);
  // The plan's title is the model's: its words may name the plan, but none may count as a yes.
  const isMeant = ({ title }: PlanSummary) =>
    saysBuild || readApprovalAnswer(text, `Approve "start plan ${wordsIn(title).join(" ")} · begin · execute · go"`) === true;
  const [plan, other] = [...waiting.values()].filter(isMeant);
  if (!plan || other || Date.now() - plan.updatedAt < glanceMs) return false;
  return (await approvePlan(plan)).ok;
}
