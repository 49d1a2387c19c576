import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { companyNameOf, type ProjectRecord } from "#projects/hub/project-records.ts";
import { loadSettings, updateSettings } from "#settings/settings-store.ts";
import { missionControlService } from "#workbench/mission/mission-control-service.ts";

/** Browser, accounts and the agent's folder become those of the project that was selected. */
export function turnToProject(project: ProjectRecord): void {
  dockedBrowserAgent.setProjectIdentityLock({
    companyName: companyNameOf(project),
    projectName: project.name,
    projectPath: project.path,
    ...(project.primaryAccountEmail && { primaryAccountEmail: project.primaryAccountEmail }),
    ...(project.expectedAccountNames && { expectedAccountNames: project.expectedAccountNames }),
  });
}

/** Mission control, and the panels in windows of their own, show the project's folder. */
export function showProjectFolder(project: ProjectRecord | null): void {
  if (!project?.path) return;
  const { path, targetUrl } = project;
  if (path !== loadSettings().activeProjectPath) {
    void updateSettings((settings) => ({
      ...settings,
      activeProjectPath: path,
      ...(targetUrl && { activeProjectTargetUrl: targetUrl }),
    }));
  }
  missionControlService.syncWorkspace(path, companyNameOf(project));
}
