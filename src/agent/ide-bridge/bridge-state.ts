import { wholeProjectAtWork } from "#agent/task/take-task-facts.ts";
import { parseWebAddress } from "#common/net/address.ts";
import type { BridgeMessage, BridgeUpdate, PublicApp, SyncedProjectInfo } from "#common/operations/bridge-operations.ts";
import { defaultTargetUrl } from "#common/projects/new-project-record.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { getOrCreateDirectorProjectRecord } from "#projects/director/report/director-records.ts";
import { projectInFolder } from "#projects/hub/project-in-folder.ts";
import { isSameFolder } from "#projects/hub/project-names.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import type { DockedBrowserAgent, WritableAgent } from "../browser/core/contract.ts";
import type { BridgeFields } from "./bridge-fields.ts";

const mostKept = 200;

/** What the host tells of the bridge. Messages of another studio's bridge stand beside those of this one. */
export function takeBridgeUpdate(agent: WritableAgent<BridgeFields>, { messages, programs, activeProject, appTunnel }: Partial<BridgeUpdate>): void {
  if (messages) agent.bridgeMessages = joinMessages(messages, agent.bridgeMessages);
  if (programs) agent.bridgePrograms = programs;
  if (activeProject && activeProject.syncedAt !== agent.projectInfo?.syncedAt) takeProjectAtWork(agent, activeProject);
  if (appTunnel !== undefined) showTunnel(agent, appTunnel);
  agent.emit();
}

function showTunnel(agent: WritableAgent<BridgeFields>, tunnel: PublicApp | null): void {
  agent.appTunnelActive = tunnel !== null;
  agent.appTunnelUrl = tunnel?.url ?? "";
  agent.appTunnelTarget = tunnel?.target ?? "";
  changeProjectInfo(agent, { publicAppTunnelUrl: publicAddressOf(agent, agent.projectInfo?.targetUrl) });
}

/** Another project's app may be the one that is public. */
function publicAddressOf({ appTunnelTarget, appTunnelUrl }: BridgeFields, targetUrl = ""): string | undefined {
  return appTunnelUrl && parseWebAddress(targetUrl)?.origin === appTunnelTarget ? appTunnelUrl : undefined;
}

/** Newest first. Of two with the same id, the one that has just come is right. */
function joinMessages(news: readonly BridgeMessage[], known: readonly BridgeMessage[]): readonly BridgeMessage[] {
  const ids = new Set(news.map(({ id }) => id));
  const others = known.filter(({ id }) => !ids.has(id));
  if (others.length === 0) return news;
  return [...news, ...others].sort((one, other) => other.timestamp - one.timestamp).slice(0, mostKept);
}

/** A coding program may have any project open: the studio stays with the one that the owner has chosen here. */
export function takeProjectAtWork(agent: DockedBrowserAgent, project: SyncedProjectInfo): void {
  const chosen = wholeProjectAtWork();
  if (!chosen || isAbout(project, { projectName: chosen.name, projectPath: chosen.path })) takeProject(agent, project);
}

export function takeProject(agent: WritableAgent<BridgeFields>, project: SyncedProjectInfo): void {
  const own = projectInFolder(project.projectPath);
  // A folder knows only its own name.
  const projectName = own?.name || project.projectName;
  // What neither its folder nor a program tells, the owner may have.
  const targetUrl = project.targetUrl || (own?.targetUrl !== defaultTargetUrl && own?.targetUrl) || undefined;
  // Only the owner's own click lets the studio go live by itself, never what a program says.
  agent.projectInfo = { ...project, projectName, targetUrl, publicAppTunnelUrl: publicAddressOf(agent, targetUrl) ?? project.publicAppTunnelUrl, directorReleaseMode: getOrCreateDirectorProjectRecord(project).releaseMode };
  agent.setActiveProjectPath(project.projectPath || agent.activeProjectPath);
  // The program may have brought sign-ins for its tests.
  void agent.loadVaultEntries();
}

/** Nothing where no project is open. The caller emits. */
export function changeProjectInfo(agent: WritableAgent<BridgeFields>, change: Partial<SyncedProjectInfo>): void {
  if (agent.projectInfo) agent.projectInfo = { ...agent.projectInfo, ...change };
}

/** The owner turns to a project: servers, plans and sign-ins of the one before don't hold for it. Without any, he means what his coding program has open. */
export function turnProjectInfoTo(
  agent: WritableAgent<BridgeFields>,
  { projectName = "", projectPath = "" }: { projectName?: string | undefined; projectPath?: string | undefined },
): void {
  if (!projectPath && !projectName) {
    agent.projectInfo = null;
    void getShellBridge()?.bridgeSyncProjectFromZerudoravoz?.({})
      .then(({ projectInfo }) => projectInfo && takeProjectAtWork(agent, projectInfo))
      .catch(() => {});
    return;
  }
  const known = agent.projectInfo;
  if (known && isAbout(known, { projectName, projectPath })) {
    changeProjectInfo(agent, { projectName: projectName || known.projectName });
    return;
  }
  agent.projectInfo = { projectName, projectPath, syncedAt: 0, routes: [], keyFiles: [] };
  if (projectPath) void inspectProject(agent, projectPath);
}

/** Companies without software have no folder. */
function isAbout(info: SyncedProjectInfo, { projectName, projectPath }: Pick<SyncedProjectInfo, "projectName" | "projectPath">): boolean {
  return projectPath ? isSameFolder(projectPath, info.projectPath) : projectName === info.projectName;
}

/** Reads what the project's folder tells. */
export async function inspectProject(agent: DockedBrowserAgent, projectPath: string): Promise<void> {
  const found = await getShellBridge()?.projectInspect?.(projectPath).catch(() => null);
  if (!found) return;
  const known = agent.projectInfo && isSameFolder(agent.projectInfo.projectPath, projectPath) ? agent.projectInfo : null;
  takeProjectAtWork(agent, {
    ...known, ...found,
    zerudoravozPlanFile: found.zerudoravozPlanFile || known?.zerudoravozPlanFile,
    zerudoravozPlanExcerpt: found.zerudoravozPlanExcerpt || known?.zerudoravozPlanExcerpt,
  });
}

/** What is known of a project. Of another than the one at work, that is what its owner has told. */
export function infoOfProject({ projectInfo }: Pick<DockedBrowserAgent, "projectInfo">, project: ProjectRecord | null): SyncedProjectInfo | null {
  if (!project?.path || isSameFolder(project.path, projectInfo?.projectPath ?? "")) return projectInfo;
  return { projectName: project.name, projectPath: project.path, targetUrl: project.targetUrl, syncedAt: 0, routes: [], keyFiles: [] };
}

/** The project that a task from here is about. */
export function projectForTask({ projectInfo }: Pick<DockedBrowserAgent, "projectInfo">): ProjectRecord | null {
  return wholeProjectAtWork() ?? projectInFolder(projectInfo?.projectPath);
}

/** All that is rejected in a project counts below this. */
export function bounceScope(agent: Pick<DockedBrowserAgent, "projectInfo">, project = projectForTask(agent)): string {
  return project?.id || agent.projectInfo?.projectName || "project";
}
