/*
 * Signs in to a site, unless the page shows that somebody is signed in already. It first settles
 * the address and lets the agent come back from real Chrome to the docked tab. If that tab belongs
 * to the same accounts and needs no sign-in, the work ends there; otherwise the vault's sign-in
 * flow runs. Only when that flow gives null is the page asked once more who is signed in.
 */
import { hasSameAccounts } from "#common/net/public-site.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import { callInPage } from "../../page/script-methods.ts";
import { withPage, type ToolHandler, type ToolStep } from "../tool-step.ts";

export const login: ToolHandler = async (step) => {
  const { agent, action, signal, mayFillIn } = step;
  // The address named in the step comes first, then that of the docked tab left for Chrome, then
  // the current page.
  const url = actionText(action, "url").trim() || preservedAddress(step) || agent.currentUrl;
  const { returnedFromChrome } = await agent.maybeReturnFromChromeToDockedForTarget(url, "login");
  signal.throwIfAborted();
  // The tab that comes back may show any other site.
  if (returnedFromChrome && hasSameAccounts(agent.currentUrl, url)) {
    const page = await agent.readPageSnapshot();
    const fields = await callInPage(agent, hasSignInField, []);
    const account = await callInPage(agent, "readSignedIn", []);
    signal.throwIfAborted();
    // Both readings must succeed, with no field found and an account given as text. An empty text
    // counts too: signed in, but without a known name.
    if (fields.ok && !fields.value && account.ok && typeof account.value === "string") {
      const place = `preserved docked tab (${agent.currentUrl})`;
      agent.logActivity("return_to_docked_browser", `Returned from Real Chrome to ${place} which is already signed in`);
      return `✅ Returned cleanly from Real Google Chrome to ${place} — this tab is ALREADY signed in (no login form present). Inspect the form fields below and proceed to fill and save your settings!\n\n${page}`;
    }
  }
  const answer = await agent.performVaultLoginFlow({ ...action, url }, signal, { mayFillIn });
  // Any answer but null is final, also one that tells of a failure.
  if (answer !== null) return answer;
  const account = await callInPage(agent, "readSignedIn", []);
  signal.throwIfAborted();
  // The account's name is the page's own text, so it is escaped; an empty one is left out of the
  // sentence.
  return account.ok && typeof account.value === "string"
    ? withPage(step, `✅ This page is signed in already${account.value && `: "${escapeOutsideText(account.value)}"`}. Nothing had to be done.`)
    : {
        outcome: "failed",
        text: await withPage(step, "Unable to execute Vault login on this page. It shows no form to sign in with.\nSee below what it does show."),
        reason: "The page shows no form to sign in with.",
      };
};

/** The docked page that was left for real Chrome. Google's own pages are signed in to there. */
function preservedAddress({ agent, action, task }: ToolStep): string {
  const isGoogle = /google|cloud/i.test(actionText(action, "siteName"));
  // Without a saved state, the address is empty and the caller falls back to the current page.
  const { url = "", leftBy = null } = agent.chromeReturnDockedTabState ?? {};
  // What an earlier task has left may be any site.
  return isGoogle || (leftBy !== null && leftBy !== task) ? "" : url;
}

/** Runs in the page. */
function hasSignInField(): boolean {
  // One match is enough, and an email field alone counts, since some forms ask for the password
  // only on the next page.
  return document.querySelector(
    "input[type=password], input[autocomplete*=password], input[name*=email i], input[type=email]",
  ) !== null;
}
