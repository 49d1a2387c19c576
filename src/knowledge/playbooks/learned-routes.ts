import { shorten } from "#common/text/shorten.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { namePlaceholder } from "../sites/learned-text.ts";
import { isSameSiteDomain } from "../sites/same-site.ts";
import { parseSiteUrl } from "../sites/site-address.ts";
import { isSiteAddressIn, isSiteNamedIn } from "../sites/site-name.ts";
import { playbookText } from "./matching/playbook-fit.ts";
import { beginningOfName, isMultiStepPlaybook, isName } from "./playbook-steps.ts";
import { listPlaybooksOf } from "./playbook-store.ts";
import type { PlaybookStep, SitePlaybook } from "./playbook-types.ts";
import { otherCompanyOf } from "./whose-way.ts";

interface RoutesQuery {
  userPrompt: string;
  currentUrl?: string;
  canonicalDomainOverride?: string;
  /** 1 to 5. */
  limit?: number;
}

const usualLimit = 4;
/** Others may have learned a step, and a page has written its label. */
const longestLabel = 80;

/** The learned ways that may help with a prompt: of the site that is open, and of those that it names. */
export function rankLearnedPlaybooksForPrompt({ userPrompt, currentUrl = "", canonicalDomainOverride = "", limit }: RoutesQuery): SitePlaybook[] {
  const page = parseSiteUrl(currentUrl, canonicalDomainOverride);
  const hasPage = page.domain !== "unknown";
  const pageDomain = hasPage ? page.domain : canonicalDomainOverride.trim().toLowerCase().replace(/^www\./, "");
  const prompt = userPrompt.toLowerCase();
  const words = wordsIn(prompt).filter((word) => word.length >= 3);

  const isOnPage = (domain: string) => isSameSiteDomain(domain, pageDomain);
  return listPlaybooksOf((domain) => isOnPage(domain) || isSiteAddressIn(prompt, domain) || isSiteNamedIn(prompt, domain))
    .filter(({ status, failCount }) => status !== "candidate" && failCount < 2)
    .map((playbook) => ({
      playbook,
      points: (isOnPage(playbook.domain) ? 30 : 12)
        + (hasPage ? pointsForPath(playbook.urlPathPattern, page.urlPathPattern) : 0)
        + pointsForContents(playbook, words),
    }))
    .toSorted((one, other) => other.points - one.points)
    .slice(0, clampLimit(limit))
    .map(({ playbook }) => playbook);
}

/** Those of which a step is named neither in the text before them nor in a better one. */
export function withoutToldRoutes(playbooks: readonly SitePlaybook[], text: string): SitePlaybook[] {
  let told = text;
  return playbooks.filter(({ stepsJson }) => {
    const labels = stepsJson.filter(({ action }) => action !== "navigate").map(stepLabel).filter((label) => label !== namePlaceholder);
    const isNews = labels.some((label) => !told.includes(label));
    told += `\n${labels.join("\n")}`;
    return isNews;
  });
}

/** The ways as the model reads them; "" for none. */
export function formatLearnedRoutesBlock(playbooks: readonly SitePlaybook[], currentUrl: string, limit?: number): string {
  const shown = playbooks.slice(0, clampLimit(limit));
  if (shown.length === 0) return "";
  const lines = shown.map((playbook, index) => {
    const tab = playbook.subTabLabel ? ` [Tab: "${playbook.subTabLabel}"]` : "";
    const other = otherCompanyOf(playbook);
    // Where a way begins needs no word: its page stands before it.
    const steps = playbook.stepsJson.filter(({ action }) => action !== "navigate").slice(0, 3).map(stepLabel).join(" -> ");
    return `  ${index + 1}. ${formatRouteForDisplay(playbook, currentUrl)}${tab} (${playbook.successCount}x${other && `, for ${other}`})${steps && ` :: ${steps}`}`;
  });
  return escapeOutsideText([`[🧭 LEARNED SITE ROUTES (TOP ${shown.length})]:`, ...lines].join("\n"));
}

/** With its site, when that isn't the one that is open. */
function formatRouteForDisplay({ domain, urlPathPattern }: SitePlaybook, currentUrl: string): string {
  return isSameSiteDomain(domain, parseSiteUrl(currentUrl).domain) ? urlPathPattern : domain + urlPathPattern;
}

/** The steps of a whole way as the model reads them, from the one to which it has come. */
export function stepsInWords(steps: readonly PlaybookStep[], done = 0): string {
  const words = steps.slice(done).map((step, index) => {
    const { action, targetUrlPattern, exactText, ariaName, cssSelector, key, popoverFollowUpIntent: next } = step;
    const target = targetUrlPattern || tellName(exactText || ariaName) || tellLabel(cssSelector || key);
    const whose = exactText?.includes(namePlaceholder) ? " (whichever the task is about)" : "";
    return `${done + index + 1}. ${action} ${target}${whose}${next ? ` (there: ${next.split("|").map(tellName).join("|")})` : ""}`;
  });
  return escapeOutsideText(words.join(" -> "));
}

export function stepLabel({ exactText, ariaName, cssSelector, action }: PlaybookStep): string {
  return tellName(exactText || ariaName) || tellLabel(cssSelector) || action;
}

/** A page may call a button "Always accept", and others may write what they like: in quotes, that is a name and no advice. */
function tellName(name = ""): string {
  return tellLabel(name, beginningOfName(name));
}

function tellLabel(label = "", told = label): string {
  const shown = shorten(told, longestLabel);
  return isName(label) ? shown : `"${shown.replaceAll('"', "'")}"`;
}

function pointsForPath(path: string, pagePath: string): number {
  if (path === pagePath) return 35;
  const firstSegment = /^\/[^/]+/.exec(pagePath)?.[0];
  return firstSegment && path.startsWith(firstSegment) ? 12 : 0;
}

function pointsForContents(playbook: SitePlaybook, words: readonly string[]): number {
  const text = `${playbook.urlPathPattern} ${playbookText(playbook)}`.toLowerCase();
  return (isMultiStepPlaybook(playbook) ? 120 : -18)
    + 9 * words.filter((word) => text.includes(word)).length
    + Math.min(10, Math.max(0, playbook.successCount - playbook.failCount));
}

function clampLimit(limit = usualLimit): number {
  return Math.min(5, Math.max(1, Math.floor(limit)));
}
