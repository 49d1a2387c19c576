const signIn = /\/(?:log|sign)[-_]?in(?![a-z0-9])/i;
/** "/settings/auth" is no such page. */
const signInStart = /^(?:\/[a-z]{2}(?:-[a-z]{2})?)?\/(?:o?auth|sso|account[-_]?chooser|sessions?\/new)(?:\/|$)/i;
const localAddress = /https?:\/\/(?:localhost|127\.0\.0\.1|\[::1\])(?::\d+)?(?:\/[^\s)\]`"'<>,;*]*)?/gi;

export function isSignInAddress(address: string): boolean {
  return signIn.test(address);
}

/** Whether an app keeps there who hasn't signed in. */
export function isSignInPath(path: string): boolean {
  return isSignInAddress(path) || signInStart.test(path);
}

/** Addresses of servers on this computer that a text names. */
export function localAddressesIn(text: string): string[] {
  return (text.match(localAddress) ?? []).map(withoutPunctuation);
}

/** Paths that a text names, such as "/clients/new?tab=notes", if they begin with one of the words. */
export function appPathsIn(text: string, firstWords: readonly string[]): string[] {
  const path = new RegExp(`(?<=^|[\\s(\`"'])/(?:${firstWords.join("|")})(?![\\w-])(?:/[\\w.-]+)*(?:\\?[\\w=&%-]*)?`, "gi");
  return (text.match(path) ?? []).map(withoutPunctuation);
}

/** What ends the sentence, not the address. */
function withoutPunctuation(address: string): string {
  return address.replace(/[.,;:!?`)"']+$/, "");
}
