import { ChevronDown } from "lucide-react";
import { chatStore } from "#conversation/session/chat-store.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { companyNameOf, type ProjectRecord } from "#projects/hub/project-records.ts";
import { projectOnScreen } from "#turn/sessions/project-on-screen.ts";
import { openProjectChat, switchActiveWorkspace } from "#turn/sessions/switch-active-workspace.ts";
import { Button } from "../kit/controls/Button.tsx";
import { useServiceState } from "../kit/hooks/use-service-state.ts";
import { Menu } from "../kit/overlays/Menu.tsx";
import { frameLayout } from "./frame-layout.ts";

/** The company that the chat is for, and the way to another one. */
export function ProjectChoice() {
  const { projects } = useServiceState(projectHub);
  const active = useServiceState(chatStore, projectOnScreen);
  if (projects.length === 0) return null;
  const label = active ? companyNameOf(active) : "Choose a project";
  return (
    <Menu
      trigger={
        <Button kind="quiet" aria-label={`Switch Project: ${label}`} className="min-w-0 shrink! gap-1! px-2!">
          <span dir="auto" className="truncate">
            {label}
          </span>
          <ChevronDown aria-hidden className="size-3.5!" />
        </Button>
      }
      entries={projects.map((project) => ({
        label: project.companyName ? `${project.companyName} · ${project.name}` : project.name,
        isChecked: project.id === active?.id,
        onSelect: () => chooseProject(project),
      }))}
    />
  );
}

function chooseProject(project: ProjectRecord): void {
  frameLayout.uncoverChat();
  // The running task needs its own company's accounts and folder to the end.
  const isTaskRunning = chatStore.getState().busySessionId !== null;
  void (isTaskRunning ? openProjectChat(project) : switchActiveWorkspace({ projectId: project.id }));
}
