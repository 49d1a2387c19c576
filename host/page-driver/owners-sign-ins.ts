import { setNewest } from "#common/keep-newest.ts";
import { publicSite } from "#common/net/public-site.ts";
import type { DevToolsSession } from "../browser/page-session.ts";
import { agentWorldName } from "./page-document.ts";

const bindingName = "daravorPasswordTyped";

const passwordListener = `addEventListener("input", (event) => {
  const [field] = event.composedPath();
  if (event.isTrusted && field instanceof HTMLInputElement && field.type === "password") ${bindingName}(location.href);
}, true);`;

const mostKept = 500;

/** A request that may sign somebody in: a form, or somebody whom another site sends back. */
interface Entering {
  url: string;
  isEntering: boolean;
}

/**
 * Tells of each site that may know the owner from now on, whoever signs in there: somebody types a password, or the site answers a form or a
 * way back from elsewhere with a cookie that no visitor has got before, and that is hidden from its pages. To be called for the page and each of its
 * frames.
 */
export function hearSignIns(session: DevToolsSession, tell: (url: string, hasTyped: boolean) => void): void {
  const requests = new Map<string, Entering>();
  /** By site, the names of the cookies that any visitor gets there. */
  const visitors = new Map<string, Set<string>>();
  session.on("Runtime.bindingCalled", ({ name, payload }) => {
    if (name === bindingName) tell(payload, true);
  });
  session.on("Network.requestWillBeSent", ({ requestId, request: { url, method }, documentURL, redirectResponse, type }) => {
    const isOwn = type === "Document" || publicSite(url) === publicSite(documentURL);
    const isSentBack = type === "Document" && redirectResponse !== undefined && publicSite(redirectResponse.url) !== publicSite(url) && visitors.has(publicSite(url));
    const hasEntered = redirectResponse !== undefined && requests.get(requestId)?.isEntering === true && publicSite(redirectResponse.url) === publicSite(url);
    if (isOwn) setNewest(requests, requestId, { url, isEntering: method === "POST" || isSentBack || hasEntered }, mostKept);
  });
  session.on("Network.responseReceivedExtraInfo", ({ requestId, headers }) => {
    const { url, isEntering } = requests.get(requestId) ?? {};
    if (!url) return;
    const site = publicSite(url);
    const known = visitors.get(site) ?? new Set();
    setNewest(visitors, site, known, mostKept);
    const names = hiddenCookiesIn(headers);
    if (isEntering && names.some((name) => !known.has(name))) tell(url, false);
    for (const name of names) known.add(name);
  });
  Promise.all([
    session.send("Runtime.enable"),
    session.send("Runtime.addBinding", { name: bindingName, executionContextName: agentWorldName }),
    session.send("Page.addScriptToEvaluateOnNewDocument", { source: passwordListener, worldName: agentWorldName, runImmediately: true }),
  ]).catch(() => {});
}

/** Those that the site takes away are empty. */
function hiddenCookiesIn(headers: Readonly<Record<string, string>>): string[] {
  const [, set = ""] = Object.entries(headers).find(([name]) => name.toLowerCase() === "set-cookie") ?? [];
  return set.split("\n").filter((cookie) => /;\s*httponly/i.test(cookie)).flatMap((cookie) => /^\s*([^=;]+)="?[^;"\s]/.exec(cookie)?.[1] ?? []);
}
