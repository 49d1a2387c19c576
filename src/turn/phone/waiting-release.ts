import { dockedBrowserAgent as agent } from "#agent/browser/core/docked-browser-agent.ts";
import { checkRelease } from "#agent/director/release/check-release.ts";
import { triggerLiveServerDeployment } from "#agent/director/release/live-release.ts";
import { programForTask } from "#agent/ide-bridge/bridge-programs.ts";
import { createId } from "#common/ids.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { getOrCreateDirectorProjectRecord } from "#projects/director/report/director-records.ts";
import { projectInFolder } from "#projects/hub/project-in-folder.ts";
import { nameWithCompany } from "#projects/hub/project-records.ts";
import type { PhoneDecision, WaitingRelease } from "#workbench/mission/phone/phone-mission.ts";
import { judgeCheck, lastProjectCheck, type ProjectCheck } from "#workbench/studio/security/check-project.ts";

/** From one check to the next, however often the files change. */
const pauseMs = 15_000;

let shown = { id: "", folder: "", filesState: "" };
let check = { folder: "", endedAt: 0, isRunning: false, found: null as ProjectCheck | null };

/** The tested version that waits for the owner's word; null for none. It is checked while his phone asks about it. */
export async function describeRelease(): Promise<WaitingRelease | null> {
  const folder = findWaitingFolder();
  if (folder === null) return null;
  const read = folder ? await getShellBridge()?.studioReadFilesState?.({ cwd: folder }).catch(() => null) : null;
  // Meanwhile it may have gone live, or the studio may have turned to another project.
  if (findWaitingFolder() !== folder) return null;
  const filesState = read?.ok ? read.filesState : "";
  if (shown.folder !== folder || shown.filesState !== filesState || !shown.id) shown = { id: createId("release"), folder, filesState };
  const found = findCheckOfShown();
  if (folder && !found) void checkAgain(folder);
  const { projectName, liveServerUrl } = getOrCreateDirectorProjectRecord(agent.projectInfo);
  const known = projectInFolder(folder);
  const { text, isBlocked } = judgeCheck(found);
  return {
    id: shown.id, projectName: known ? nameWithCompany(known) : projectName, address: liveServerUrl,
    standing: check.isRunning && !found ? "It is being checked…" : text, isBlocked: isBlocked || !found,
    isOnScreen: folder !== "" && folder === projectOnScreen()?.path,
  };
}

/** What is being put online after the owner's yes; "" for nothing. */
export function describeDeployment(): string {
  const { activeStage, projectName, liveServerUrl } = getOrCreateDirectorProjectRecord(agent.projectInfo);
  if (activeStage !== "deploying_live") return "";
  const known = projectInFolder(agent.projectInfo?.projectPath ?? "");
  return `${known ? nameWithCompany(known) : projectName} is being put online${liveServerUrl && ` at ${liveServerUrl}`}.`;
}

/** Gives what follows from the owner's yes. Throws where that is for another version than the one at hand. */
export async function takeReleaseLive({ releaseId, note, receipt, isOwnersHand }: Extract<PhoneDecision, { about: "release" }>): Promise<string> {
  if (!isOwnersHand) throw new Error("Only your own tap takes it live.");
  const release = await describeRelease();
  if (release?.id !== releaseId) throw new Error("This version has changed meanwhile, or doesn't wait for your yes any more.");
  await triggerLiveServerDeployment(agent, note, { source: "host_ui", userGestureTrusted: isOwnersHand, standing: judgeCheck(findCheckOfShown()) });
  agent.logActivity("direct_zerudoravoz", receipt);
  const { name, isThere } = programForTask(agent, shown.folder || undefined);
  return isThere ? `${name} puts it online now.` : `${name} puts it online as soon as it runs on your computer.`;
}

/** Null where nothing waits, "" for a project without a folder. */
function findWaitingFolder(): string | null {
  const { projectInfo } = agent;
  return getOrCreateDirectorProjectRecord(projectInfo).activeStage === "awaiting_live_approval" ? (projectInfo?.projectPath ?? "") : null;
}

/** What was found stands until the files change, also what is against it. */
function findCheckOfShown(): ProjectCheck | null {
  const { folder, filesState } = shown;
  const checks = [lastProjectCheck.getState(), check.found];
  return checks.find((some) => some?.cwd === folder && !some.isOutdated && (some.report.filesState ?? "") === filesState) ?? null;
}

async function checkAgain(folder: string): Promise<void> {
  if (check.folder === folder && (check.isRunning || performance.now() - check.endedAt < pauseMs)) return;
  const own: typeof check = { folder, endedAt: 0, isRunning: true, found: null };
  check = own;
  own.found = await checkRelease(agent, folder, true).catch(() => null);
  own.isRunning = false;
  own.endedAt = performance.now();
}
