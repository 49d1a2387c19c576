/*
 * Works out which test and live server a project has, tells which of them an address belongs to,
 * and moves a page's address from one to the other. The pair of servers is put together from the
 * project's own fields, a typed fallback and the stored defaults, and the classifying and
 * rewriting functions take that pair as an argument. A rewrite first classifies the address, then
 * lets the stage and the owner's words choose the direction. Apart from the stored defaults, read
 * when the caller passes none, no state is involved.
 */
import { wishPattern } from "#common/guards/owner/owners-speech.ts";
import { hostOf, parseTypedSite, parseWebAddress, siteNamed } from "#common/net/address.ts";
import { isLocalServerUrl } from "#common/net/local-server.ts";
import { isPrivateHost } from "#common/net/private-address.ts";
import type { SyncedProjectInfo } from "#common/operations/bridge-operations.ts";
import { phraseSource } from "#common/text/phrase-pattern.ts";
import { withProtocol } from "#settings/provider-address.ts";
import type { DirectorStage } from "../report/director-record.ts";
import { directorServerDefaults, usualTestServerUrl } from "./server-defaults.ts";

/** Neither ends in a slash. */
export interface ServerTargets {
  /** Where every build is checked, and where tests may write. */
  testServerUrl: string;
  /** "" for none. */
  liveServerUrl: string;
}

/**
 * "external" also covers an address that names no site. Such addresses are never rewritten.
 */
export type ServerEnvironment = "test_server" | "live_server" | "external";
export type ProjectServers = Partial<Pick<SyncedProjectInfo, "projectName" | "testServerUrl" | "targetUrl" | "liveServerUrl">>;

/**
 * At most one of the two flags is true. When both are false, the effective address is the
 * requested one, untouched.
 */
interface StageUrlRewrite {
  effectiveUrl: string;
  rewrittenFromLiveToTest: boolean;
  rewrittenFromTestToLive: boolean;
  /** Of the effective address. */
  environment: ServerEnvironment;
}

/** Not the live chat */
const liveSite = "(?:my |our |the )?(?:(?:live|production) (?:app|page|server|shop|site|store|version|website)|(?:live|production|prod)(?=\\W*$|[.,;!?]| (?:and|if|now|please|too|whether)(?!\\w)))";
/**
 * Either the verb stands right before the site, as in "check the live site", or up to 60
 * characters of the same sentence lie between the verb and "on", "in" or "against", as in "does
 * the cart work on live".
 */
const liveCheck = wishPattern(
  `(?:check|go to|look at|open|test|visit) ${liveSite}`, `(?:audit|check|look|qa|see|tests?|verify|work)\\b[^.!?\\n]{0,60} (?:against|in|on) ${liveSite}`,
  "on (?:the )?production (?:server|site)", "live_deploy_ready",
);
/**
 * At most 40 characters may lie between the refusal and the site, with no sentence end among them,
 * so "Don't worry. Test the live website" isn't taken for a refusal.
 */
const noLiveCheck = new RegExp(`(?<!\\w)(?:not|never|don['’]?t|stop)(?!\\w)[^.!?\\n]{0,40}${phraseSource(liveSite)}`, "i");

export function resolveProjectServerTargets(
  project: ProjectServers | null | undefined,
  fallbackTargetUrl = "",
  defaults = directorServerDefaults.getState(),
): ServerTargets {
  const target = serverNamed(project?.targetUrl) || serverNamed(fallbackTargetUrl);
  const word = defaults.namedProjectWord.trim().toLowerCase();
  // The check for "" matters: each string includes the empty one, so an emptied word would hand
  // the named project's servers to all projects.
  const isNamed = word !== "" && (project?.projectName ?? "").toLowerCase().includes(word);
  const testServerUrl = serverNamed(project?.testServerUrl)
    || (isOwnServer(target) && target)
    || (isNamed && defaults.namedProjectTestServerUrl.trim())
    || defaults.fallbackTestServerUrl.trim()
    || usualTestServerUrl;
  // Unlike the test server this may end as "", which later stops any rewriting.
  const liveServerUrl = serverNamed(project?.liveServerUrl)
    || (!isOwnServer(target) && target)
    || (isNamed && defaults.namedProjectLiveServerUrl.trim())
    || "";
  return { testServerUrl: withoutLastSlashes(testServerUrl), liveServerUrl: withoutLastSlashes(liveServerUrl) };
}

/** The address of an app as owners write it: "tea.example", "5173". "" for what names none. */
export function serverNamed(typed = ""): string {
  // The colon goes first so that ":5173" reads like "5173".
  const address = typed.trim().replace(/^:/, "");
  // Development servers tell that they listen everywhere.
  return parseTypedSite(address) ? withProtocol(address).replace(/^(https?:\/\/)0\.0\.0\.0(?=[:/]|$)/i, "$1localhost") : "";
}

/** On this machine, or where only his own network reaches it: nobody has his live site there. */
function isOwnServer(address: string): boolean {
  const parsed = parseWebAddress(address);
  return isLocalServerUrl(address) || (parsed !== null && isPrivateHost(hostOf(parsed)));
}

/**
 * The order decides. Local addresses count as the test server whatever their port, then name and
 * port must both match, and only then is the live site tried, by name alone and with its
 * subdomains. A test server on another port of the live host is thus told apart from it.
 */
export function classifyServerEnvironment(address: string, { testServerUrl, liveServerUrl }: ServerTargets): ServerEnvironment {
  if (isLocalServerUrl(address)) return "test_server";
  const site = siteNamed(address);
  if (!site) return "external";
  if (site === siteNamed(testServerUrl) && portOf(address) === portOf(testServerUrl)) return "test_server";
  const liveSiteName = siteNamed(liveServerUrl);
  return liveSiteName && (site === liveSiteName || site.endsWith(`.${liveSiteName}`)) ? "live_server" : "external";
}

/**
 * A refusal outweighs a wish in the same text: "Test the live site, but don't open the live shop"
 * gives false.
 */
export function wantsLiveServerCheck(ownersText: string): boolean {
  return !noLiveCheck.test(ownersText) && liveCheck.test(ownersText);
}

/** The same page on the server that the stage of the work, or the owner's words, ask for. */
export function rewriteUrlForDirectorStage({ requestedUrl, activeStage, targets, userPrompt }: {
  requestedUrl: string;
  activeStage: DirectorStage;
  targets: ServerTargets;
  userPrompt: string;
}): StageUrlRewrite {
  const { testServerUrl, liveServerUrl } = targets;
  const environment = classifyServerEnvironment(requestedUrl, targets);
  const unchanged = { effectiveUrl: requestedUrl, rewrittenFromLiveToTest: false, rewrittenFromTestToLive: false, environment };
  // Without both servers there is nowhere to move to, so the address stays even where the stage
  // asks for the other one.
  if (!requestedUrl.trim() || !testServerUrl || !liveServerUrl) return unchanged;

  // "live_verified_complete" is left out here and excluded again below: in that stage neither kind
  // of address moves, unless the owner's words ask for the live site.
  const isForLive = activeStage === "live_verify_qa" || wantsLiveServerCheck(userPrompt);
  if (isForLive && environment === "test_server") {
    const effectiveUrl = moveToServer(requestedUrl, liveServerUrl);
    // An empty result means that an address couldn't be read; the flow then falls through to the
    // unchanged one.
    if (effectiveUrl) return { ...unchanged, effectiveUrl, rewrittenFromTestToLive: true, environment: "live_server" };
  }
  if (!isForLive && activeStage !== "live_verified_complete" && environment === "live_server") {
    const effectiveUrl = moveToServer(requestedUrl, testServerUrl);
    if (effectiveUrl) return { ...unchanged, effectiveUrl, rewrittenFromLiveToTest: true, environment: "test_server" };
  }
  return unchanged;
}

/** The address on another server; "" when one of them can't be read. */
export function moveToServer(address: string, serverUrl: string): string {
  const page = parseWebAddress(address);
  const server = parseWebAddress(serverUrl);
  return page && server ? server.origin + page.pathname + page.search + page.hash : "";
}

/** The site that the project is known by; "" while it is on this computer alone. */
export function getCanonicalProjectDomain(project: ProjectServers | null): string {
  const target = project?.targetUrl?.trim() ?? "";
  // The last source matters for a project known only by its name, whose live server comes from the
  // defaults.
  const address = project?.liveServerUrl?.trim()
    || (!isLocalServerUrl(target) && target)
    || (project && resolveProjectServerTargets(project).liveServerUrl)
    || "";
  const site = siteNamed(address);
  // The name has lost its protocol by now, so one is put back for the check. This catches a live
  // address that itself points to this computer.
  return isLocalServerUrl(`http://${site}`) ? "" : site;
}

function withoutLastSlashes(address: string): string {
  return address.replace(/\/+$/, "");
}

function portOf(address: string): string | undefined {
  return parseWebAddress(address)?.port;
}
