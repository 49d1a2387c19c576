import { hostOf, parseWebAddress } from "../net/address.ts";
import { isLocalServerUrl } from "../net/local-server.ts";
import { asRead } from "../text/as-read.ts";
import { phrasePattern } from "../text/phrase-pattern.ts";
import type { BlockDecision } from "./block-decision.ts";

interface AccountFacts {
  postLoginJustCompleted: boolean;
  currentUrl: string;
  /** "matched", "mismatch" or "unknown". */
  accountStatus?: string | undefined;
  viewMode: string;
  /** The e-mail addresses that the page shows as signed in. */
  detectedEmails: readonly string[];
  expectedEmail?: string | undefined;
}

/** Consoles in which work under the wrong account is hard to undo. */
const sensitiveHosts = [
  "console.cloud.google.com", "aistudio.google.com", "accounts.google.com", "dash.cloudflare.com", "dashboard.stripe.com",
  "github.com", "resend.com",
];

/** Whether to look up which account a page is signed in to before going on. */
export function needsAccountCheck(facts: AccountFacts): boolean {
  const { currentUrl, viewMode, detectedEmails, expectedEmail } = facts;
  if (facts.postLoginJustCompleted) return true;
  if (!currentUrl || /^(?:chrome-error|about|vyra-app):/i.test(currentUrl) || isLocalServerUrl(currentUrl)) return false;
  const status = statusOf(facts);
  const isMatched = status === "matched";
  return viewMode === "chrome"
    || status === "mismatch"
    || (isSensitiveConsole(currentUrl) && (!isMatched || detectedEmails.length === 0))
    || (Boolean(expectedEmail) && !isMatched);
}

const accountSwitch = phrasePattern(
  "switch", "sign(?:-|\\s*)(?:in|out)", "log(?:-|\\s*)(?:in|out)", "another account", "use another", "(?:choose|select) (?:an? )?account",
);
const change = phrasePattern(
  "create", "generate", "enable", "billing", "api\\s*key", "credentials", "project", "widget", "save", "submit", "reveal", "copy",
  "delete", "rotate", "add key", "new key", "restrict",
);

/** Keeps the agent from changing something under an account that isn't the one meant. */
export function checkAccountMismatchMutation(click: {
  accountStatus?: string | undefined;
  currentUrl: string;
  /** What the page calls the element that is about to be clicked. */
  targetLabel: string;
  expectedEmail?: string | undefined;
  detectedEmail?: string | undefined;
  matchedWrongCompany?: string | undefined;
}): BlockDecision {
  const { currentUrl, targetLabel, expectedEmail, detectedEmail, matchedWrongCompany } = click;
  if (statusOf(click) !== "mismatch" || !currentUrl || isLocalServerUrl(currentUrl)) return { blocked: false };
  const label = asRead(targetLabel);
  // An entry of an account list names an address.
  if (accountSwitch.test(label) || label.includes("@") || !change.test(label)) return { blocked: false };

  const expected = expectedEmail || "the requested project/company account";
  const found = detectedEmail || matchedWrongCompany || "wrong account";
  const reason = `[🚨 ACCOUNT MISMATCH MUTATION BLOCKED]: Active session on ${currentUrl} is signed into "${found}" instead of "${expected}". Blocked clicking "${targetLabel}". Switch accounts, sign into "${expected}", or read the page again to verify the right account BEFORE creating keys, projects, or billing changes!`;
  return { blocked: true, reason };
}

function statusOf({ accountStatus }: { accountStatus?: string | undefined }): string {
  return accountStatus?.trim().toLowerCase() || "unknown";
}

function isSensitiveConsole(url: string): boolean {
  const address = parseWebAddress(url);
  const host = address ? hostOf(address) : "";
  return sensitiveHosts.some((sensitive) => host === sensitive || host.endsWith(`.${sensitive}`));
}
