import { dockedBrowserAgent as agent } from "#agent/browser/core/docked-browser-agent.ts";
import { checkReleaseIfNeeded } from "#agent/director/release/check-release.ts";
import { triggerLiveServerDeployment } from "#agent/director/release/live-release.ts";
import { createId } from "#common/ids.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { getOrCreateDirectorProjectRecord } from "#projects/director/report/director-records.ts";
import { projectInFolder } from "#projects/hub/project-in-folder.ts";
import { nameWithCompany } from "#projects/hub/project-records.ts";
import type { PhoneDecision, WaitingRelease } from "#workbench/mission/phone/phone-mission.ts";
import { describeReleaseStanding, followCheckedFiles, lastProjectCheck } from "#workbench/studio/security/check-project.ts";

/** How often it is looked whether its files have changed. */
const lookAgainMs = 15_000;

let shown = { id: "", folder: "", filesState: "" };
let check = { folder: "", startedAt: 0, isRunning: false };

/** The tested version that waits for the owner's word; null for none. It is checked while his phone asks about it. */
export function describeRelease(): WaitingRelease | null {
  const { projectInfo } = agent;
  const record = getOrCreateDirectorProjectRecord(projectInfo);
  if (record.activeStage !== "awaiting_live_approval") return null;
  const folder = projectInfo?.projectPath ?? "";
  void keepChecked(folder);
  const last = lastProjectCheck.getState();
  const filesState = last?.cwd === folder ? (last.report.filesState ?? "") : "";
  if (shown.folder !== folder || shown.filesState !== filesState || !shown.id) shown = { id: createId("release"), folder, filesState };
  const known = projectInFolder(folder);
  const { text, isBlocked } = describeReleaseStanding(folder);
  return {
    id: shown.id, projectName: known ? nameWithCompany(known) : record.projectName, address: record.liveServerUrl,
    standing: check.isRunning && !filesState ? "It is being checked…" : text, isBlocked,
    isOnScreen: folder !== "" && folder === projectOnScreen()?.path,
  };
}

/** Gives what follows from the owner's yes. Throws where that is for another version than the one at hand. */
export async function takeReleaseLive({ releaseId, note, receipt, isOwnersHand }: Extract<PhoneDecision, { about: "release" }>): Promise<string> {
  await followCheckedFiles();
  if (describeRelease()?.id !== releaseId || lastProjectCheck.getState()?.isOutdated) throw new Error("The project has changed meanwhile. Look at it again first.");
  const message = await triggerLiveServerDeployment(agent, note, { source: "host_ui", userGestureTrusted: isOwnersHand });
  agent.logActivity("direct_zerudoravoz", receipt);
  return message;
}

async function keepChecked(folder: string): Promise<void> {
  const isRecent = check.folder === folder && (check.isRunning || performance.now() - check.startedAt < lookAgainMs);
  if (isRecent) return;
  const own = { folder, startedAt: performance.now(), isRunning: true };
  check = own;
  await checkReleaseIfNeeded(agent, folder).catch(() => {});
  own.isRunning = false;
  own.startedAt = performance.now();
}
