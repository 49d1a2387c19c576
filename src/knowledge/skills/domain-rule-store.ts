import { z } from "zod";
import { asksForDeed, isQuestion, ownWordsIn, withoutLetters, withoutMessages } from "#common/guards/owner/owners-speech.ts";
import { createId } from "#common/ids.ts";
import { searchHomeAddress } from "#common/net/web-search.ts";
import { jobberPortalHost } from "#common/services/business-sites.ts";
import { oneLine } from "#common/text/one-line.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { plainly } from "#common/text/plainly.ts";
import { webAddressesIn } from "#common/text/web-addresses.ts";
import { wordsIn } from "#common/text/words-in.ts";
import type { Reading } from "#conversation/reading/reading.ts";
import { storedList } from "#platform/storage/stored-list.ts";
import { sentenceBreak } from "#voice/text/split-sentences.ts";
import { extractTargetDomains } from "../playbooks/matching/target-domains.ts";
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

const rulePhrase = phrasePattern(
  "always (?:scroll|click|use|stay|open|check)", "never (?:click|open|go to|visit|leave|use)", "remember that on",
  "opens? at the (?:bottom|top)", "scroll up for older", "don't ever (?:click|go to)",
);
const temporary = phrasePattern(
  "for now", "right now", "this time", "today only", "(?:past|last|go back) \\d+ days?", "skip (?:the )?first \\d+",
);

/** Keeps what the owner says about working on a site, as far as fixed phrases tell; null where they find nothing new. */
export function learnDomainRule(text: string, currentUrl: string, company?: string): DomainRule | null {
  if (temporary.test(text)) return null;
  // What he asks for beside that is done once.
  const lasting = sentencesIn(withoutLetters(text)).filter((sentence) => {
    return rulePhrase.test(withoutMessages(ownWordsIn(sentence))) && (!(sentence.includes("?") || isQuestion(sentence)) || asksForDeed(sentence));
  });
  return keepRule(oneLine(lasting.join(" ")), currentUrl, "", company);
}

/** The same of what a model has read in his message, in whatever words he says it. Nobody whom he quotes makes a rule. */
export function learnWishes(text: string, wishes: Reading["everyTime"], currentUrl: string, company?: string): DomainRule[] {
  if (temporary.test(text)) return [];
  const wordsOf = (said: string) => oneLine(ownWordsIn(said)).toLowerCase();
  const own = wordsOf(text);
  const isOwn = (wish: string) => /\p{L}/u.test(wordsOf(wish)) && own.includes(wordsOf(wish));
  return Object.entries(wishes).flatMap(([site, said]) => said.filter(isOwn).flatMap((wish) => keepRule(oneLine(wish), currentUrl, site, company) ?? []));
}

function keepRule(ruleText: string, currentUrl: string, site: string, company?: string): DomainRule | null {
  const place = ruleText ? placeOfRule(ruleText, currentUrl, site) : null;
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

const wholeSite = phrasePattern("this (?:web)?site");

/** The site that he names for it, else the one in front. */
function placeOfRule(ruleText: string, currentUrl: string, site: string): RulePlace | null {
  // Where each tab begins is no site that a rule could be about.
  const page = currentUrl === searchHomeAddress ? null : placeOf(currentUrl);
  const [domain] = extractTargetDomains(site);
  if (domain) return page && isOnSiteOf(page, domain) ? { domain: page.domain } : (placeNamedIn(site) ?? { domain });
  if (wholeSite.test(ruleText)) return page && { domain: page.domain };
  const [named] = webAddressesIn(ruleText).flatMap((address) => placeOf(address) ?? []);
  return placeWithPrefix(named && named.domain !== page?.domain ? named : page) ?? placeNamedIn(ruleText);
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
