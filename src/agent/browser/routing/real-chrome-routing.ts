/*
 * Decides when browsing moves between the docked browser and the owner's real Chrome, and with
 * which account. One check looks for Google's refusal of a sign-in and asks for the move, a
 * builder makes the request that opens the page there, and another check says whether a later step
 * leads back. A formatter describes the profile in use to the model. The functions keep no state:
 * what they need comes in as arguments, and the caller acts on the answer.
 */
import { hostOf, parseWebAddress } from "#common/net/address.ts";
import { isLoopbackHost } from "#common/net/private-address.ts";
import { slugOf } from "#common/text/slug-of.ts";
import type { RoutedTab } from "./tab-choice.ts";

/**
 * Fits google.de, google.co.uk, google.com.au and their subdomains. The name needs the start or a
 * dot before it, so notgoogle.com doesn't fit.
 */
const googleHost = /(?:^|\.)(?:google\.(?:com?\.)?[a-z]{2,3}|gmail\.com)$/;

/** Whether a step leads back from the owner's real Chrome into the docked browser. Google's pages stay in Chrome. */
export function shouldReturnToDockedBrowser({
  viewMode,
  targetUrl,
  preservedDockedUrl,
  toolName,
  explicitBrowser,
  hasOpenChromeTabOnTargetOrigin,
  isLeftByOtherChat = false,
}: {
  viewMode: string;
  targetUrl: string;
  /** What the docked browser showed when it was left. */
  preservedDockedUrl: string;
  toolName: string;
  explicitBrowser?: string;
  hasOpenChromeTabOnTargetOrigin: boolean;
  /** That chat's task went to Chrome, and nobody wants this one's there. */
  isLeftByOtherChat?: boolean;
}): boolean {
  if (viewMode !== "chrome") return false;
  const target = webPage(targetUrl);
  const docked = webPage(preservedDockedUrl);
  const isGoogle = isGooglePage(targetUrl);
  const tool = toolName.toLowerCase();
  // Asking for the headed browser outweighs a wish for Chrome, so this has to come before
  // explicitBrowser is read.
  if (tool === "open_headed_browser" || tool === "switch_to_headed") return !isGoogle;
  // A page on this computer is shown docked even when Chrome was named or has it open.
  if (target && isLoopbackHost(hostOf(target))) return true;
  if (explicitBrowser === "chrome" || hasOpenChromeTabOnTargetOrigin) return false;
  const wasThere = target !== null && target.origin === docked?.origin;
  // The target of switch_tab may be a word instead of an address. It leads back too, while an
  // empty target gives no reason to.
  return !isGoogle && (wasThere || isLeftByOtherChat || (tool === "switch_tab" && targetUrl.trim() !== ""));
}

export type WebviewRefusal =
  | { shouldEscalate: false; keepDockedChallenge: boolean }
  | { shouldEscalate: true; keepDockedChallenge: false; reason: string };

/** Steps of a sign-in that work in the docked page as well. */
const dockedChallenge = new RegExp(
  "/signin/(?:v\\d/)?challenge|/challenge/(?:pwd|ipp|totp|az|dp|sk|selection)|verify (?:it['’]?s you|your identity)|2-step verification|"
    + "enter (?:the|your) (?:verification )?code|check your phone|confirm your recovery",
  "i",
);
const refusalPhrase = new RegExp(
  "this browser or app may not be secure|disallowed_useragent|couldn['’]?t sign you in|try using a different browser|"
    + "(?:this|your) browser (?:is not|isn['’]?t|is no longer) supported|doesn['’]?t comply with google['’]?s .{0,40}policy",
  "i",
);
/** Pages of mails, documents, search results and help, where anybody may write such a phrase. */
const othersWords = /^(?:mail|chat|groups|docs|drive|sites|keep|calendar|support|developers|cloud)\.google\.com\/|^(?:www\.)?google\.[a-z.]+\/search/;

/** Google lets nobody sign in through an embedded browser: then the task has to go on in real Chrome. */
export function checkGoogleWebviewRefusal({
  url,
  title,
  bodyText,
  activeAlerts,
}: {
  url: string;
  title: string;
  bodyText: string;
  activeAlerts: readonly string[];
}): WebviewRefusal {
  const pageText = [title, activeAlerts.join(" "), bodyText].join("\n");
  // Looked for on pages of any site, before the Google check, so the flag can be true where no
  // refusal was possible.
  const keepDockedChallenge = dockedChallenge.test(url) || dockedChallenge.test(pageText);
  const page = webPage(url);
  // A challenge wins over a refusal phrase on the same page, since moving away would break off a
  // sign-in that can go on here.
  if (!page || !isGooglePage(url) || keepDockedChallenge) return { shouldEscalate: false, keepDockedChallenge };

  const host = hostOf(page);
  const path = page.pathname.toLowerCase();
  // Host and path decide whether the page's words count. A mail on mail.google.com that quotes a
  // refusal is passed over, but the address is still checked below.
  const phrase = othersWords.test(host + path) ? undefined : refusalPhrase.exec(pageText)?.[0];
  // These refusals are known by address alone: /sorry on Google's main host, or an accounts path
  // such as /v3/signin/rejected.
  const isRejected = (/^(?:(?:www|ipv[46])\.)?google\.[a-z.]+$/.test(host) && path.startsWith("/sorry"))
    || (host === "accounts.google.com" && /rejected|unsupported|signin\/error/.test(path));
  if (!phrase && !isRejected) return { shouldEscalate: false, keepDockedChallenge };
  const reason = phrase
    ? `Google embedded-webview refusal detected ("${phrase}") on ${host}`
    : `Google security/rejection wall detected on ${host}${path}`;
  return { shouldEscalate: true, keepDockedChallenge, reason };
}

export interface RealChromeOpenRequest {
  userInitiated: true;
  targetUrl: string;
  accountEmail?: string;
  partition?: string;
}

/** Opens in real Chrome what the docked browser shows, in the profile of the same account. */
export function buildRealChromeOpenRequest({
  tabs,
  activeTabId,
  currentUrl,
  knownAccountByPartition,
  fallbackAccountEmail,
}: {
  tabs: readonly RoutedTab[];
  activeTabId: string;
  currentUrl: string;
  knownAccountByPartition: ReadonlyMap<string, string> | Readonly<Record<string, string>>;
  fallbackAccountEmail?: string;
}): RealChromeOpenRequest {
  // An unknown id falls back to the first tab. With no tabs at all, the target comes from
  // currentUrl or is the search page.
  const active = tabs.find(({ id }) => id === activeTabId) ?? tabs[0];
  const partition = active?.partition;
  const known = new Map(knownAccountByPartition instanceof Map ? knownAccountByPartition : Object.entries(knownAccountByPartition));
  const accountsOf = (tab?: RoutedTab) => [tab?.expectedAccount, tab?.signedInAccount];
  // The order is the preference: the account expected in the tab, the one signed in there, then
  // the one known for its partition.
  const accounts = [...accountsOf(active), known.get(partition ?? "")];
  // A partition made for one account is no other's.
  if (!partition?.startsWith("persist:acct_")) accounts.push(...tabs.flatMap(accountsOf), fallbackAccountEmail);
  const accountEmail = accounts.find((account) => account?.includes("@"))?.trim().toLowerCase();
  return {
    userInitiated: true,
    targetUrl: active?.url || currentUrl || "https://www.google.com/",
    ...(accountEmail && { accountEmail }),
    ...(partition && { partition }),
  };
}

const billingGate = /set up billing|enable billing|billing account required|upgrade plan|payment method required/i;

/** Tells the model as whom it works in real Chrome. */
export function formatRealChromeProfileContext({
  profileAccountEmail = "",
  detectedEmails,
  expectedEmail,
  accountStatus,
  pageText,
}: {
  profileAccountEmail?: string;
  detectedEmails: readonly string[];
  expectedEmail?: string;
  accountStatus?: string;
  pageText: string;
}): string {
  const folder = profileAccountEmail
    ? `chrome-profiles/${slugOf(profileAccountEmail)}`
    : "chrome-profile";
  const signedIn = detectedEmails.join(", ") || "none (sign-in required or check avatar)";
  const expected = expectedEmail || profileAccountEmail || "not pinned";
  const profile = `[🌐 ACTIVE REAL CHROME PROFILE]: ProfileDir="${folder}" | Signed-In Account on Page="${signedIn}" | Expected Account="${expected}" | Account Status="${(accountStatus || "unknown").toUpperCase()}"`;
  // The phrases may stand anywhere in the page text, in capitals or not. One of them is enough to
  // add the second line.
  if (!billingGate.test(pageText)) return profile;
  return `${profile}\n[💳 BILLING / PAID ACCOUNT CHECK]: This page shows a billing/plan gate on the currently signed-in account. If a paid API key should reuse an existing funded/billing account, switch Real Chrome to that funded account profile via open_real_chrome(accountEmail); otherwise if this key should stand alone under the project/company account, confirm setup or ask_user.`;
}

export function isGooglePage(url: string): boolean {
  const page = webPage(url);
  return page !== null && googleHost.test(hostOf(page));
}

/**
 * Asks for http: or https: at the start, so about:blank, a bare word or an empty address gives
 * null without reaching the parser.
 */
function webPage(url: string): URL | null {
  return /^\s*https?:/i.test(url) ? parseWebAddress(url) : null;
}
