import { hostOf, parseWebAddress } from "./address.ts";

const signIn = /\/(?:log|sign)[-_]?in(?![a-z0-9])/i;
/** "/settings/auth" is no such page. */
const signInStart = /^(?:\/[a-z]{2}(?:-[a-z]{2})?)?\/(?:o?auth|sso|account[-_]?chooser|sessions?\/new)(?:\/|$)/i;

export function isSignInAddress(address: string): boolean {
  return signIn.test(address);
}

/** Whether a site or an app keeps there who hasn't signed in. */
export function isSignInPath(path: string): boolean {
  return isSignInAddress(path) || signInStart.test(path);
}

/** Many sites sign in on a host of its own, such as "accounts.google.com". */
export function isSignInPage(address: string): boolean {
  const page = parseWebAddress(address);
  return page !== null && (isSignInPath(page.pathname) || /^(?:accounts|auth|login|sign-?in|sso)\./.test(hostOf(page)));
}
