import { searchHomeAddress } from "#common/net/web-search.ts";

const accountHost = "accounts.google.com";
const geminiApp = "https://gemini.google.com/app";
/** Google's own pages name the account by its place among those that are signed in: /u/0, /u/1. */
const accountSegments = /\/u\/\d+(?=\/|$)/g;
const otherAccountSegment = /\/u\/[1-9]\d*(?=\/|$)/;

/** `url` is the page in front, "" for none: there Google returns to, as whichever account is chosen. */
export function accountChooserAddress(url: string): string {
  return accountPage("AccountChooser", continueAddress(url));
}

export function addAccountAddress(url: string): string {
  return accountPage("AddSession", accountChooserAddress(url));
}

export function signInAgainAddress(url: string): string {
  return accountPage("Logout", accountPage("ServiceLogin", continueAddress(url)));
}

/** The page as the other one of the first two accounts. */
export function otherAccountAddress(url: string): string {
  const parsed = URL.parse(url);
  const address = parsed && parsed.hostname !== accountHost ? parsed : new URL(geminiApp);
  const isSecond = otherAccountSegment.test(address.pathname) || /^[1-9]\d*$/.test(address.searchParams.get("authuser") ?? "");
  address.pathname = withoutAccount(address.pathname);
  address.searchParams.set("authuser", isSecond ? "0" : "1");
  return address.href;
}

/** Where somebody signs in who may not have been anywhere yet. */
export function firstSignInAddress(url: string): string {
  const isPage = /^https?:/i.test(url) && !isOnAccountHost(url);
  return accountPage("AccountChooser", isPage ? continueAddress(url) : searchHomeAddress);
}

function accountPage(page: string, next: string): string {
  return `https://${accountHost}/${page}?hl=en&continue=${encodeURIComponent(next)}`;
}

function continueAddress(url: string): string {
  if (!url || isOnAccountHost(url)) return geminiApp;
  const address = URL.parse(url);
  if (!address) return url.replace(accountSegments, "");
  address.pathname = withoutAccount(address.pathname);
  address.searchParams.delete("authuser");
  return address.href;
}

function withoutAccount(path: string): string {
  return path.replace(accountSegments, "") || "/";
}

function isOnAccountHost(url: string): boolean {
  return URL.parse(url)?.hostname === accountHost;
}
