import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import { isChatOfDevice } from "#devices/fleet/remote/chat-names.ts";
import { projectOfChat } from "#projects/chats/project-of-chat.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";

let chosenId = "";

/** The project that he has just chosen on his phone; "" for none. */
export function noteChosenOnPhone(projectId: string): void {
  chosenId = projectId;
}

/** What the owner has worked on last, be it from his phone or here. */
export function projectForPhone(): ProjectRecord | null {
  const chosen = chosenId && projectHub.findProject(chosenId);
  if (chosen) return chosen;
  const { sessions, activeSessionId } = chatStore.getState();
  const [latest] = sessions.filter(({ id }) => isChatOfDevice(id)).toSorted((one, other) => other.updatedAt - one.updatedAt);
  const isNewest = latest !== undefined && latest.updatedAt > (findSession(activeSessionId)?.updatedAt ?? 0);
  return (isNewest && projectOfChat(latest, projectHub.getState().projects)) || projectOnScreen();
}
