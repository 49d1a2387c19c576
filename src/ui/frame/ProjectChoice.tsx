import { ChevronDown } from "lucide-react";
import { projectHub } from "#projects/hub/project-hub.ts";
import { companyNameOf } from "#projects/hub/project-records.ts";
import { switchActiveWorkspace } from "#turn/sessions/switch-active-workspace.ts";
import { Button } from "../kit/controls/Button.tsx";
import { useServiceState } from "../kit/hooks/use-service-state.ts";
import { Menu } from "../kit/overlays/Menu.tsx";
import { frameLayout } from "./frame-layout.ts";

/** The company that is worked for, and the way to another one. */
export function ProjectChoice() {
  const { projects, activeProjectId } = useServiceState(projectHub);
  const active = projects.find(({ id }) => id === activeProjectId);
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
      entries={projects.map(({ id, name, companyName }) => ({
        label: companyName ? `${companyName} · ${name}` : name,
        isChecked: id === activeProjectId,
        onSelect: () => {
          frameLayout.uncoverChat();
          void switchActiveWorkspace({ projectId: id });
        },
      }))}
    />
  );
}
