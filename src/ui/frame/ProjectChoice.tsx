/*
 * Shows the company of the project on screen as a button whose menu switches to another project or
 * to none. The list comes from projectHub and the active one from shownProject; a choice goes out
 * through chooseProject, and both hooks bring the result back. The full list of projects is opened
 * through frameLayout.
 */
import { ChevronDown, FolderKanban, FolderPlus } from "lucide-react";
import { shownProject } from "#projects/chats/project-on-screen.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { companyBeside, companyNameOf, type ProjectRecord } from "#projects/hub/project-records.ts";
import { RegulatedSign } from "../docks/settings/security/RegulatedSign.tsx";
import { Button } from "../kit/controls/Button.tsx";
import { useServiceState } from "../kit/hooks/use-service-state.ts";
import { Menu } from "../kit/overlays/Menu.tsx";
import { chooseProject } from "./choose-project.ts";
import { frameLayout } from "./frame-layout.ts";

/** The company that the chat is for, and the way to another one. */
export function ProjectChoice() {
  return (
    <>
      <CompanyMenu />
      <RegulatedSign />
    </>
  );
}

function CompanyMenu() {
  const { projects } = useServiceState(projectHub);
  const active = useServiceState(shownProject);
  // With no projects there is nothing to switch between, so the button leads straight to the
  // projects view.
  if (projects.length === 0) {
    return (
      <Button kind="quiet" icon={FolderPlus} className="px-2!" onClick={() => frameLayout.showProjects(true)}>
        Projects
      </Button>
    );
  }
  const label = active ? companyNameOf(active) : "No project";
  // The button names the company, the menu the projects. Two entries that read the same get the
  // last two parts of their paths as a hint: "/work/a/shop" and "/work/b/shop" become "a/shop" and
  // "b/shop". Either kind of slash is understood.
  return (
    <Menu
      trigger={
        <Button kind="quiet" aria-label={`Switch Project: ${label}`} className="max-w-2/5 gap-1! px-2!">
          <span dir="auto" className="truncate">
            {label}
          </span>
          <ChevronDown aria-hidden className="size-3.5!" />
        </Button>
      }
      entries={[
        // First, for dozens of projects reach beyond the window's edge.
        { label: "All projects…", icon: FolderKanban, onSelect: () => frameLayout.showProjects(true) },
        { label: "No project", isChecked: !active, onSelect: () => chooseProject(null) },
        "line",
        ...projects.map((project) => ({
          label: nameInMenu(project),
          // Two may have the same name. Where they differ stands at the end of a long path.
          hint: projects.some((other) => other !== project && nameInMenu(other) === nameInMenu(project)) ? project.path.split(/[\\/]/).slice(-2).join("/") : undefined,
          isChecked: project.id === active?.id,
          onSelect: () => chooseProject(project),
        })),
      ]}
    />
  );
}

/**
 * Also used to find entries that read the same, so a change here changes which ones get a hint.
 * Without a company beside it, the project's name stands alone, with no dot before it.
 */
function nameInMenu(project: ProjectRecord): string {
  return [companyBeside(project), project.name].filter(Boolean).join(" · ");
}
