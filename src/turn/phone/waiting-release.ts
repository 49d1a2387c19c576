import { dockedBrowserAgent as agent } from "#agent/browser/core/docked-browser-agent.ts";
import { checkRelease } from "#agent/director/release/check-release.ts";
import { triggerLiveServerDeployment } from "#agent/director/release/live-release.ts";
import { programForTask } from "#agent/ide-bridge/bridge-programs.ts";
import type { SyncedProjectInfo } from "#common/operations/bridge-operations.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { DirectorProjectRecord, DirectorStage } from "#projects/director/report/director-record.ts";
import { directorRecords, getOrCreateDirectorProjectRecord } from "#projects/director/report/director-records.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { projectInFolder } from "#projects/hub/project-in-folder.ts";
import { normalizeProjectPath } from "#projects/hub/project-names.ts";
import { nameWithCompany } from "#projects/hub/project-records.ts";
import type { PhoneDecision, WaitingRelease } from "#workbench/mission/phone/phone-mission.ts";
import { judgeCheck, lastProjectCheck, type ProjectCheck } from "#workbench/studio/security/check-project.ts";

/** From one check of a project to the next, however often its files change. */
const pauseMs = 15_000;
/** Reading the state of a project's files takes a while. */
const mostReleases = 4;
/** Who hasn't heard of it by then will not hear of it here. */
const longestDeploymentMs = 24 * 60 * 60_000;

interface ProjectAtStage {
  record: DirectorProjectRecord;
  info: SyncedProjectInfo | null;
  name: string;
}

interface TestedVersion extends ProjectAtStage {
  id: string;
  /** "" for a project without one. */
  folder: string;
  filesState: string;
}

const checks = new Map<string, { endedAt: number; found: ProjectCheck | null }>();
let isChecking = false;

/** The tested versions that wait for the owner's word, whichever project he has open. They are checked while his phone asks about them. */
export async function describeReleases(folderOnPhone = ""): Promise<WaitingRelease[]> {
  return (await findTestedVersions()).map((version) => {
    const { id, folder, name, record } = version;
    const found = findCheck(version);
    if (folder && !found) void checkAgain(folder);
    const { text, isBlocked } = judgeCheck(found);
    return {
      id, projectName: name, address: record.liveServerUrl, standing: isChecking && !found ? "It is being checked…" : text,
      isBlocked: isBlocked || !found, isOnScreen: folder !== "" && folder === folderOnPhone,
    };
  });
}

/** What is being put online after the owner's yes; "" for nothing. */
export function describeDeployment(): string {
  return projectsAt("deploying_live").filter(({ record }) => Date.now() - Date.parse(record.updatedAt) < longestDeploymentMs)
    .map(({ name, record: { liveServerUrl } }) => `${name} is being put online${liveServerUrl && ` at ${liveServerUrl}`}.`).join(" ");
}

/** Gives what follows from the owner's yes. Throws where that is for another version than the one at hand. */
export async function takeReleaseLive({ releaseId, note, receipt, isOwnersHand }: Extract<PhoneDecision, { about: "release" }>): Promise<string> {
  if (!isOwnersHand) throw new Error("Only your own tap takes it live.");
  const version = await findTestedVersion(releaseId);
  const { info: project, folder } = version;
  await triggerLiveServerDeployment(agent, note, { source: "host_ui", userGestureTrusted: isOwnersHand, standing: judgeCheck(findCheck(version)), project });
  agent.logActivity("direct_zerudoravoz", receipt);
  const { name, isThere } = programForTask(agent, folder || undefined);
  return isThere ? `${name} puts it online now.` : `${name} puts it online as soon as it runs on your computer.`;
}

/** Throws where its files have changed since. */
export async function findTestedVersion(releaseId: string): Promise<TestedVersion> {
  const version = (await findTestedVersions()).find(({ id }) => id === releaseId);
  if (!version) throw new Error("This version has changed meanwhile, or doesn't wait for your yes any more.");
  return version;
}

async function findTestedVersions(): Promise<TestedVersion[]> {
  const waiting = projectsAt("awaiting_live_approval").slice(0, mostReleases);
  const versions = await Promise.all(waiting.map(async (project): Promise<TestedVersion> => {
    const folder = project.info?.projectPath ?? "";
    const read = folder ? await getShellBridge()?.studioReadFilesState?.({ cwd: folder }).catch(() => null) : null;
    const filesState = read?.ok ? read.filesState : "";
    // The same after a reload, so that the owner's answer still counts.
    return { ...project, folder, filesState, id: `${project.record.projectKey} ${filesState || project.record.updatedAt}` };
  }));
  // Meanwhile, one may have gone live.
  const stillWaiting = new Set(projectsAt("awaiting_live_approval").map(({ record }) => record.projectKey));
  return versions.filter(({ record }) => stillWaiting.has(record.projectKey));
}

/** The one at work first, then the one changed last. */
function projectsAt(stage: DirectorStage): ProjectAtStage[] {
  const { projectInfo } = agent;
  const record = getOrCreateDirectorProjectRecord(projectInfo);
  const known = projectInFolder(projectInfo?.projectPath);
  const atWork = { record, info: projectInfo, name: known ? nameWithCompany(known) : record.projectName };
  const others = projectHub.getState().projects.flatMap((project): ProjectAtStage[] => {
    const projectKey = normalizeProjectPath(project.path);
    if (!projectKey || projectKey === record.projectKey || !directorRecords.getState().some((some) => some.projectKey === projectKey)) return [];
    const info = { projectName: project.name, projectPath: project.path, targetUrl: project.targetUrl, syncedAt: 0, routes: [], keyFiles: [] };
    const its = getOrCreateDirectorProjectRecord(info);
    return [{ record: its, info: { ...info, liveServerUrl: its.liveServerUrl }, name: nameWithCompany(project) }];
  });
  return [atWork, ...others.toSorted((one, other) => other.record.updatedAt.localeCompare(one.record.updatedAt))].filter((project) => project.record.activeStage === stage);
}

/** What was found stands until the files change, also what is against it. */
function findCheck({ folder, filesState }: TestedVersion): ProjectCheck | null {
  const known = [lastProjectCheck.getState(), checks.get(folder)?.found];
  return known.find((some) => some?.cwd === folder && !some.isOutdated && (some.report.filesState ?? "") === filesState) ?? null;
}

/** One project at a time: each takes as much of the computer as it gets. */
async function checkAgain(folder: string): Promise<void> {
  const { endedAt } = checks.get(folder) ?? {};
  if (isChecking || (endedAt !== undefined && performance.now() - endedAt < pauseMs)) return;
  isChecking = true;
  const found = await checkRelease(agent, folder, true).catch(() => null);
  checks.set(folder, { endedAt: performance.now(), found });
  isChecking = false;
}
