import { sendWindowEvent } from "#platform/windows/window-events.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";

/** Turns the whole studio to another project, as the owner's choice. */
export function switchWorkspace({ id, path, name, targetUrl }: ProjectRecord): void {
  sendWindowEvent("daravor-switch-company-workspace", {
    projectId: id, projectPath: path, projectName: name, companyName: name, targetUrl,
  });
}
