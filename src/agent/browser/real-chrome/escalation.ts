import { parseWebAddress } from "#common/net/address.ts";
import { pathOf } from "#common/net/comparable-address.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { findLastChromeAccount } from "../accounts/owners-accounts.ts";
import { evaluateSignedInAccountStatus } from "../accounts/signed-in-account.ts";
import { describePage } from "../context/open-tabs.ts";
import type { WritableAgent } from "../core/contract.ts";
import { callInPage } from "../page/script-methods.ts";
import {
  buildRealChromeOpenRequest, checkGoogleWebviewRefusal, formatRealChromeProfileContext, isGooglePage,
} from "../routing/real-chrome-routing.ts";
import { refreshRealChrome } from "./chrome-mirror.ts";
import type { RealChromeFields, RealChromeMethods } from "./real-chrome-contract.ts";

type EscalationMethods = Pick<
  RealChromeMethods,
  "escalateToRealChromeSession" | "continueRefusedPageInRealChrome" | "describeRealChromeProfile" | "markChromeErrorDetected"
>;

/** Takes a task that the docked browser can't do into the owner's real Chrome. */
export function makeEscalationMethods(agent: WritableAgent<RealChromeFields>): EscalationMethods {
  return {
    async escalateToRealChromeSession({ url, reason, accountEmail: wanted, signal }) {
      const accountEmail = agent.resolvePreferredChromeAccountEmail(wanted, undefined, url);
      const lastAccount = agent.lastChromeAccountEmail;
      if (accountEmail) agent.rememberChromeAccountForTab(accountEmail);
      const profile = accountEmail && `chrome-profiles/${accountEmail.replace(/[^a-z0-9]+/g, "_")}`;
      const isInChrome = await refreshRealChrome(agent);
      // The owner may have brought another account's tab to the front since.
      const accountInFront = agent.realChromeActiveProfileEmail;
      const isSameProfile = !accountEmail || accountEmail === accountInFront || (!accountInFront && !lastAccount);

      if (isInChrome && isSameProfile) {
        // A window that a page has opened to write in it bears the address of that page.
        const shown = await callInPage(agent, () => document.body !== null, []);
        if (isAt(agent.currentUrl, url) && !(shown.ok && shown.value === false)) {
          await agent.waitForDomSettle(120, 40);
          return describe([
            "ℹ️ **[REAL GOOGLE CHROME ALREADY ACTIVE ON MATCHING ORIGIN/PROFILE — NO RESPAWN NEEDED]**",
            `• URL: ${agent.currentUrl} | Profile: ${profile || "active chrome-profile"}`,
          ]);
        }
        const { ok } = await agent.navigateInRealChrome(url, accountEmail, signal);
        if (signal?.aborted) return null;
        if (ok) {
          return describe([
            `🚀 **[REAL GOOGLE CHROME NAVIGATED IN EXISTING PROFILE — ${reason}]**`,
            `• Active real Chrome profile: ${profile || "default chrome-profile"}`,
            `• Navigated existing Chrome window to: ${agent.currentUrl}`,
          ]);
        }
      }

      agent.showWork({ status: `Opening Real Google Chrome (chrome.exe) for ${url}...` });
      if (!(await agent.openRealChromeTab(url, accountEmail, signal))) return null;
      await agent.waitForRealChromeIdle();
      const preserved = agent.chromeReturnDockedTabState;
      const forAccount = accountEmail && ` [Profile: ${accountEmail}]`;
      agent.logActivity(
        "open_real_chrome",
        `Escalated to Real Google Chrome (chrome.exe)${forAccount} — ${reason} (docked tab preserved: ${preserved?.url})`,
        { url },
      );
      return describe([
        `🚀 **[REAL GOOGLE CHROME HANDOFF ACTIVE — ${reason}]**`,
        `• Active real Chrome profile: ${profile || "default chrome-profile"}`,
        `• Preserved docked tab: "${escapeOutsideText(preserved?.title ?? "")}" (${preserved?.url}) — stays untouched while Chrome runs.`,
        '• Navigate/click/copy key(s) cleanly here. If Chrome asks you to sign into Google once for this isolated profile, pause via ask_user so the human can sign in. Once the key is captured/copied, call <vyra_action>{"tool":"return_to_docked_browser"}</vyra_action>!',
      ]);
    },

    async continueRefusedPageInRealChrome(signal) {
      if (agent.viewMode === "chrome" || !isGooglePage(agent.currentUrl)) return null;
      const page = await callInPage(agent, () => {
        return { url: location.href, title: document.title, bodyText: document.body?.innerText.slice(0, 20_000) ?? "", activeAlerts: [] };
      }, []);
      if (!page.ok || !page.value || signal.aborted) return null;
      const refusal = checkGoogleWebviewRefusal(page.value);
      if (!refusal.shouldEscalate) return null;
      // Another company's tabs tell of accounts that aren't this one's.
      const company = agent.tabs.find(({ id }) => id === agent.activeTabId)?.companyEntityId;
      const { targetUrl, accountEmail } = buildRealChromeOpenRequest({
        tabs: agent.tabs.filter(({ companyEntityId }) => companyEntityId === company),
        activeTabId: agent.activeTabId,
        currentUrl: agent.currentUrl,
        knownAccountByPartition: agent.accountEmailByPartition,
        fallbackAccountEmail: findLastChromeAccount(agent),
      });
      return agent.escalateToRealChromeSession({ url: targetUrl, reason: refusal.reason, accountEmail, signal });
    },

    describeRealChromeProfile({ title, text, accountSignals }) {
      if (agent.viewMode !== "chrome") return "";
      const profileAccountEmail = agent.realChromeActiveProfileEmail;
      const expectedEmails = profileAccountEmail ? [profileAccountEmail] : [];
      const { detectedEmails, status } = evaluateSignedInAccountStatus({
        detectedSignals: accountSignals, pageTitle: title, expectedEmails,
      });
      const profile = formatRealChromeProfileContext({ profileAccountEmail, detectedEmails, accountStatus: status, pageText: text });
      return agent.realChromeTabs.length > 1 ? `${profile}\n${listTabs()}` : profile;
    },

    markChromeErrorDetected({ tabId, url, title, targetUrl }) {
      const id = tabId ?? agent.activeTabId;
      const address = agent.tabs.find((tab) => tab.id === id)?.url || agent.currentUrl;
      agent.lastChromeErrorState = {
        tabId: id,
        url: url || "chrome-error://chromewebdata/",
        title: title || targetUrl || "Page unreachable",
        targetUrl: targetUrl || address,
        detectedAt: Date.now(),
      };
    },
  };

  function listTabs(): string {
    const tabs = agent.realChromeTabs.map(({ title, url, accountEmail, isActive }) => {
      return `${describePage(title, url)}${accountEmail && ` (${accountEmail})`}${isActive ? " [ACTIVE]" : ""}`;
    });
    return `[🗂️ REAL CHROME TABS (${tabs.length}) — switch_tab takes words of a title or address]: ${tabs.join(" | ")}`;
  }

  async function describe(lines: string[]): Promise<string> {
    return [...lines, "", await agent.readPageSnapshot()].join("\n");
  }
}

/** The site's start page is wherever somebody on the site is. */
function isAt(currentUrl: string, targetUrl: string): boolean {
  const current = parseWebAddress(currentUrl);
  const target = parseWebAddress(targetUrl);
  if (!current || !target || current.origin !== target.origin) return false;
  const isSamePage = pathOf(target) === pathOf(current) && (!target.search || target.search === current.search);
  return isSamePage || (pathOf(target) === "/" && !target.search);
}
