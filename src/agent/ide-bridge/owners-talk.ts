import { ownersWords, type BridgeMessage } from "#common/operations/bridge-operations.ts";
import { projectOfChat } from "#projects/chats/project-of-chat.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { projectInFolder } from "#projects/hub/project-in-folder.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import type { DockedBrowserAgent } from "../browser/core/contract.ts";
import { givesTurnBack } from "./bridge-messages.ts";
import { followParts } from "./follow-parts.ts";
import { remoteOriginOf } from "./remote-bridge.ts";
import { findChatOfWords } from "./words-in-chat.ts";

/**
 * A program that is at what the owner has written to it may change the project: until it has answered, the studio doesn't.
 * Gives back what ends the watch.
 */
export function followOwnersTalk(agent: DockedBrowserAgent): () => void {
  /** Once the owner has taken the turn back, the same words don't give it again. */
  const given = new Set<string>();
  let last = Promise.resolve();
  // Before the host has told how things stand, all would seem to be answered.
  const partsNow = () => (agent.bridgeMessages.length > 0 ? [agent.bridgeMessages, projectHub.getState().projects] as const : null);
  return followParts([agent, projectHub], partsNow, () => {
    last = last.then(() => passTurns(agent.bridgeMessages, given)).catch((error: unknown) => {
      console.error("[DaraVor Bridge] a turn could not be passed on", error);
    });
  });
}

async function passTurns(messages: readonly BridgeMessage[], given: Set<string>): Promise<void> {
  const atWork = messages.filter((message) => message.type === ownersWords && message.status === "taken" && !remoteOriginOf(message));
  for (const { id, workspaceState: { turnBaton } } of projectHub.getState().projects) {
    const isOver = turnBaton.ownersWords !== undefined && !atWork.some((words) => words.id === turnBaton.activeDirectiveId);
    if (isOver && !isDelivered(messages, turnBaton.activeDirectiveId)) await projectHub.endTurnForOwnersWords(id);
  }
  for (const words of atWork.filter(({ id }) => !given.has(id))) {
    const { id, title, content } = words;
    const project = projectOfWords(words);
    if (!project || projectHub.isVyraWriteBlockedByTurnBaton(project.id)) continue;
    given.add(id);
    await projectHub.giveTurnForOwnersWords(project.id, { id, title, text: content });
  }
}

/** A program that hasn't told what it has open is at the project of the chat in which he has written to it. He may have gone on to another. */
function projectOfWords({ id, projectPath }: BridgeMessage): ProjectRecord | null {
  if (projectPath) return projectInFolder(projectPath);
  const chat = findChatOfWords(id);
  return chat ? (projectOfChat(chat, projectHub.getState().projects) ?? null) : projectHub.getActiveProject();
}

/** Then the turn comes back with what was delivered. */
function isDelivered(messages: readonly BridgeMessage[], wordsId = ""): boolean {
  return messages.some((message) => givesTurnBack(message) && message.inReplyToId === wordsId);
}
