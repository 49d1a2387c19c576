/*
 * Carries approval questions between windows and to devices over the "daravor_approval" broadcast.
 * The window whose turn needs an approval sends "asked"; the others put up a card of their own or
 * pass the question on to devices, and send "answered" with its id. "over" takes a question back,
 * and "opened" from a window that has just started makes those with a pending question repeat it.
 * Cards put up for another window are remembered in othersSteps, which keeps them from being
 * broadcast again as questions of this window.
 */
import type { PendingApproval } from "#agent/browser/core/contract.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { createId } from "#common/ids.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import { isOtherWindowReplying } from "#conversation/session/chats-at-work.ts";
import { deviceOfPrompt } from "#devices/fleet/remote/incoming-prompts.ts";
import { showOnDevices } from "#devices/fleet/remote/open-question.ts";
import { onBroadcast, sendBroadcast, type BroadcastMessage } from "#platform/windows/broadcast.ts";
import { topicOfChat } from "../relay/device-chat-title.ts";
import { getRunningTurn } from "../turn-slot.ts";

type Question = Extract<BroadcastMessage<"daravor_approval">, { type: "asked" }>;

/** The steps of other windows that this one asks about. */
const othersSteps = new WeakSet<AgentAction>();

/** Such a card shows only beside the chat that it belongs to. */
export function isOtherWindowsStep(action: AgentAction): boolean {
  return othersSteps.has(action);
}

/**
 * The owner may sit at another window, or at another browser, than the one whose task asks him. Each that shows the chat asks as
 * well, and whichever he answers counts. Gives back what ends that.
 */
export function shareApprovals(): () => void {
  // askForOthers sends "opened" while it starts, so the listeners of this window's own questions
  // are set up before it.
  const stops = [askElsewhere(), askForOthers(), askOnPhone()];
  return () => stops.forEach((stop) => stop());
}

/**
 * Tells the other windows of this window's pending approval, and settles it with the first answer
 * that bears its id.
 */
function askElsewhere(): () => void {
  let asked: { approval: PendingApproval; question: Question } | null = null;
  const follow = () => {
    const { pendingApproval: approval } = dockedBrowserAgent.getState();
    // The agent reports other changes of its state too; comparing the approval by identity lets
    // one approval go out once, under one id.
    if (approval === (asked?.approval ?? null)) return;
    if (asked) sendBroadcast("daravor_approval", { type: "over", id: asked.question.id });
    const sessionId = getRunningTurn()?.sessionId;
    // Without the check of othersSteps, a card put up by ask() would go round as a new question
    // whenever this window has a turn of its own.
    asked = approval && sessionId && !othersSteps.has(approval.action) ? { approval, question: questionOf(approval, sessionId) } : null;
    if (asked) sendBroadcast("daravor_approval", asked.question);
  };
  const stops = [
    dockedBrowserAgent.subscribe(follow),
    onBroadcast("daravor_approval", (message) => {
      if (!asked) return;
      // The repeated question keeps its id, so windows that know it already drop it in
      // withQuestion.
      if (message.type === "opened") sendBroadcast("daravor_approval", asked.question);
      // An answer may come late, when the next question is already pending; the id keeps it from
      // settling that one.
      if (message.type === "answered" && message.id === asked.question.id) asked.approval.resolve(message.isApproved);
    }),
  ];
  return () => stops.forEach((stop) => stop());
}

function questionOf({ action, description, reason, card, site }: PendingApproval, sessionId: string): Question {
  return { type: "asked", id: createId("ask", 8), sessionId, tool: action.tool, site, text: description, reason, card };
}

/** Several windows may be at work, and each may ask. */
function withQuestion(questions: readonly Question[], message: BroadcastMessage<"daravor_approval">): readonly Question[] {
  // A question can arrive twice, as the asking window repeats it for each window that opens.
  if (message.type === "asked") return questions.some(({ id }) => id === message.id) ? questions : [...questions, message];
  return message.type === "over" ? questions.filter(({ id }) => id !== message.id) : questions;
}

/**
 * Shows the newest question of the chat on screen as a card, as long as another window is replying
 * in that chat. It looks again when the chat store changes or a message comes in.
 */
function askForOthers(): () => void {
  let questions: readonly Question[] = [];
  let shown: { id: string; over: AbortController } | null = null;
  const look = () => {
    const { activeSessionId } = chatStore.getState();
    const here = questions.findLast(({ sessionId }) => sessionId === activeSessionId && isOtherWindowReplying(sessionId));
    if (here?.id === shown?.id) return;
    // The old card has to go before the next is asked for. This also runs when the owner merely
    // turns to another chat, and the question then stays in the list for his return.
    shown?.over.abort();
    shown = here ? { id: here.id, over: new AbortController() } : null;
    if (here && shown) ask(here, shown.over.signal);
  };
  const stops = [
    chatStore.subscribe(look),
    onBroadcast("daravor_approval", (message) => {
      questions = withQuestion(questions, message);
      look();
    }),
  ];
  // Sent only after the listener above is in place, else the repeated questions could be missed.
  sendBroadcast("daravor_approval", { type: "opened" });
  return () => stops.forEach((stop) => stop());
}

/** He may have left the computer, or the device that has begun the task. */
function askOnPhone(): () => void {
  let questions: readonly Question[] = [];
  return onBroadcast("daravor_approval", (message) => {
    const before = questions.at(-1);
    questions = withQuestion(questions, message);
    // A window that has crashed tells nobody that its question is over.
    if (message.type === "over") questions = questions.filter(({ sessionId }) => getRunningTurn()?.sessionId === sessionId || isOtherWindowReplying(sessionId));
    // Devices show one question, the newest. With a and b open, the end of a sends nothing, while
    // the end of b brings a back, and the end of the last one sends null.
    const question = questions.at(-1);
    if (question !== before) showOnDevices(question ? forDevices(question) : null);
  });
}

function forDevices({ id, sessionId, text, reason, card, site }: Question): Parameters<typeof showOnDevices>[0] {
  const turn = getRunningTurn();
  // The device is looked up by the signal of this window's turn, so it stays undefined for a
  // question from a chat that another window works on.
  const deviceId = turn?.sessionId === sessionId ? deviceOfPrompt(turn.options.signal) : undefined;
  return {
    questionId: id, deviceId, text: [reason, text].filter(Boolean).join("\n\n"), asked: card && { card, site, chat: topicOfChat(findSession(sessionId)?.title ?? "") },
    answer: (isApproved) => sendBroadcast("daravor_approval", { type: "answered", id, isApproved }),
  };
}

function ask({ id, tool, site, text, reason, card }: Question, over: AbortSignal): void {
  const action = { tool };
  // Marked before the request, since askElsewhere may look at the new approval as soon as the
  // agent's state changes. The set goes by identity, so it must be this very object.
  othersSteps.add(action);
  void dockedBrowserAgent.requestMandatoryApproval(action, text, over, { isAboutPage: false, reason, card, site, isNotedElsewhere: true }).then((isApproved) => {
    // After an abort the result isn't the owner's answer, and the question may still be open in
    // its own window.
    if (!over.aborted) sendBroadcast("daravor_approval", { type: "answered", id, isApproved });
  });
}
