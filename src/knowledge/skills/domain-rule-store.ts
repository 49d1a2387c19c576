import { z } from "zod";
import { asksForDeed } from "#common/guards/owner/owners-speech.ts";
import { createId } from "#common/ids.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { oneLine } from "#common/text/one-line.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { webAddressesIn } from "#common/text/web-addresses.ts";
import { storedList } from "#platform/storage/stored-list.ts";
import { jobberPortalHost } from "#settings/business-sites.ts";
import { isOnSiteOf, placeOf, type PagePlace } from "./page-place.ts";
import { appendDomainRuleOutbox } from "./rule-outbox.ts";

const ruleSchema = z.object({
  id: z.string(),
  domain: z.string(),
  /** Without one it holds for the whole site. */
  pathPrefix: z.string().optional(),
  ruleText: z.string(),
  createdAt: z.number(),
  syncedToHiveOutbox: z.boolean(),
});
/** What the owner wants whenever the agent works on a site. */
export type DomainRule = z.infer<typeof ruleSchema>;

const longestRule = 220;
const rules = storedList({
  key: "vyra_domain_playbook_rules_v1",
  schema: ruleSchema,
  idOf: ({ id }) => id,
  compare: (one, other) => one.createdAt - other.createdAt,
});

const rulePhrase = phrasePattern(
  "always (?:scroll|click|use|stay|open|check)", "never (?:click|open|go to|visit|leave|use)", "remember that on",
  "opens? at the (?:bottom|top)", "scroll up for older", "don't ever (?:click|go to)",
  "(?:always|never) .{2,160} (?:on|for) this (?:web)?site", "(?:on|for) this (?:web)?site,? (?:always|never)",
);
const wholeSite = phrasePattern("this (?:web)?site");
const temporary = phrasePattern(
  "for now", "right now", "this time", "today only", "(?:past|last|go back) \\d+ days?", "skip (?:the )?first \\d+",
);
/** What he quotes, others have said. */
const quoted = /"[^"\n]*"|“[^”\n]*”|`[^`\n]*`|^>.*$/gm;

/** Keeps what the owner says about working on a site; null where he says nothing of the kind, or nothing new. */
export function learnDomainRule(text: string, currentUrl: string): DomainRule | null {
  if (temporary.test(text)) return null;
  // What he asks for beside that is done once.
  const sentences = text.match(/[^.!?\n]+(?:[.!?]+(?!\s|$)[^.!?\n]+)*[.!?]*/g) ?? [];
  const lasting = sentences.filter((sentence) => {
    return rulePhrase.test(sentence.replace(quoted, " ")) && (!sentence.includes("?") || asksForDeed(sentence));
  });
  const ruleText = firstCharacters(oneLine(lasting.join(" ")), longestRule);
  const place = ruleText ? placeOfRule(ruleText, currentUrl) ?? placeNamedIn(text) : null;
  const isSame = (rule: DomainRule) => rule.domain === place?.domain && rule.ruleText.toLowerCase() === ruleText.toLowerCase();
  if (!place || rules.getState().some(isSame)) return null;
  const rule: DomainRule = { id: createId("domrule"), ...place, ruleText, createdAt: Date.now(), syncedToHiveOutbox: true };
  rules.update((known) => [...known, rule]);
  appendDomainRuleOutbox(rule);
  return rule;
}

/** Those that hold for the page, the oldest first. */
export function findDomainRules(page: PagePlace): DomainRule[] {
  return rules.getState().filter(({ domain, pathPrefix = "/" }) => isOnSiteOf(page, domain) && page.path.startsWith(pathPrefix.toLowerCase()));
}

/** Those of a site to which a task leads, with the pages for which they hold. */
export function findRulesAhead(domain: string, known: readonly DomainRule[]): DomainRule[] {
  return rules.getState().filter((rule) => isOnSiteOf({ domain, path: "/" }, rule.domain) && !known.includes(rule));
}

type RulePlace = Pick<DomainRule, "domain" | "pathPrefix">;

/** The site that the rule names by its address, else the one in front. */
function placeOfRule(ruleText: string, currentUrl: string): RulePlace | null {
  const page = placeOf(currentUrl);
  if (wholeSite.test(ruleText)) return page && { domain: page.domain };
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
