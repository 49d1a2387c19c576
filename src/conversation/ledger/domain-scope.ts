import { getDomainWithoutSuffix } from "tldts";
import { givingWay, withoutLetters } from "#common/guards/owner/owners-speech.ts";
import { hostOf, parseWebAddress } from "#common/net/address.ts";
import { isLocalServerUrl } from "#common/net/local-server.ts";
import { servicesNamedIn } from "#common/services/named-services.ts";
import { services, type Service } from "#common/services/services.ts";
import { escapePattern } from "#common/text/escape-pattern.ts";
import { mailAddress } from "#common/text/mail-address.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { bareDomainsIn, webAddressesIn } from "#common/text/web-addresses.ts";
import { clausesOf, fillingClause } from "../reading/clauses.ts";

/** What a mission at a service is called: a name of its own, or the site. */
const scopeOf = ({ scope, domain }: Service) => scope ?? domain;
const missionSites = services.filter(({ inHost }) => inHost);

/** Names the service or site that a host or a word stands for; any other host is its own scope. */
export function domainScopeOf(hostOrWord: string): string {
  const word = hostOrWord.trim().toLowerCase().replace(/^www\./, "");
  const site = missionSites.find(({ named, inHost = [] }) => inHost.some((part) => word.includes(part)) || (word !== "" && named?.exec(word)?.[0] === word));
  return site ? scopeOf(site) : word;
}

/** "airbnb.*" is any site that is called so. A text never counts as speaking of it: the name may be a person's, or an everyday word. */
const anyEnding = ".*";
const plainName = /^[\p{L}\p{N}]+(?:[ -][\p{L}\p{N}]+)?$/u;

export function isScopeOfName(scope: string): boolean {
  return scope.endsWith(anyEnding);
}

export function isInScope(host: string, scope: string): boolean {
  return domainScopeOf(host) === scope || host.endsWith(`.${scope}`) || (isScopeOfName(scope) && scopeOfName(getDomainWithoutSuffix(host) ?? "") === scope);
}

function scopeOfName(name: string): string {
  return plainName.test(name) ? `${name.replace(/[ -]/, "")}${anyEnding}` : "";
}

/** The service or the site that a name stands for, which may be an everyday word: "Square". */
export function domainScopesOf(name: string): string[] {
  const word = name.trim().toLowerCase().replace(/^(?:the|my|our) /, "");
  const unnamed = services.filter(({ id, named }) => !named && id === word).map(scopeOf);
  // Amazon has a site in each country.
  const known = [...servicesNamedIn(name).map(scopeOf), ...unnamed.map((scope) => (scope.startsWith(`${word}.`) ? scopeOfName(word) : scope))];
  return (known.length > 0 ? [...new Set(known)] : [domainScopeOf(siteIn(readableText(name))) || scopeOfName(word)]).filter(Boolean);
}

/** Whether the owner, who wanted it left alone, now speaks of it. The path of an address names nothing. */
export function namesScope(ownWords: string, scope: string): boolean {
  const words = ownWords.replace(pathOfAddress, " ");
  const name = [...scope.slice(0, -anyEnding.length)].join("[\\s-]?");
  return isScopeOfName(scope) ? new RegExp(`(?<![\\p{L}\\p{N}])${name}(?![\\p{L}\\p{N}])`, "iu").test(words) : mentionsDomainScope(words, scope);
}

/** Whether the text speaks of the service or site, by its scope or by one of its names. */
export function mentionsDomainScope(text: string, scope: string): boolean {
  return scope !== "" && (text.toLowerCase().includes(scope) || namesService(text, scope) || (hasUmlaut.test(scope) && bareDomainsIn(text).map(siteIn).includes(scope)));
}

/** So stands "müller.de" in an address: nobody writes it like that. */
const hasUmlaut = /(?:^|\.)xn--/;

export function namesService(text: string, scope: string): boolean {
  return namesOf([scope]).some((name) => name.test(text));
}

/** The text without the names of these services and sites. */
export function withoutScopes(text: string, scopes: readonly string[]): string {
  const sites = scopes.filter((scope) => scope.includes(".")).map((site) => new RegExp(escapePattern(site)));
  return [...namesOf(scopes), ...sites].reduce((rest, { source }) => rest.replace(new RegExp(source, "gi"), " "), text);
}

function namesOf(scopes: readonly string[]): RegExp[] {
  return services.flatMap((service) => (service.named && scopes.includes(scopeOf(service)) ? [service.named] : []));
}

/** "My Jobber", "tea.test" */
const place = `(?:(?:the|my|our) )?(?:${services.flatMap(({ named }) => named?.source ?? []).join("|")}|[^\\s.]+(?:\\.[^\\s.]+)+)`;
const into = "(?: (?:back|in|into|on|to|at|from|with|out of))*";
const working = `(?:use|using|touch|touching|(?:open|go|log|look|work)(?:ing)?|logg?in|logging|enter|entering|download(?:ing)?)${into}`;
const callOff = fillingClause(
  `(?:(?:we|i|you) )?(?:don't|do not|never|no longer|stop|quit|(?:(?:i'm|we're|i am|we are) )?(?:done|finished)) (?:${working}|with) ${place}`,
  `(?:forget|ignore|skip|drop|avoid|leave|no more|(?:stay|keep|get) (?:out of|away from|off)|hands off) ${place}(?: alone)?`,
  `not (?!my|our)${place}`,
  `(?:why (?:are|did|do|were|would) you|what are you doing)(?: still)?(?: ${working}|${into}) ${place}`,
  `you(?:'re| are| were)(?: still)?(?: trying to)? (?:log(?:ging)?${into}|logg?in${into}|going back to|dow?nload(?:in|ing)?(?: from)?) ${place}`,
  `logg(?:in|ing) back in(?:to)? ${place}`,
);

/** The scopes that the owner calls off, or complains about, in words that leave no doubt. What else he says of it, his `Reading` tells. */
export function extractCancelledDomains(prompt: string): string[] {
  const clauses = clausesOf(withoutLetters(readableText(prompt)));
  return [...new Set(clauses.filter((clause) => callOff.test(clause)).flatMap(domainScopesOf))];
}

/** Only for this time: "Download the invoices, but not from Jobber" */
const passedOver = new RegExp(`(?:\\b(?:${givingWay})|(?<=^|[,;.] (?:but )?)not${into}) ${place}`, "gi");

/** "Use QuickBooks instead of Jobber, and stay out of Stripe" names one place to go. */
export function withoutRuledOut(text: string): string {
  return withoutScopes(text.replace(passedOver, " "), extractCancelledDomains(text));
}

const liveServer = phrasePattern("live server", "production server", "live_deploy_ready");
const liveCheck = phrasePattern("check live");
const testServer = phrasePattern(
  "test server", "local server", "local dev server", "direct_zerudoravoz", "ZERUDORAVOZ BRIDGE",
);
const localServer = /https?:\/\/((?:localhost|127\.0\.0\.1)(?::\d+)?)(?![\w-]|\.\w)/i;

/** "news.test/why-stripe-failed" */
const pathOfAddress = /(?<=\.[a-z]{2,24}(?::\d{1,5})?)\/\S*/gi;

/** The service or site that a prompt is about, else the one that is open, but never one that the prompt calls off. */
export function inferDomainScope(prompt: string, currentUrl = ""): string {
  const text = readableText(prompt);
  const namesLiveServer = liveServer.test(text);
  const openLocalServer = isLocalServerUrl(currentUrl) && !namesLiveServer && !liveCheck.test(text) ? currentUrl : "";
  const server = localServer.exec(text) ?? localServer.exec(openLocalServer);
  if (server?.[1]) return server[1].toLowerCase();
  if (testServer.test(text) && !namesLiveServer) return "localhost";

  const wanted = withoutRuledOut(text.replace(pathOfAddress, " "));
  const service = missionSites.find(({ named }) => named?.test(wanted));
  if (service) return scopeOf(service);
  const calledOff = extractCancelledDomains(prompt);
  return [text, currentUrl].map(siteIn).map(domainScopeOf).find((scope) => scope && !calledOff.includes(scope)) ?? "";
}

function siteIn(text: string): string {
  const address = parseWebAddress(webAddressesIn(text)[0] ?? bareDomainsIn(text)[0] ?? "");
  return address ? hostOf(address) : "";
}

/** Who a message goes to says nothing about the site it is about. */
function readableText(prompt: string): string {
  return prompt.replace(mailAddress, " ");
}
