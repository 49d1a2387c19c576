import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { companyNameOf, type ProjectRecord } from "#projects/hub/project-records.ts";
import { loadSettings, updateSettings } from "#settings/settings-store.ts";
import { missionControlService } from "#workbench/mission/mission-control-service.ts";

/** Browser, accounts and folder become those of the project that was selected. */
export function turnToProject(project: ProjectRecord, companyEntityId = ""): void {
  const company = companyNameOf(project);
  dockedBrowserAgent.setProjectIdentityLock({
    companyName: company,
    projectName: project.name,
    projectPath: project.path,
    ...(project.primaryAccountEmail && { primaryAccountEmail: project.primaryAccountEmail }),
    ...(project.expectedAccountNames && { expectedAccountNames: project.expectedAccountNames }),
  });
  takeProjectFolder(project, companyEntityId || company);
}

function takeProjectFolder({ path, targetUrl }: ProjectRecord, companyEntityId: string): void {
  if (!path || path === loadSettings().activeProjectPath) return;
  void updateSettings((settings) => ({
    ...settings,
    activeProjectPath: path,
    ...(targetUrl && { activeProjectTargetUrl: targetUrl }),
  }));
  dockedBrowserAgent.setActiveProjectPath(path);
  missionControlService.syncWorkspace(path, companyEntityId);
}
