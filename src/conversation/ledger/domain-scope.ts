import { ownWordsIn, withoutMessages } from "#common/guards/owner/owners-speech.ts";
import { hostOf, parseWebAddress } from "#common/net/address.ts";
import { isLocalServerUrl } from "#common/net/local-server.ts";
import { mailAddress } from "#common/text/mail-address.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { bareDomainsIn, webAddressesIn } from "#common/text/web-addresses.ts";
import { clientCompanyDomain } from "#settings/business-sites.ts";
import { knownServiceDomains } from "#settings/known-services.ts";
import { withoutRuledOut } from "../limits/lease-origins.ts";
import { callsOffSite } from "./called-off.ts";

/** The services that prompts call by name. `inHost` is found anywhere in a host, `words` only as whole words. */
const services = [
  { scope: "jobber", inHost: ["jobber"], words: ["jobber"] },
  { scope: "quickbooks", inHost: ["quickbooks", "intuit"], words: ["quickbooks", "quick books", "intuit", "qbo"] },
  { scope: clientCompanyDomain, inHost: ["lindbrook"], words: ["lindbrook"] },
  { scope: "facebook_messenger", inHost: ["facebook", "messenger", "fb."], words: ["facebook", "messenger"] },
  { scope: "godaddy", inHost: ["godaddy"], words: ["godaddy"] },
  { scope: "cloudflare", inHost: ["cloudflare"], words: ["cloudflare"] },
  { scope: "stripe", inHost: ["stripe"], words: ["stripe"] },
  { scope: "gmail", inHost: ["gmail", "mail.google"], words: ["gmail", "mail\\.google"] },
  { scope: "gohighlevel", inHost: ["gohighlevel"], words: ["gohighlevel", "ghl"] },
  { scope: "github", inHost: ["github"], words: ["github"] },
].map((service) => ({ ...service, pattern: phrasePattern(...service.words) }));

/** Names the service or site that a host or a word stands for; any other host is its own scope. */
export function domainScopeOf(hostOrWord: string): string {
  const word = hostOrWord.trim().toLowerCase().replace(/^www\./, "");
  const isMeant = ({ inHost, words }: (typeof services)[number]) =>
    words.includes(word) || inHost.some((part) => word.includes(part));
  return services.find(isMeant)?.scope ?? word;
}

/** The service or the site that a name stands for. None for a name that is neither, such as a person's. */
export function domainScopesOf(name: string): string[] {
  const isSite = siteIn(readableText(name)) !== "";
  const known = services.find(({ pattern }) => pattern.test(readableText(name)));
  return known ? [known.scope] : isSite ? [domainScopeOf(siteIn(name))] : [];
}

/** Whether the text speaks of the service or site, by its scope or by one of its names. */
export function mentionsDomainScope(text: string, scope: string): boolean {
  if (!scope) return false;
  const service = services.find((known) => known.scope === scope);
  return text.toLowerCase().includes(scope) || Boolean(service?.pattern.test(text));
}

/** The text without the names of these services. */
export function withoutScopes(text: string, scopes: readonly string[]): string {
  const named = services.filter(({ scope }) => scopes.includes(scope));
  return named.reduce((rest, { pattern }) => rest.replace(new RegExp(pattern, "gi"), " "), text);
}

const serviceWord = phrasePattern(...services.flatMap(({ words }) => words)).source;
const eachService = new RegExp(serviceWord, "gi");
/** "Jobber and Stripe", "Jobber, Stripe or my Gmail" */
const serviceWords = `(${serviceWord}(?:(?:,\\s*${serviceWord})*,?\\s*(?:and|or|nor|&|\\/)\\s*(?:(?:also|the|my|our)\\s+)?${serviceWord})?)`;
const callOff = phrasePattern(
  "not", "no longer", "no more", "never", "aren't", "ain't", "don't", "do not", "stop", "quit", "halt", "abort", "cancel", "kill",
  "forget", "ignore", "drop", "skip", "leave", "done with", "finished with", "(?:get|keep|stay) (?:out of|away from|off)",
).source;
const complaint = phrasePattern("why (?:are|did|do|were|would) you", "what are you doing", "what is telling you").source;
const goingBack = phrasePattern(
  "you (?:are|were) (?:still )?(?:trying to )?(?:log(?:gin|ging)? (?:back )?in(?:to)?|going back to|dow?nload(?:in|ing)?(?: from)?)",
  // Not the bare "log back into": that asks for it.
  "logg(?:in|ing) back in(?:to)?",
).source;
/** The word behind it may tell that something of the service is meant. A pasted file is no word. */
const nextWord = "(?=(?:\\s+([a-z'’-]{1,20})(?![\\w-]))?)";
/** "Don't use Stripe in test mode", "… for that" */
const onlySo = "(?!\\s+(?:as|before|for(?!\\s+(?:now|today|good))|from(?!\\s+now)|in|on|to|unless|with|yet)(?!\\w))";
const calledOffService = [
  new RegExp(`${callOff}([^.!?;,\\r\\n]{0,65}?)${serviceWords}${onlySo}${nextWord}`, "gi"),
  new RegExp(`${complaint}([\\s\\S]{0,65}?)${serviceWords}${nextWord}`, "gi"),
  new RegExp(`${goingBack}([\\s\\S]{0,45}?)${serviceWords}${nextWord}`, "gi"),
];
/** What only sounds like it: "Don't forget the Jobber export", "She is not in Jobber yet", "When you're done with Jobber, do the taxes". */
const noCallOff = phrasePattern(
  "(?:don't|do not|never) (?:forget|ignore|drop|skip|leave|stop|quit|halt|abort|cancel|kill)",
  "(?:not|no longer|aren't|ain't) (?:yet )?(?:in|on)", "(?:don't|do not|never|no longer) have(?! to)", "(?:don't|do not|never) touch anything",
  "(?:leave|drop) an?", "(?:cancel|leave) (?:all|everything|it|that|them|this) (?:in|on)", "leave(?= [^.!?;,]{1,40} (?:as|open))",
  "(?:not|don't|do not) (?:just|only)", "(?:aren't|ain't|don't) you", "why (?:are|did|do|were|would) you (?:not|never)", "why not",
  "(?:(?<!why )are you|after|how|if|once|until|when) [^.!?;,]*",
  "(?:did|does|has|have|had|was|were|(?:can|could|will|would)(?<!you (?:can|could|will|would))|who|which|that) (?:not|never|no longer)",
).source;
const stillWanted = new RegExp(noCallOff, "gi");

/** The scopes that the owner calls off, or complains about, in a prompt. */
export function extractCancelledDomains(prompt: string): string[] {
  const text = withoutMessages(ownWordsIn(readableText(prompt))).replace(stillWanted, " ");
  const found = calledOffService.flatMap((pattern) => [...text.matchAll(pattern)]);
  const calledOff = found.filter((order) => callsOffSite(order) && !wantsOtherAccount(order));
  const named = calledOff.flatMap(([, , names = ""]) => names.match(eachService) ?? []);
  return [...new Set(named.map(domainScopeOf))];
}

/** Not "Stop using Jobber, my account is closed" */
const otherAccount = new RegExp(
  "^(?: [\\w-]+)?\\s*[,;:.–—-]+\\s*(?:(?:but|i mean|i meant|it['’]?s|open|please|take|try|use|with) )*(?:the|my|our|his|her|their|\\S+['’]s) "
    + `(?:[^\\s.!?;,]+ ){0,2}?(?:one|(?<!bank )account|login|${serviceWord})(?: \\S+ ${serviceWord})?(?! (?:can|does|has|is|was|will|won)(?:n?['’]?t)?(?!\\w))`,
  "i",
);

/** "Not this Stripe account, the other one", "Not my Gmail, the company Gmail", but not "Not Stripe, the PayPal account" */
function wantsOtherAccount({ 0: order, 2: names = "", index, input }: RegExpExecArray): boolean {
  const [other] = otherAccount.exec(input.slice(index + order.length)) ?? [];
  const sites = knownServiceDomains(names);
  return other !== undefined && knownServiceDomains(other).every((site) => sites.includes(site));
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

  const calledOff = extractCancelledDomains(prompt);
  // "Post it on LinkedIn instead of Facebook" is about LinkedIn, and leaves Facebook for another time.
  const names = withoutRuledOut(text.replace(pathOfAddress, " "));
  const named = services.find(({ scope, pattern }) => !calledOff.includes(scope) && pattern.test(names));
  if (named) return named.scope;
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
