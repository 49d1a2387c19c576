import { checkNavigationBlocklist } from "#common/guards/navigation-blocklist.ts";
import { parseWebAddress } from "#common/net/address.ts";
import type { Outcome } from "#common/operations/operation-types.ts";

const reasons: Record<string, string> = {
  // A computer without a way to the internet often finds out no more than this.
  ERR_NAME_NOT_RESOLVED: "No site with this name was found. Check the name, and the connection to the internet.",
  ERR_NETWORK_CHANGED: "The connection to the internet has just changed. Open the page again.",
  ERR_INTERNET_DISCONNECTED: "There is no connection to the internet.",
  ERR_CONNECTION_REFUSED: "The site refused the connection.",
  ERR_CONNECTION_TIMED_OUT: "The site does not answer.",
  ERR_TIMED_OUT: "The site does not answer.",
  ERR_CONNECTION_RESET: "The site broke off the connection.",
  ERR_CONNECTION_CLOSED: "The site broke off the connection.",
  ERR_EMPTY_RESPONSE: "The site answered nothing.",
  ERR_ADDRESS_UNREACHABLE: "The site can't be reached from here.",
  ERR_TOO_MANY_REDIRECTS: "The site sends from one address to the next without end.",
  ERR_BLOCKED_BY_CLIENT: "While a project is tested on this computer, its live site stays closed here, so that no test reaches it. Open it again once the test is over.",
  ERR_ABORTED: "The page did not change: the site sent none, or another one was opened first.",
};

/** The address that a view opens for a text. */
export function readPageAddress(text: string): Outcome<{ url: string }> {
  if (/^\s*(?:about:blank)?\s*$/i.test(text)) return { ok: true, url: "about:blank" };
  const refusal = checkNavigationBlocklist(text);
  if (refusal) return { ok: false, error: refusal };
  const url = parseWebAddress(text)?.href;
  return url ? { ok: true, url } : { ok: false, error: `"${text.slice(0, 200)}" is no address of a web page.` };
}

/** Why a page could not be loaded, from the browser's own word for it, such as "net::ERR_TIMED_OUT", and the site's error, if it sent nothing else. */
export function explainFailure(url: string, browserError: string, httpStatus = 0): string {
  const code = browserError.replace("net::", "");
  if (code === "ERR_HTTP_RESPONSE_CODE_FAILURE" && httpStatus > 0) {
    const isMissing = httpStatus === 404 || httpStatus === 410;
    return `${isMissing ? "The site has no such page." : "The site answered with an error and no page."} (HTTP ${httpStatus})`;
  }
  const isCertificate = code.startsWith("ERR_CERT_") || code.startsWith("ERR_SSL_");
  const reason = reasons[code] ?? (isCertificate ? "The site can't prove that it is the one it claims to be." : "The page can't be opened.");
  return checkNavigationBlocklist(url) ?? (code ? `${reason} (${code})` : reason);
}
