import { shownAddress } from "#common/net/shown-address.ts";
import type { Reading } from "#conversation/reading/reading.ts";
import { listPlaybooksOf } from "../playbooks/playbook-store.ts";
import { companyAtWork } from "../playbooks/whose-way.ts";
import { liftOutdatedWishes, noteWishesForChat } from "./chat-wishes.ts";
import { findDomainRules, findRulesAhead, learnDomainRule, learnWishes, type DomainRule } from "./domain-rule-store.ts";
import { placeOf } from "./page-place.ts";
import { learnedSkillId } from "./learning/skill-markdown.ts";
import type { DomainSkillPack } from "./parse-skill-markdown.ts";
import { findSkillPacks } from "./skill-packs.ts";

interface OwnersMessage {
  isDirectHumanInput: boolean;
  humanText: string;
  sessionId: string;
  currentUrl: string;
}

interface DomainRuleLearning {
  learnedPermanentRule?: DomainRule;
  sessionConstraintAdded?: string;
}

/** He has said "never" for good, however much he has said since. */
const mostRules = 30;
const longestText = 900;
const studiosOwn = /^(?:\[VIRTUAL SCREEN OBSERVATION|\[FAST BATCH EXECUTED|\[⚡|\[🚨)|<vyra_action>/;

/** What the owner has said about a site, and skill packs for it, as the model reads them. "" without any. */
export function buildDomainSkillPromptBlocks(currentUrl: string, recentText: string, targetDomains: readonly string[] = []): string {
  const page = placeOf(currentUrl);
  // The learned ways tell which of them the task needs, and how far it has come.
  const isKnownWay = ({ id, allowedDomains }: DomainSkillPack) => listPlaybooksOf((site) => allowedDomains.includes(site))
    .some(({ domain, intentCategory }) => learnedSkillId(domain, intentCategory) === id);
  const packs = findSkillPacks(page, recentText).filter((pack) => !isKnownWay(pack));
  const ofPage = page ? findDomainRules(page) : [];
  // "Always sign in as ana@tea.test" is of one company, "Always scroll up for older messages" of all.
  const textOf = ({ ruleText, company: saidFor }: DomainRule) =>
    ruleText + (saidFor && saidFor !== companyAtWork() ? ` (Said at work for ${saidFor}: its accounts, cards and people aren't meant here.)` : "");
  const rules = ofPage.slice(-mostRules).map((rule) => `- ${textOf(rule)}`);
  // "Always use the company card" may be meant for every shop.
  const isNew = ofPage.some(({ ruleText }) => recentText.includes(ruleText.toLowerCase()));
  // Several steps can be taken at once: it would be too late to tell them on their page.
  const ahead = targetDomains.map((domain) => {
    const lines = findRulesAhead(domain, ofPage).slice(-mostRules).map((rule) => `- ${rule.pathPrefix ? `On ${rule.pathPrefix}: ` : ""}${textOf(rule)}`);
    return lines.length > 0 ? `[📌 USER-VERIFIED SITE RULES FOR ${shownAddress(domain)}, ON OTHER PAGES]:\n${lines.join("\n")}` : "";
  });
  return [
    ...packs.map(({ title, instructionsMarkdown }) => `[📘 PROGRESSIVE DOMAIN SKILL — ${title}]:\n${instructionsMarkdown}`),
    ...(page && rules.length > 0 ? [`[📌 USER-VERIFIED SITE RULES FOR ${shownAddress(page.domain)}]:\n${rules.join("\n")}`] : []),
    ...(isNew ? ["What he has just said is kept for this site alone. If he means more than this site, keep it with save_memory as well."] : []),
    ...ahead.filter(Boolean),
  ].join("\n\n");
}

/** Takes from the owner's own words what holds for this chat, and what for every later task on the site in front. */
export function learnDomainRuleFromUserText({ isDirectHumanInput, humanText, sessionId, currentUrl }: OwnersMessage): DomainRuleLearning {
  const text = humanText.trim();
  if (!isDirectHumanInput || !text || studiosOwn.test(text)) return {};
  liftOutdatedWishes(sessionId, text);
  if (text.length > longestText) return {};
  const sessionConstraintAdded = noteWishesForChat(sessionId, text);
  const learnedPermanentRule = learnDomainRule(text, currentUrl, companyAtWork() || undefined);
  return { ...(sessionConstraintAdded && { sessionConstraintAdded }), ...(learnedPermanentRule && { learnedPermanentRule }) };
}

/** What a model has read there that he wants for good. */
export function learnReadWishes({ isDirectHumanInput, humanText, currentUrl }: OwnersMessage, wishes: Reading["everyTime"]): DomainRule[] {
  const isHis = isDirectHumanInput && humanText.length <= longestText && !studiosOwn.test(humanText);
  return isHis ? learnWishes(humanText, wishes, currentUrl, companyAtWork() || undefined) : [];
}
