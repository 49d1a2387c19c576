import { createId } from "#common/ids.ts";
import { chatStore, findSession, messagesIn } from "#conversation/session/chat-store.ts";
import { holdChat } from "#conversation/session/chats-at-work.ts";
import { newMessageId } from "#conversation/session/message-id.ts";
import { chosenModel } from "#settings/chosen-model.ts";
import { loadSettings } from "#settings/settings-store.ts";
import type { CouncilRun } from "./council-types.ts";
import { keptFindings } from "./kept-findings.ts";

/** A run's place in the chat. */
export interface CouncilMessage {
  sessionId: string;
  getRun(): CouncilRun;
  change(change: (run: CouncilRun) => Partial<CouncilRun>): void;
  /** The findings that the owner hasn't rejected so far. */
  keptFindingIds(): string[];
  /** Takes what the chat says of the run from then on. */
  end(content: string): void;
}

/** Shows the run in this chat, or in one of its own. The message counts as being written, so that it ends with its window. */
export function openCouncilMessage(begun: CouncilRun, chatId: string): CouncilMessage {
  const sessionId = findSession(chatId)?.id ?? openChat(begun.planTitle);
  const id = newMessageId("council");
  const leaveChat = holdChat(sessionId);
  let run = begun;
  chatStore.appendMessages(sessionId, {
    id,
    role: "assistant",
    content: "",
    timestamp: run.startedAt,
    isStreaming: true,
    liveStepStatus: "The reviewers are reading the plan",
    planReviewCouncil: run,
  });
  return {
    sessionId,
    getRun: () => run,
    change(change) {
      run = { ...run, ...change(run) };
      chatStore.patchMessage(sessionId, id, { planReviewCouncil: run });
    },
    keptFindingIds() {
      const notes = messagesIn(sessionId).find((message) => message.id === id)?.councilNotes;
      return keptFindings(run, notes).map((finding) => finding.id);
    },
    end(content) {
      chatStore.patchMessage(sessionId, id, { content, isStreaming: undefined, liveStepStatus: undefined });
      leaveChat();
    },
  };
}

/** The owner may have deleted all his chats. */
function openChat(title: string): string {
  const { provider, model } = chosenModel(loadSettings());
  const now = Date.now();
  const session = { id: createId("session"), title, botId: "", createdAt: now, updatedAt: now, messages: [], provider, model };
  chatStore.updateSessions((sessions) => [session, ...sessions]);
  chatStore.setActiveSession(session.id);
  return session.id;
}
