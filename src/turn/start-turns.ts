import { whenChatsAreThere } from "#conversation/session/chat-store.ts";
import { inflightTask } from "#conversation/session/inflight-task.ts";
import { runInMainWindow } from "#platform/windows/main-window.ts";
import { followChatProject } from "./sessions/follow-chat-project.ts";
import { endTurnsOfDeletedChats } from "./sessions/manage-chats.ts";
import { getRunningTurn } from "./turn-slot.ts";
import { turnState } from "./turn-state.ts";

/** Keeps turns and projects in line with the chats, and offers what a crash cut off. Gives back what ends that. */
export function startTurns(): () => void {
  const stops = [endTurnsOfDeletedChats(), whenChatsAreThere(followChatProject), runInMainWindow(offerCrashedTask)];
  return () => stops.forEach((stop) => stop());
}

function offerCrashedTask(): () => void {
  // This window becomes the main one when that closes, perhaps in the middle of a task of its own.
  if (getRunningTurn()) return () => {};
  // The first prompt of this window leaves its own trace there, and may come with the chats.
  const crashRecovery = inflightTask.getState();
  return whenChatsAreThere(() => turnState.patch({ crashRecovery }));
}
