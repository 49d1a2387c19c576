import { parseWebAddress } from "#common/net/address.ts";
import { isLocalServerUrl } from "#common/net/local-server.ts";
import { normalizeProjectPath } from "#projects/hub/project-names.ts";
import { isHarmlessError } from "#projects/director/report/page-health-triage.ts";
import { projectInFolder } from "#projects/hub/project-in-folder.ts";
import { checkProject, describeReleaseStanding, followCheckedFiles, type ProjectCheck } from "#workbench/studio/security/check-project.ts";
import type { DockedBrowserAgent } from "../../browser/core/contract.ts";
import { isOwnServer } from "../test-server.ts";

/** Checks a project before it goes live. Errors in the page count where its own app is in front, and in no other. */
export async function checkRelease({ projectInfo, currentUrl, recentConsoleErrors }: DockedBrowserAgent, cwd: string, isAside = false): Promise<ProjectCheck> {
  const synced = normalizeProjectPath(projectInfo?.projectPath) === normalizeProjectPath(cwd) ? projectInfo : null;
  const usual = synced?.testServerUrl || synced?.targetUrl || projectInFolder(cwd)?.targetUrl || "";
  const app = parseWebAddress(usual);
  const shown = parseWebAddress(currentUrl);
  // Many a server takes the next port where its own is taken.
  const isElsewhere = shown !== null && shown.origin !== app?.origin && isLocalServerUrl(currentUrl) && (await isOwnServer(cwd, currentUrl));
  const address = isElsewhere ? shown.origin : usual;
  const isInFront = isElsewhere || (app !== null && shown?.origin === app.origin);
  const consoleErrorsCount = isInFront ? recentConsoleErrors.filter((error) => !isHarmlessError(error)).length : null;
  return checkProject({ cwd, address, consoleErrorsCount, isAside });
}

/** As its files are now. What was checked and stands so isn't checked again. */
export async function checkReleaseIfNeeded(agent: DockedBrowserAgent, cwd: string): Promise<void> {
  await followCheckedFiles();
  if (cwd && !describeReleaseStanding(cwd).isReady) await checkRelease(agent, cwd).catch(() => {});
}
