import { recordRoutingCorrection } from "../routing/routing-memory.ts";
import { sendChatMessage } from "../send-chat-message.ts";
import type { RouteMode } from "../send-chat-options.ts";
import { turnState } from "../turn-state.ts";

/** The owner said who gets the message. The router learns from it. */
export function answerRouteQuestion(target: Exclude<RouteMode, "auto">): void {
  const question = turnState.getState().routeClarification;
  if (!question) return;
  turnState.patch({ routeClarification: null });
  void recordRoutingCorrection({ promptText: question.options.ownersWords ?? question.text, chosenTarget: target, platformKind: question.platform.id });
  void sendChatMessage(question.text, question.attachments, { ...question.options, forcedRouteTarget: target === "docked_ide" ? question.platform : target });
}

/** Sends a message again that the docked platform has not confirmed, and submits it there. */
export function retryDirectSend(): void {
  const unconfirmed = turnState.getState().directSendRetry;
  if (!unconfirmed) return;
  turnState.patch({ directSendRetry: null });
  void import("./answer-program.ts").then(({ sendAgain }) => sendAgain(unconfirmed));
}
