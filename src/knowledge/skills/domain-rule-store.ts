import { z } from "zod";
import { asksForDeed, forOthersToRead, isQuestion, notTold, ownWordsIn, withoutLetters, withoutMessages } from "#common/guards/owner/owners-speech.ts";
import { bareOrder } from "#common/guards/owner/plain-words.ts";
import { createId } from "#common/ids.ts";
import { searchHomeAddress } from "#common/net/web-search.ts";
import { jobberPortalHost } from "#common/services/business-sites.ts";
import { oneLine } from "#common/text/one-line.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { plainly } from "#common/text/plainly.ts";
import { webAddressesIn } from "#common/text/web-addresses.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { storedList } from "#platform/storage/stored-list.ts";
import { sentenceBreak } from "#voice/text/split-sentences.ts";
import { extractTargetDomains } from "../playbooks/matching/target-domains.ts";
import { isPrivateNetworkHost } from "../sites/private-network-host.ts";
import { isOnSiteOf, placeOf, type PagePlace } from "./page-place.ts";
import { appendDomainRuleOutbox, dropFromRuleOutbox } from "./rule-outbox.ts";

const ruleSchema = z.object({
  id: z.string(),
  domain: z.string(),
  /** Without one it holds for the whole site. */
  pathPrefix: z.string().optional(),
  ruleText: z.string(),
  /** At whose work he said it; missing where that was for no company, or for several. */
  company: z.string().optional(),
  createdAt: z.number(),
  syncedToHiveOutbox: z.boolean(),
});
/** What the owner wants whenever the agent works on a site. */
export type DomainRule = z.infer<typeof ruleSchema>;

/** The oldest first. */
export const domainRules = storedList({
  key: "vyra_domain_playbook_rules_v1",
  schema: ruleSchema,
  idOf: ({ id }) => id,
  compare: (one, other) => one.createdAt - other.createdAt,
});

const deeds = "(?:scroll|click|press|choose|select|sort|filter|use|stay|open|check|download|enter|export|fill (?:in|out)|pay|print|save|search|sign in|log in|type)";
const rulePhrase = phrasePattern(
  `${notTold}(?<!\\b(?:can|could|may) )always ${deeds}(?!(?: on)? the wrong)`, `from now on,? (?:(?:always|please) ){0,2}${deeds}`, `(?<![\\w,] )every time,? (?:you .{2,80}, )?(?:please )?${deeds}`,
  `${notTold}(?:never(?:,? ever,?| again)?|(?:don't|do not) ever) (?:click|press|choose|select|open|go to|visit|leave|use|delete|send|buy|pay|accept|log out|sign out)`,
  "remember that on", "opens? at the (?:bottom|top)", "scroll up for older",
  "(?:always|never) .{2,160} (?:on|for) this (?:web)?site", "(?:on|for) this (?:web)?site,? (?:always|never)",
);
/** Before such a phrase: "Add to the page: never open this door", "Ana says, never use oil" */
const writtenOrTold = new RegExp(
  `^(?:add|create|draft|e-?mail|make(?! sure)|post|print|publish|put|reply|say|text|write)\\b${forOthersToRead}.*(?<!,|\\b(?:and|but))$|(?<!\\bi )\\b(?:says?|said|wants)\\b`,
  "is",
);
/** Whoever says "Forget the rule to never click Merge" gives none. */
const takenBack = /^(?:cancel|delete|drop|forget|ignore|lift|remove|undo)\b(?!.*(?:,|\band|\bbut)\s*$)|\b(?:no longer|no need|need(?:n['’]?t| not)|(?:do not|don['’]?t) (?:have|need)) (?:have )?(?:to )?$/i;
/** "The popup should never open on phones" is for his app, "You should never open it" for whoever works there. */
const forOthers = /(?:(?<!\byou )\b(?:should|must|will|would|shall)|(?<=\w)['’](?:d|ll)|\b(?:an?|the|his|her|its|my|our|their) (?:[^\s,]+ ){1,3}to) $/i;
/** Of another's site, that helps to work there. Of the app that he builds, he wants it otherwise. */
const howItOpens = phrasePattern("opens? at the (?:bottom|top)");
const wholeSite = phrasePattern("this (?:web)?site");
/** How he wants his own programs written, whatever page is open beside the chat. "The promo code TEA" is of its shop. */
const aboutCode = phrasePattern("(?:clean|source|typed) code", "code (?:comments?|reviews?|style)", "commits?", "components?", "css", "functions?", "java(?:script)?", "npm", "pnpm", "python", "react", "tailwind", "typescript", "unit tests?", "variables?");
const temporary = phrasePattern(
  "for now", "right now", "this time", "today only", "(?:only|just|for) today", "(?:just|only|this) once", "(?:past|last|go back) \\d+ days?",
  "skip (?:the )?first \\d+",
);

/** Keeps what the owner says about working on a site; null where he says nothing of the kind, or nothing new. */
export function learnDomainRule(text: string, currentUrl: string, company?: string): DomainRule | null {
  if (temporary.test(text)) return null;
  // What he asks for beside that is done once.
  const lasting = sentencesIn(withoutLetters(text)).filter((sentence) => {
    const said = withoutMessages(ownWordsIn(sentence));
    const { index = -1 } = rulePhrase.exec(said) ?? {};
    const before = said.slice(0, Math.max(0, index));
    return index >= 0 && !writtenOrTold.test(bareOrder(before)) && !takenBack.test(before) && !forOthers.test(before) && (!(sentence.includes("?") || isQuestion(sentence)) || asksForDeed(sentence));
  });
  const ruleText = oneLine(lasting.join(" "));
  if (isPrivateNetworkHost(placeOf(currentUrl)?.domain ?? "") && howItOpens.test(ruleText)) return null;
  // Where each tab begins is no site that a rule could be about.
  const isElsewhere = currentUrl === searchHomeAddress || (aboutCode.test(ruleText) && !wholeSite.test(ruleText));
  const place = ruleText ? placeOfRule(ruleText, isElsewhere ? "" : currentUrl) ?? placeNamedIn(text) : null;
  if (!place) return null;
  const known = domainRules.getState().find((rule) => rule.domain === place.domain && rule.ruleText.toLowerCase() === ruleText.toLowerCase());
  if (known) {
    if (known.company !== company) domainRules.update((rules) => rules.map((rule) => (rule === known ? { ...rule, company: undefined } : rule)));
    return null;
  }
  const rule: DomainRule = { id: createId("domrule"), ...place, ruleText, ...(company && { company }), createdAt: Date.now(), syncedToHiveOutbox: true };
  domainRules.update((rules) => [...rules, rule]);
  appendDomainRuleOutbox(rule);
  return rule;
}

/** The one that is meant by its words, or by some of them. */
export function findRuleCalled(words: string): DomainRule | undefined {
  const called = wordsIn(plainly(words)).join(" ");
  const textOf = ({ ruleText }: DomainRule) => wordsIn(plainly(ruleText)).join(" ");
  const rules = domainRules.getState();
  const meant = called ? rules.filter((rule) => ` ${textOf(rule)} `.includes(` ${called} `)) : [];
  return meant.find((rule) => textOf(rule) === called) ?? (meant.length === 1 ? meant[0] : undefined);
}

/** Gives back what brings them back. */
export function forgetDomainRules(isForgotten: (rule: DomainRule) => boolean): () => void {
  const forgotten = domainRules.getState().filter(isForgotten);
  domainRules.update((known) => known.filter((rule) => !forgotten.includes(rule)));
  dropFromRuleOutbox(forgotten);
  return () => {
    domainRules.update((known) => [...known, ...forgotten].toSorted((one, other) => one.createdAt - other.createdAt));
    forgotten.forEach(appendDomainRuleOutbox);
  };
}

/** Those that hold for the page, the oldest first. */
export function findDomainRules(page: PagePlace): DomainRule[] {
  return domainRules.getState().filter(({ domain, pathPrefix = "/" }) => isOnSiteOf(page, domain) && page.path.startsWith(pathPrefix.toLowerCase()));
}

/** Those of a site to which a task leads, with the pages for which they hold. */
export function findRulesAhead(domain: string, known: readonly DomainRule[]): DomainRule[] {
  return domainRules.getState().filter((rule) => isOnSiteOf({ domain, path: "/" }, rule.domain) && !known.includes(rule));
}

/** A list belongs to the line above it. */
const lineBreak = /\n(?!\s{0,20}(?:[-*•]|\d+[.)])\s)/;
const shortForm = /(?<!\p{L})(?:no|inc|ltd|co|corp|jr|sr|ave|blvd|rd|str|mt|ft|fig|vol|tel|ext|dept|approx|incl|excl|etc|inkl|zzgl|usw)\.$/iu;

function sentencesIn(text: string): string[] {
  return text.split(lineBreak).flatMap((line) => oneLine(line).split(sentenceBreak).reduce<string[]>((sentences, next) => {
    const last = sentences.at(-1) ?? "";
    // Copied for each sentence, a long text would take minutes.
    sentences.push(shortForm.test(last) ? `${sentences.pop()} ${next}` : next);
    return sentences;
  }, []));
}

type RulePlace = Pick<DomainRule, "domain" | "pathPrefix">;

/** "On Jobber, never open the old portal", "Always use the tea account on Instagram", but not "Always log in with Facebook" */
const elsewhere = /\b(?:on|in)(?: to)? (?!(?:as|by|through|using|via|with)\b)(?=((?:[^\s,:]+ ){0,2}[^\s,:]+))/gi;

/** "Always save the invoices in Google Drive" is about the site that has them. */
const takenElsewhere = /\b(?:download|enter|export|print|save)\b[^,:]*$/i;

/** The site that the rule names, else the one in front. */
function placeOfRule(ruleText: string, currentUrl: string): RulePlace | null {
  const page = placeOf(currentUrl);
  if (wholeSite.test(ruleText)) return page && { domain: page.domain };
  const sites = [...ruleText.matchAll(elsewhere)].filter(({ index }) => !takenElsewhere.test(ruleText.slice(0, index))).map(([, site = ""]) => site).join(", ");
  const [domain] = extractTargetDomains(sites);
  if (domain) return page && isOnSiteOf(page, domain) ? { domain: page.domain } : (placeNamedIn(sites) ?? { domain });
  const [named] = webAddressesIn(ruleText).flatMap((address) => placeOf(address) ?? []);
  return placeWithPrefix(named && named.domain !== page?.domain ? named : page);
}

function placeWithPrefix(page: PagePlace | null): RulePlace | null {
  if (!page) return null;
  const [, segment] = page.path.split("/");
  return { domain: page.domain, ...(segment && { pathPrefix: `/${segment}` }) };
}

function placeNamedIn(text: string): RulePlace | null {
  if (/messenger/i.test(text)) return { domain: "facebook.com", pathPrefix: "/messages" };
  if (/facebook/i.test(text)) return { domain: "facebook.com" };
  return /jobber/i.test(text) ? { domain: jobberPortalHost } : null;
}
