/*
 * Offers the projects of the computer in a menu and ties the chat to the chosen one. The current
 * choice is worked out from the mission and the active session together. Choosing another project
 * sets it on a session and then looks at the computer again.
 */
import { ChevronDown } from "lucide-react";
import { defaultStudioBotId } from "#bots/catalogue/official-bot-catalogue.ts";
import { hasMessages } from "#conversation/saving/saved-chats.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { startNewChatSession } from "#turn/sessions/start-new-chat-session.ts";
import { lookAtHome } from "#workbench/mission/phone/ask-home.ts";
import { homeMission, projectAtHome } from "#workbench/mission/phone/home-mission.ts";
import { Button } from "../kit/controls/Button.tsx";
import { useServiceState } from "../kit/hooks/use-service-state.ts";
import { Menu } from "../kit/overlays/Menu.tsx";

/** On the phone: for which of the computer's projects the chat is. Another one begins a chat of its own. */
export function HomeProjectChoice() {
  const mission = useServiceState(homeMission, (home) => home.mission);
  const chat = useServiceState(chatStore, ({ sessions, activeSessionId }) => sessions.find(({ id }) => id === activeSessionId));
  if (!mission || mission.projects.length === 0) return null;
  const activeId = projectAtHome(mission, chat);
  const choices = [{ id: "", name: "No project" }, ...mission.projects];
  // A project that is no longer in the list is shown as "No project", and then no entry that
  // belongs to it is checked.
  const label = choices.find(({ id }) => id === activeId)?.name ?? "No project";

  function choose(projectId: string) {
    if (projectId === activeId) return;
    // A chat that has messages keeps its project, and a new one begins with the same bot. An empty
    // chat is used again, so switching back and forth leaves no row of empty chats behind.
    const { id } = chat && !hasMessages(chat) ? chat : startNewChatSession(chat?.botId ?? defaultStudioBotId);
    chatStore.updateSession(id, (session) => ({ ...session, projectId }));
    // Comes after the update, so that the session already carries the new project when the look
    // begins.
    lookAtHome();
  }

  return (
    <Menu
      align="end"
      trigger={
        <Button kind="quiet" aria-label={`Switch Project: ${label}`} className="max-w-2/5 gap-1! px-2!">
          <span dir="auto" className="truncate">{label}</span>
          <ChevronDown aria-hidden className="size-3.5!" />
        </Button>
      }
      entries={choices.map(({ id, name }) => ({ label: name, isChecked: id === activeId, onSelect: () => choose(id) }))}
    />
  );
}
