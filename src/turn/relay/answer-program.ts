import { bridgeSenderName } from "#agent/ide-bridge/bridge-messages.ts";
import { takePlace } from "#agent/task/take-task-facts.ts";
import type { BridgeMessage } from "#common/operations/bridge-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { openChat } from "#conversation/saving/open-chats.ts";
import { findSession } from "#conversation/session/chat-store.ts";
import { platformOf, type DirectPlatform } from "#workbench/platforms/direct-platform-relay.ts";
import type { RoutedMessage } from "../routed-message.ts";
import { chatForFolder } from "../sessions/chat-for-folder.ts";
import type { DirectSendRetryCard } from "../turn-state.ts";
import { writeFailure } from "../write-failure.ts";
import { relayToPlatform } from "./unified-chat-step.ts";

/** The owner has chosen one of the answers that a program offers. It gets this one alone: whom he talks to stays as it is. What it says to that is nothing to another company's chat. */
export async function answerProgram(question: BridgeMessage, text: string): Promise<void> {
  // The words are the program's.
  const place = takePlace();
  const session = await openChat(findSession(chatForFolder(question.projectPath)));
  if (!session) return;
  const message = { text, ownersWords: "", attachments: [], session, options: {}, place };
  const platform = platformOf({ platform: question.sender, label: bridgeSenderName(question) });
  await relay(platform, message, question.id);
}

/** As it was, and to the same program: the owner may have turned to another one since. */
export async function sendAgain({ platform, message, inReplyToId }: DirectSendRetryCard): Promise<void> {
  await relay(platform, { ...message, options: { ...message.options, forceDirectSend: true } }, inReplyToId);
}

async function relay(platform: DirectPlatform, message: RoutedMessage, inReplyToId: string | undefined): Promise<void> {
  await relayToPlatform(platform, message, inReplyToId).catch((error: unknown) => writeFailure(message, reasonOf(error)));
}
