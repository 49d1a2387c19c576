/*
 * Decides whether a bug report may be filed for the page it concerns. The page's host is compared
 * with local addresses and the hosts of the owner's project, and the title, content and console
 * errors are searched for signs of a refusal, such as a missing permission or a human check. A
 * report on an outside page is blocked on such a sign, or whenever director QA is off. Other
 * reports pass with director QA on or for a coding or director task. The reason of a block is an
 * instruction to the agent.
 */
import type { BlockDecision } from "#common/guards/block-decision.ts";
import { siteNamed } from "#common/net/address.ts";
import { isHumanCheck } from "#common/net/challenge-wall.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { isLocalOrInternalUrl } from "./account-addresses.ts";

interface BugReport {
  url?: string;
  /** Where the owner's project runs. */
  projectTargetUrl?: string;
  projectLiveUrl?: string;
  title?: string;
  content?: string;
  consoleErrors?: readonly string[];
  directorQaEnabled?: boolean;
  isCodingOrDirectorTask?: boolean;
}

const portalBlock = phrasePattern(
  "caller does not have permission", "permission denied", "missing_permissions", "insufficient permission", "unauthorized", "forbidden",
  "403", "401", "two[-\\s]?factor", "2fa", "passkey", "captcha", "billing activation", "billing account",
  "billing required", "project selection", "wrong account", "wrong profile", "modal interaction stalled", "2-click same-button",
);
const askUser = '<vyra_action>{"tool":"ask_user","question":"..."}</vyra_action>';

/** Keeps what an outside site refuses from being reported as a bug of the owner's own code. */
export function checkThirdPartyPortalGuard(report: BugReport): BlockDecision {
  const { url = "", title = "", content = "", consoleErrors = [], directorQaEnabled, isCodingOrDirectorTask } = report;
  const host = siteNamed(url ?? "");
  const ownHosts = [report.projectTargetUrl, report.projectLiveUrl].map((address = "") => siteNamed(address)).filter(Boolean);
  // A report without a usable address counts as the owner's own page and goes on to the second
  // check. The dot lets shop.test cover app.shop.test but not myshop.test.
  const isOwnPage = !host || isLocalOrInternalUrl(url) || ownHosts.some((own) => host === own || host.endsWith(`.${own}`));
  const told = [title, content, ...consoleErrors].join("\n");
  const isPortalBlock = portalBlock.test(told) || isHumanCheck(told);

  // With director QA on, an outside page without a sign of refusal gets past this block and is let
  // through below.
  if (!isOwnPage && (isPortalBlock || !directorQaEnabled)) {
    const cause = isPortalBlock
      ? "account permission / billing / 2FA / modal interaction issue"
      : "not your local/production project codebase";
    const reason = `[🛡️ THIRD-PARTY PORTAL GUARD — DO NOT FILE IDE BUG REPORT]: "${host}" is an external third-party portal (${cause}). Do NOT call send_bug_report for external portal blocks! Instead: verify [ACTIVE TAB PROFILE] matches the required login email (open/switch to an isolated profile tab if signed into the wrong account), or pause with ${askUser} so the user can complete sign-in, permissions, billing, or 2FA once.`;
    return { blocked: true, reason };
  }
  if (directorQaEnabled || isCodingOrDirectorTask) return { blocked: false };
  const reason = `[🛡️ NON-DIRECTOR TASK GUARD — USE ask_user INSTEAD OF send_bug_report]: Director QA mode is OFF and this is not a Director QA or codebase debugging task. Pause and report the blocker directly to the user with ${askUser} instead of filing an Zerudoravoz bug_report.`;
  return { blocked: true, reason };
}
