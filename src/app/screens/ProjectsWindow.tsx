/*
 * Shows the projects screen while the frame layout says it is open, and turns the choice of a
 * project into a switch of workspace. Opening and closing go through the shared layout, so other
 * parts can do both.
 */
import { Suspense } from "react";
import { chatStore } from "#conversation/session/chat-store.ts";
import { switchActiveWorkspace } from "#turn/sessions/switch-active-workspace.ts";
import { frameLayout } from "#ui/frame/frame-layout.ts";
import { useServiceState } from "#ui/kit/hooks/use-service-state.ts";
import { lazyPart } from "#ui/kit/lazy-part.ts";

const ProjectsScreen = lazyPart(() => import("#ui/chat/projects/ProjectsScreen.tsx").then((module) => module.ProjectsScreen));

export function ProjectsWindow() {
  const isOpen = useServiceState(frameLayout, ({ isProjectsScreenOpen }) => isProjectsScreenOpen);
  const sessions = useServiceState(chatStore, (chats) => chats.sessions);
  // Stands after both hooks, so that their order holds whether the screen is open or not.
  if (!isOpen) return null;
  return (
    <Suspense>
      <ProjectsScreen
        sessions={sessions}
        onClose={() => frameLayout.showProjects(false)}
        onResume={({ id }, runPrompt, ownersWords) => {
          // The chat is uncovered first; the switch then runs on without being waited for.
          frameLayout.uncoverChat();
          void switchActiveWorkspace({ projectId: id, runPrompt, ownersWords });
        }}
      />
    </Suspense>
  );
}
