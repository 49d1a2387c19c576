import { shownProject } from "#projects/chats/project-on-screen.ts";
import { projectInFolder } from "#projects/hub/project-in-folder.ts";
import { nameWithCompany } from "#projects/hub/project-records.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";

/** What the project of a folder is called, where it isn't the one on screen; else "". One program may work for several companies. */
export function useOtherProject(folder: string | undefined): string {
  return useServiceState(shownProject, (shown) => {
    const project = projectInFolder(folder);
    return project && project.id !== shown?.id ? nameWithCompany(project) : "";
  });
}
