import { hostOf } from "#common/net/address.ts";
import { isPrivateNetworkHost } from "./private-network-host.ts";
import { canonicalizeRoutePath } from "./route-paths.ts";

/** Work on an app under development, and which of its pages it is about. */
export interface LocalhostTask {
  isLocalhostTask: boolean;
  origin: string;
  canonicalRoutes: string[];
  /** Names the same pages by the same text; "" for any other task. */
  routeSetKey: string;
}

/** With a port, the scheme may be missing: "localhost:3000/admin". */
const localAddress = /(?:https?:\/\/(?:localhost|127\.0\.0\.1|\[::1\])(?::\d+)?|(?<![\w.@/:-])(?:localhost|127\.0\.0\.1):\d+)(?![\w@-]|\.\w)(?:\/[^\s`)\]"'<>,;*]*)?/gi;
const routeMention =
  /(?<=^|[\s(`'"])\/(?:dashboard|admin|field|portal|settings|onboarding)\b(?:\/[\w.-]+)*(?:\?[\w=&%-]+)?/gi;
const sentenceEnd = /[.,;:!?]+$/;

export function detectLocalhostTask({ userPrompt, currentUrl }: { userPrompt: string; currentUrl: string }): LocalhostTask {
  const addresses = (userPrompt.match(localAddress) ?? []).map((address) => address.replace(sentenceEnd, "").replace(/^(?!https?:)/i, "http://"));
  const page = localPage(currentUrl);
  if (addresses.length === 0 && !page) return { isLocalhostTask: false, origin: "", canonicalRoutes: [], routeSetKey: "" };

  const mentions = (userPrompt.match(routeMention) ?? []).map((route) => route.replace(sentenceEnd, ""));
  const named = [...addresses, ...mentions];
  const routes = named.length > 0 || !page ? named : [page.href];
  const canonicalRoutes = [...new Set(routes.map(canonicalizeRoutePath))].toSorted();
  const origin = originOf(addresses[0]) ?? page?.origin ?? "http://localhost";
  return { isLocalhostTask: true, origin, canonicalRoutes, routeSetKey: `${origin}::${canonicalRoutes.join("|")}` };
}

function localPage(address: string): URL | null {
  if (!/^https?:\/\//i.test(address) || !URL.canParse(address)) return null;
  const page = new URL(address);
  return isPrivateNetworkHost(hostOf(page)) ? page : null;
}

/** None for a port that can't be. */
function originOf(address = ""): string | undefined {
  return URL.canParse(address) ? new URL(address).origin : undefined;
}
