/*
 * Fills in a saved login when a navigation lands on a page whose address looks like a sign-in
 * page. Cheap checks on the address, the control mode and earlier refusals come first, then the
 * vault is asked, and only a usable entry for the page's own server goes on to the login flow.
 * That flow runs through `runOnTheWay`, which supplies the `mayFillIn` check. Whatever stops the
 * attempt, an error included, ends in null, so the navigation itself never fails because of it.
 */
import { currentTask } from "#agent/task/take-task-facts.ts";
import { isSameServer } from "#common/net/comparable-address.ts";
import { isLocalDevUrl } from "#common/net/local-server.ts";
import { extractRegistrableDomain } from "#common/net/registrable-domain.ts";
import type { VaultEntry } from "#common/operations/vault-operations.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { webContentsIdOf } from "../page/script-methods.ts";
import { isSignInRefused } from "./refused-sign-ins.ts";
import type { SignInMethods } from "./sign-in-contract.ts";

/**
 * Tested against the whole address and without regard to case, so "/signin", "/Sign-In" and
 * "/log_in" all match, wherever they stand in it.
 */
const signInAddress = new RegExp(
  "/sign[-_]?in|/log[-_]?in|/u/login|/auth/login"
    + "|accounts\\.intuit\\.com|accounts\\.google\\.com/v3/signin|login\\.microsoftonline\\.com",
  "i",
);

export function makeAutoSignIn(agent: DockedBrowserAgent): Pick<SignInMethods, "maybeAutoLoginAfterNavigation"> {
  return {
    async maybeAutoLoginAfterNavigation(requestedUrl, signal) {
      if (!maySignIn(requestedUrl)) return null;
      const url = agent.currentUrl;
      try {
        // A redirect may have led from the requested address to a separate login host, so the
        // requested one is looked up when the page's own address finds nothing.
        const entry = (await findLogin(url)) ?? (requestedUrl && requestedUrl !== url ? await findLogin(requestedUrl) : null);
        // An entry found by the requested address may belong to a server that the page has left.
        // It has to match the page itself before anything is typed.
        if (!entry || !isReady(entry) || !isSameServer(entry.url, url) || signal.aborted) return null;
        const action = { tool: "login", siteName: entry.siteName, url };
        // What the agent may not do when it is told to, it doesn't do by itself either.
        const { runOnTheWay } = await import("../actions/run-on-the-way.ts");
        const result = await runOnTheWay({ agent, action, task: currentTask(), signal }, async ({ mayFillIn }) => {
          await agent.waitForNetworkAndDomIdle({ timeoutMs: 4000 });
          return (await agent.performVaultLoginFlow(action, signal, { autoTriggeredFromNavigate: true, mayFillIn })) ?? "";
        });
        // An empty text also becomes null, so callers have one value for "nothing to report".
        return result?.text || null;
      } catch {
        return null;
      }
    },
  };

  function maySignIn(requestedUrl: string): boolean {
    const url = agent.currentUrl;
    if (agent.controlMode !== "agent" || !signInAddress.test(url) || agent.isWebviewChallengeScreen()) return false;
    // `find` gives back the address, not its domain: the page's own if it has a registrable
    // domain, otherwise the requested one.
    const site = [url, requestedUrl].find(extractRegistrableDomain);
    return site !== undefined && (isLocalDevUrl(url) || !isSignInRefused(agent, site));
  }

  async function findLogin(query: string) {
    const { projectName, companyName, companyEntityId } = agent.getActiveProjectIdentityLock();
    const entry = await getShellBridge()?.vaultGetCredentials?.({
      query, activeProjectName: projectName, activeCompanyName: companyName, activeCompanyEntityId: companyEntityId,
      liveWebviewUrl: agent.currentUrl, webContentsId: webContentsIdOf(agent.getActiveWebview()) ?? undefined, blindOnly: true,
    });
    return entry ?? null;
  }
}

function isReady(entry: VaultEntry & { originBlocked?: boolean }): boolean {
  // An entry without a type counts as a login. The user name must hold more than spaces.
  return !entry.originBlocked && (entry.entryType ?? "login") === "login" && !entry.needsPasswordUpdate
    && entry.username.trim() !== "" && (entry.hasPassword || Boolean(entry.password));
}
