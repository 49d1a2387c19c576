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
  const stops = [askElsewhere(), askForOthers(), askOnPhone()];
  return () => stops.forEach((stop) => stop());
}

function askElsewhere(): () => void {
  let asked: { approval: PendingApproval; question: Question } | null = null;
  const follow = () => {
    const { pendingApproval: approval } = dockedBrowserAgent.getState();
    if (approval === (asked?.approval ?? null)) return;
    if (asked) sendBroadcast("daravor_approval", { type: "over", id: asked.question.id });
    const sessionId = getRunningTurn()?.sessionId;
    asked = approval && sessionId && !othersSteps.has(approval.action) ? { approval, question: questionOf(approval, sessionId) } : null;
    if (asked) sendBroadcast("daravor_approval", asked.question);
  };
  const stops = [
    dockedBrowserAgent.subscribe(follow),
    onBroadcast("daravor_approval", (message) => {
      if (!asked) return;
      if (message.type === "opened") sendBroadcast("daravor_approval", asked.question);
      if (message.type === "answered" && message.id === asked.question.id) asked.approval.resolve(message.isApproved);
    }),
  ];
  return () => stops.forEach((stop) => stop());
}

function questionOf({ action, description, reason, card, site }: PendingApproval, sessionId: string): Question {
  return { type: "asked", id: createId("ask", 8), sessionId, tool: action.tool, site, text: description, reason, card };
}

function askForOthers(): () => void {
  let question: Question | null = null;
  let shown: AbortController | null = null;
  const look = () => {
    const isHere = question !== null && question.sessionId === chatStore.getState().activeSessionId && isOtherWindowReplying(question.sessionId);
    if (question && isHere && !shown) {
      shown = new AbortController();
      ask(question, shown.signal);
    }
    if (isHere || !shown) return;
    shown.abort();
    shown = null;
  };
  const stops = [
    chatStore.subscribe(look),
    onBroadcast("daravor_approval", (message) => {
      if (message.type === "asked" && message.id !== question?.id) {
        question = null;
        look();
        question = message;
      } else if (message.type === "over" && message.id === question?.id) question = null;
      look();
    }),
  ];
  sendBroadcast("daravor_approval", { type: "opened" });
  return () => stops.forEach((stop) => stop());
}

/** He may have left the computer, or the device that has begun the task. */
function askOnPhone(): () => void {
  let shown = "";
  return onBroadcast("daravor_approval", (message) => {
    if (message.type === "asked") {
      const { id, sessionId, text, reason, card, site } = message;
      shown = id;
      const turn = getRunningTurn();
      const deviceId = turn?.sessionId === sessionId ? deviceOfPrompt(turn.options.signal) : undefined;
      showOnDevices({
        questionId: id, deviceId, text: [reason, text].filter(Boolean).join("\n\n"), asked: card && { card, site, chat: topicOfChat(findSession(sessionId)?.title ?? "") },
        answer: (isApproved) => sendBroadcast("daravor_approval", { type: "answered", id, isApproved }),
      });
    } else if (message.type === "over" && message.id === shown) showOnDevices(null);
  });
}

function ask({ id, tool, site, text, reason, card }: Question, over: AbortSignal): void {
  const action = { tool };
  othersSteps.add(action);
  void dockedBrowserAgent.requestMandatoryApproval(action, text, over, { isAboutPage: false, reason, card, site }).then((isApproved) => {
    if (!over.aborted) sendBroadcast("daravor_approval", { type: "answered", id, isApproved });
  });
}
