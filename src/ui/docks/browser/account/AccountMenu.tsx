/*
 * Builds the button that tells as whom a tab is open, and its menu. The entries for Google compute
 * an address from that of the tab and load it through `onGo`. Those for a wrong account, and the
 * one for the usual sign-ins, go to the browser agent instead, and a choice of workspace turns the
 * whole studio. Which entries appear depends on the tab's partition and account status, on the
 * viewport and on the known projects.
 */
import { TriangleAlert, UserRound } from "lucide-react";
import { accountProfileLabel } from "#agent/browser/accounts/account-email.ts";
import { findCompanyOnScreen } from "#agent/browser/accounts/active-workspace.ts";
import { isolatedPrefix } from "#agent/browser/accounts/partition-names.ts";
import type { AgentTab } from "#agent/browser/core/contract.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { openProjectInZerudoravoz } from "#agent/ide-bridge/bridge-methods.ts";
import { hasCodingProgram } from "#agent/ide-bridge/bridge-programs.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { getPhoneBridge } from "#platform/phone/phone-bridge.ts";
import { botOfWindow } from "#platform/windows/main-window.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { shownProject } from "#projects/chats/project-on-screen.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { nameWithCompany, type ProjectRecord } from "#projects/hub/project-records.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { useViewport } from "../../../kit/hooks/use-viewport.ts";
import { Menu } from "../../../kit/overlays/Menu.tsx";
import type { MenuEntry } from "../../../kit/overlays/menu-entries.tsx";
import { accountBadgeOf } from "../tabs/tab-texts.ts";
import {
  accountChooserAddress, addAccountAddress, firstSignInAddress, otherAccountAddress, signInAgainAddress,
} from "./google-account-addresses.ts";
import { mismatchActionsOf } from "./mismatch-actions.ts";

interface AccountMenuProps {
  /**
   * Its address, partition and account state decide what the menu offers.
   */
  tab: AgentTab;
  /** Opens an address in the tab. */
  onGo: (url: string) => void;
}

/** As whom the page is open, and how to change that. */
export function AccountMenu({ tab, onGo }: AccountMenuProps) {
  const { projects } = useServiceState(projectHub);
  const shown = useServiceState(shownProject);
  const isDesktop = useViewport() === "desktop";
  // There may be none: the button then shows the plain icon, and the menu has no heading for the
  // account.
  const badge = accountBadgeOf(tab);
  // A blank tab counts as no page. The address functions take "" for that and choose a place to
  // return to themselves: the account chooser leads on to the Gemini app.
  const url = tab.url === "about:blank" ? "" : tab.url;
  // The address is worked out when the entry is chosen, not when the menu is drawn.
  const go = (label: string, addressOf: (url: string) => string): MenuEntry => ({ label, onSelect: () => onGo(addressOf(url)) });

  // Offered outside the desktop layout only. A phone bridge that has a sign-in of its own gets the
  // page's address, or Google's home page if there is none; otherwise the chooser opens in the tab
  // itself.
  function signIn() {
    const phone = getPhoneBridge();
    if (phone?.startTabletGoogleSignIn) phone.startTabletGoogleSignIn(url || "https://www.google.com/");
    else onGo(firstSignInAddress(url));
  }

  /** The tab of the single account stays as it is. */
  function openAsUsual() {
    // The partition of the company on screen takes the place of the tab's isolated one. The page
    // opens in a new tab, because the sign-ins belong to the partition and the old tab is to keep
    // its own. The entry appears only for a tab that has an address and an isolated partition.
    const { partition } = findCompanyOnScreen(dockedBrowserAgent);
    void dockedBrowserAgent.navigateToUrl(url, { openInNewTab: true, userInitiated: true, partition });
  }

  // With no projects the list is empty, and the menu leaves out the line and the "Workspace"
  // entry.
  const workspaces: MenuEntry[] = projects.map((project) => ({
    label: nameWithCompany(project),
    isChecked: project.id === shown?.id,
    onSelect: () => switchWorkspace(project),
  }));
  return (
    <Menu
      align="end"
      trigger={
        <Button
          kind="quiet"
          data-tone={badge?.isMismatch ? "failed" : undefined}
          aria-label={badge ? `Account: ${badge.text}` : "Account"}
          className={badge?.isMismatch ? "min-w-control px-1.5 text-tone" : "min-w-control px-1.5"}
        >
          {badge?.isMismatch ? <TriangleAlert aria-hidden /> : <UserRound aria-hidden />}
          {badge && (
            <span className="max-w-36 truncate text-label @max-[28rem]:hidden">{accountProfileLabel(badge.text) || badge.text}</span>
          )}
        </Button>
      }
      entries={[
        ...(badge ? [{ heading: badge.text }] : []),
        ...mismatchActionsOf(tab).map(({ label, run }) => ({ label, onSelect: run })),
        ...(url && tab.partition.startsWith(isolatedPrefix) ? [{ label: `Open with the ${botOfWindow() === null ? "company" : "bot"}'s usual sign-ins`, onSelect: openAsUsual }] : []),
        { heading: "Google account" },
        ...(isDesktop ? [] : [{ label: "Sign in to Google", onSelect: signIn }]),
        go("Choose an account", accountChooserAddress),
        go("Add an account", addAccountAddress),
        go("Sign out and in again", signInAgainAddress),
        go("Swap the first two accounts", otherAccountAddress),
        ...(workspaces.length > 0 ? (["line", { label: "Workspace", entries: workspaces }] as const) : []),
      ]}
    />
  );
}

/**
 * Turns the whole studio to another project, as the owner's choice. His editor follows, and nobody waits for it; while a task runs, it stays
 * with the task's project, as the studio does.
 */
function switchWorkspace({ id, path }: ProjectRecord): void {
  // Sent in any case, whether or not the editor can follow.
  sendWindowEvent("daravor-switch-company-workspace", { projectId: id });
  // Read from the store at the moment of the choice, as a task may have begun since the menu was
  // drawn.
  const isTaskRunning = chatStore.getState().busySessionId !== null;
  // The editor follows under three conditions: the project has a folder, no task is running and a
  // coding program is there. If one fails, the editor is left where it is.
  if (path && !isTaskRunning && hasCodingProgram(dockedBrowserAgent)) void openProjectInZerudoravoz(dockedBrowserAgent, path, { isAskedFor: false });
}
