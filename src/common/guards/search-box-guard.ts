import { hostOf, parseWebAddress } from "../net/address.ts";
import type { BlockDecision } from "./block-decision.ts";

const searchHost = /^(?:www\.|m\.)?(?:google\.(?:com?\.)?[a-z]{2,3}|bing\.com|duckduckgo\.com)$/;
const searchPath = /^\/(?:$|webhp|search)/;
/** The first element of such a page is the search box. */
const searchLabel = /search|query|combobox|(?<!\d)1\b/i;

/** Search engines take an address in their box for the work of a robot: open it instead. */
export function checkRawUrlInSearchBox({
  currentUrl,
  textToType,
  targetLabel,
}: {
  currentUrl: string;
  textToType: string;
  targetLabel: string;
}): BlockDecision<{ urlToNavigate: string }> {
  const url = /^\s*(https?:\/\/\S+)/i.exec(textToType)?.[1];
  const page = parseWebAddress(currentUrl);
  if (!url || !page || !searchHost.test(hostOf(page))) return { blocked: false };
  if (!searchPath.test(page.pathname) && !searchLabel.test(targetLabel)) return { blocked: false };
  return {
    blocked: true,
    urlToNavigate: url,
    reason: `Blocked typing raw URL "${url}" into ${hostOf(page)} Search box (submitting URLs in Google/Bing/DuckDuckGo Search triggers CAPTCHA/sorry walls). Use <vyra_action>{"tool":"open_tab","url":"${url}"}</vyra_action> or <vyra_action>{"tool":"navigate","url":"${url}"}</vyra_action> directly instead.`,
  };
}
