import { isLocalServerUrl } from "#common/net/local-server.ts";
import { isSignInPath } from "#common/net/sign-in-address.ts";
import { decoded } from "#common/text/decoded.ts";
import { oneLine } from "#common/text/one-line.ts";
import { classifyServerEnvironment, resolveProjectServerTargets } from "#projects/director/release/server-targets.ts";
import type { DockedBrowserAgent, WritableAgent } from "../../browser/core/contract.ts";
import type { DirectorFields } from "../director-fields.ts";
import { emitDirectorVoiceCallout, isAutonomousDirectorModeActive } from "../director-mode.ts";

export interface SpokenSectionInfo {
  key: string;
  spokenName: string;
  /** It belongs to the project's test or live server. */
  isProjectQaUrl: boolean;
  isAuthScreen: boolean;
}

/** Which record it is, in letters and digits that nobody wants to hear. */
const recordId = /^(?:[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}|(?=.*\d[a-z]|\d+$)[\da-z]{12,})$/i;
const shortWords = /\b(?:ppe|ap|ar|cpa|coi|ocr|gps|gl|flsa|wip|ui|api|nec|irs)\b/gi;

/** How the owner hears of a page. */
export function resolveDirectorSpokenSectionInfo(
  { activeDirectorSubTabLabel, projectInfo }: Pick<DockedBrowserAgent, "activeDirectorSubTabLabel" | "projectInfo">,
  address: string,
  subTabLabel = "",
): SpokenSectionInfo {
  const written = address.trim();
  if (!written) return { key: "unknown", spokenName: "current page", isProjectQaUrl: false, isAuthScreen: false };
  const isProjectQaUrl = isLocalServerUrl(written) || classifyServerEnvironment(written, resolveProjectServerTargets(projectInfo)) !== "external";
  const url = URL.parse(written);
  if (!url) return { key: written.toLowerCase(), spokenName: "current section", isProjectQaUrl, isAuthScreen: false };

  const parts = url.pathname.split("/").filter((part) => part && !recordId.test(part));
  const label = oneLine(subTabLabel || activeDirectorSubTabLabel);
  const tab = url.searchParams.get("tab") ?? "";
  const shownTab = sayAloud(label || tab);
  const path = `/${parts.join("/")}`.toLowerCase();
  return {
    key: `${url.origin}${path}${tab && `?tab=${tab.toLowerCase()}`}${label && `::subtab:${label.toLowerCase()}`}`,
    spokenName: (parts.map((part) => sayAloud(decoded(part))).join(" ") || "home overview") + (shownTab && `, ${shownTab} tab`),
    isProjectQaUrl,
    isAuthScreen: isSignInPath(url.pathname),
  };
}

/** To be called for each address that the agent is told to open. */
export function noteRequestedAddress(agent: WritableAgent<DirectorFields>, address: string): void {
  agent.lastRequestedNavigateUrl = address;
  // It belongs to the page that is left.
  agent.activeDirectorSubTabLabel = "";
  announceDirectorSectionStartIfNew(agent, address);
}

/** To be called for each page of the app that is read: a press may have shown another of its tabs. */
export function noteShownTab(agent: WritableAgent<DirectorFields>, address: string): void {
  agent.activeDirectorSubTabLabel = oneLine(agent.currentActiveSubTabs[0] ?? "");
  // The owner has heard of the page when it was opened.
  if (agent.lastRequestedNavigateUrl) agent.directorSectionStartedSet.add(resolveDirectorSpokenSectionInfo(agent, address).key);
}

export function announceDirectorSectionStartIfNew(agent: WritableAgent<DirectorFields>, address: string, subTabLabel = ""): void {
  if (!agent.projectInfo || !isAutonomousDirectorModeActive(agent)) return;
  if (subTabLabel) agent.activeDirectorSubTabLabel = oneLine(subTabLabel);
  const { key, spokenName, isProjectQaUrl, isAuthScreen } = resolveDirectorSpokenSectionInfo(agent, address, subTabLabel);
  if (!isProjectQaUrl || isAuthScreen || agent.directorSectionStartedSet.has(key)) return;
  agent.directorSectionStartedSet.add(key);
  emitDirectorVoiceCallout(`Starting QA test on section ${spokenName}.`);
}

function sayAloud(words: string): string {
  return oneLine(words.replace(/[-_]/g, " ")).replace(shortWords, (word) => word.toUpperCase());
}
