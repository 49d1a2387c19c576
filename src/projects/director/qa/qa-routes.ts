import { withLocalScheme } from "#common/net/local-server.ts";
import { isSignInPath } from "#common/net/sign-in-address.ts";
import type { BridgeMessage } from "#common/operations/bridge-operations.ts";
import { appPathsIn, localAddressesIn, routesNamed } from "./app-paths.ts";

/** A page that was read during a check. */
export interface QaRouteVisit {
  requestedUrl: string;
  finalUrl: string;
  canonicalRoute: string;
  httpStatus: number;
  title: string;
  is404Page: boolean;
  unexpectedLoginRedirect: boolean;
  devOverlayErrorText?: string;
  consoleErrors: string[];
  failedHttp5xxCount: number;
  domCheckSummary?: string;
  visitedAt: number;
}

/** Work that shows in no page. Something else has to prove it. */
export interface PagelessWork {
  /** Texts to read; none where only a run tells. */
  documents: readonly string[];
  readDocuments: string[];
  /** The last program that was run for it. */
  lastRun: { command: string; hasPassed: boolean } | null;
}

/** A check of what a coding program has built or mended. */
export interface DirectorQaSession {
  signalId: string;
  signalTitle: string;
  milestoneId?: string | undefined;
  targetUrl: string;
  /** Canonical and sorted. */
  requiredRoutes: string[];
  visitedRoutes: QaRouteVisit[];
  startedAt: number;
  terminalVerdictEmitted: boolean;
  /** Only such a run ends in a verdict by itself. */
  isFixReadyQaSession: boolean;
  pageless: PagelessWork | null;
}

export interface FailedNetworkCall {
  url: string;
  status: number;
  method: string;
}

export interface QaVisitInput {
  /** "" when the page was there already. */
  requestedUrl: string;
  finalUrl: string;
  httpStatus?: number | undefined;
  title: string;
  is404Page: boolean;
  devOverlayErrorText: string;
  consoleErrors: readonly string[];
  failedNetworkCalls: readonly FailedNetworkCall[];
  domCheckSummary: string;
}

export interface QaSignal {
  signalId: string;
  signalTitle: string;
  milestoneId?: string | undefined;
  targetUrl: string;
  toldUrl?: string | undefined;
  targetRoutes?: readonly string[] | undefined;
  signalContent: string;
  /** True unless it says otherwise. */
  isFixReadyQaSession?: boolean;
  /** The documents of work that shows in no page. */
  pagelessDocuments?: readonly string[] | undefined;
}

/** Parameters that choose what a page shows; others change nothing that matters here. */
const viewParameters = new Set(["tab", "subtab", "view", "section", "panel", "screen", "step"]);
const valueInPath = /^(?::.+|\[.+\]|%7B.+%7D)$/i;
const checkedParts = ["dashboard", "admin", "field", "portal", "settings", "onboarding", "login"];

/** One spelling for each view of the app, on whatever server: "/clients?tab=notes". "" for no address. */
export function canonicalizeQaRoute(address: string): string {
  const written = withLocalScheme(address.trim());
  if (!written) return "";
  const path = written.startsWith("/") ? written : `/${written}`;
  const url = URL.parse(/^https?:\/\//i.test(written) ? written : `http://localhost${path}`);
  if (!url) return written.replace(/#.*$/s, "").replace(/\/+$/, "") || "/";
  const views = new Map<string, string>();
  for (const [name, value] of url.searchParams) {
    const key = name.trim().toLowerCase();
    if (viewParameters.has(key) && !views.has(key)) views.set(key, value.trim().toLowerCase());
  }
  const pairs = [...views].filter(([, value]) => value).map((pair) => pair.join("=")).sort();
  return (url.pathname.replace(/\/+$/, "") || "/") + (pairs.length > 0 ? `?${pairs.join("&")}` : "");
}

/** What has to be seen before the check can pass: the routes that the signal lists or names, else its address. */
export function collectRequiredQaRoutes({ targetUrl, toldUrl = "", targetRoutes = [], content }: {
  targetUrl: string;
  /** Where the signal says that the app is: its test may run elsewhere. */
  toldUrl?: string | undefined;
  targetRoutes?: readonly string[] | undefined;
  content: string;
}): string[] {
  const named = [...routesNamed(targetRoutes), ...pagesOfApp(localAddressesIn(content), { targetUrl, toldUrl }), ...appPathsIn(content, checkedParts)];
  const routes = new Set(named.map(canonicalizeQaRoute).filter((route) => route && !/^\/api\//i.test(route)));
  const target = canonicalizeQaRoute(targetUrl);
  if (target && !/^\/api\//i.test(target) && (routes.size === 0 || target !== "/")) routes.add(target);
  return [...routes].sort();
}

/** Reports also tell where the app's data come from, such as "http://localhost:8000/docs". */
function pagesOfApp(addresses: readonly string[], { targetUrl, toldUrl }: { targetUrl: string; toldUrl: string }): readonly string[] {
  const origins = [targetUrl, toldUrl].map((url) => URL.parse(withLocalScheme(url))?.origin);
  return toldUrl ? addresses.filter((address) => origins.includes(URL.parse(address)?.origin)) : addresses;
}

/** The check that a coding program's message asks for. */
export function qaSignalOf(message: BridgeMessage, { untitled, targetUrl }: { untitled: string; targetUrl: string }): QaSignal {
  return {
    signalId: message.id,
    signalTitle: message.title || untitled,
    milestoneId: message.milestoneId || message.targetMilestone,
    targetUrl,
    toldUrl: message.url,
    targetRoutes: message.targetRoutes,
    signalContent: message.content,
  };
}

export function createDirectorQaSession({ signalId, signalTitle, milestoneId, ...signal }: QaSignal): DirectorQaSession {
  const { targetUrl, toldUrl, targetRoutes, signalContent, isFixReadyQaSession = true, pagelessDocuments: documents } = signal;
  return {
    signalId, signalTitle, milestoneId, targetUrl, isFixReadyQaSession,
    requiredRoutes: documents ? [] : collectRequiredQaRoutes({ targetUrl, toldUrl, targetRoutes, content: signalContent }),
    pageless: documents ? { documents, readDocuments: [], lastRun: null } : null,
    visitedRoutes: [],
    startedAt: Date.now(),
    terminalVerdictEmitted: false,
  };
}

/** A page counts as it was read last. */
export function recordQaRouteVisit(session: DirectorQaSession, page: QaVisitInput): QaRouteVisit {
  const finalUrl = page.finalUrl.trim();
  const requestedUrl = page.requestedUrl.trim() || finalUrl;
  const finalRoute = canonicalizeQaRoute(finalUrl);
  const requestedRoute = canonicalizeQaRoute(requestedUrl);
  const isOwnCall = ({ url, status }: FailedNetworkCall) => status >= 400 && [finalRoute, requestedRoute].includes(canonicalizeQaRoute(url));
  const pageStatus = page.httpStatus && page.httpStatus > 0 ? page.httpStatus : 200;
  const routeStatus = page.failedNetworkCalls.find(isOwnCall)?.status ?? pageStatus;
  const isExpectedSignIn = [requestedRoute, ...session.requiredRoutes].some((route) => isSignInPath(pathIn(route)));
  const visit: QaRouteVisit = {
    requestedUrl,
    finalUrl,
    canonicalRoute: finalRoute || requestedRoute,
    httpStatus: page.is404Page && pageStatus < 400 ? 404 : routeStatus,
    title: page.title.trim(),
    is404Page: page.is404Page,
    unexpectedLoginRedirect: isSignInPath(pathIn(finalRoute)) && !isExpectedSignIn,
    ...(page.devOverlayErrorText.trim() && { devOverlayErrorText: page.devOverlayErrorText.trim() }),
    consoleErrors: [...page.consoleErrors],
    failedHttp5xxCount: page.failedNetworkCalls.filter(({ status }) => status >= 500).length,
    ...(page.domCheckSummary.trim() && { domCheckSummary: page.domCheckSummary.trim() }),
    visitedAt: Date.now(),
  };
  if (leadsOn(requestedRoute, finalRoute)) {
    session.requiredRoutes = [...new Set(session.requiredRoutes.map((route) => (route === requestedRoute ? finalRoute : route)))].sort();
  }
  const earlier = session.visitedRoutes.findIndex(({ canonicalRoute, unexpectedLoginRedirect }) =>
    canonicalRoute === visit.canonicalRoute && unexpectedLoginRedirect === visit.unexpectedLoginRedirect);
  if (earlier >= 0) session.visitedRoutes[earlier] = visit;
  else session.visitedRoutes.push(visit);
  return visit;
}

/**
 * Many apps lead on from an address that has no page of its own, such as "/", to the first one below it or to the one in the
 * visitor's language. Who has signed in already gets from the sign-in page into the app.
 */
function leadsOn(requestedRoute: string, finalRoute: string): boolean {
  const isBelow = finalRoute.startsWith(requestedRoute === "/" ? "/" : `${requestedRoute}/`);
  const [requested, final] = [requestedRoute, finalRoute].map((route) => route.replace(/^\/[a-z]{2}(?:-[a-z]{2})?(?=\/)/i, ""));
  const isLedOn = isBelow || final === requested || isSignInPath(pathIn(requestedRoute));
  return isLedOn && finalRoute !== requestedRoute && !isSignInPath(pathIn(finalRoute));
}

/** Whether a page that was seen is the one that the route means. Programs name it as "/orders/:id" or "/orders/[id]", too. */
export function standsFor(namedRoute: string, seenRoute: string): boolean {
  const [route, seen] = [withoutFileName(namedRoute), withoutFileName(seenRoute)];
  if (seen === route) return true;
  if (route.includes("?")) return false;
  const parts = pathIn(seen).split("/");
  const wanted = route.split("/");
  return parts.length === wanted.length && wanted.every((part, index) => part === parts[index] || valueInPath.test(part));
}

/** Many servers lead on from "/index.html" to "/", and from "/about.html" to "/about". */
function withoutFileName(route: string): string {
  return route.replace(/(?:\/index)?\.html?(?=\?|$)/i, "").replace(/^(?!\/)/, "/");
}

export function pathIn(route: string): string {
  return route.replace(/\?.*$/s, "");
}
