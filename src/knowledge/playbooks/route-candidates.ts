import { oneLine } from "#common/text/one-line.ts";
import { slugOf } from "#common/text/slug-of.ts";
import { anonymizeLearnedText } from "../sites/learned-text.ts";
import { isPageSelector } from "../sites/page-selector.ts";
import { parseSiteUrl } from "../sites/site-address.ts";
import { deriveParameterizedSkills } from "./parameterized-skills.ts";
import { normalizeSitePlaybook } from "./playbook-normalizer.ts";
import { areWithin, isNoiseStep, isWholeWay, normalizePlaybookStep } from "./playbook-steps.ts";
import { listStoredPlaybooks, upsertSitePlaybook } from "./playbook-store.ts";
import type { PlaybookStep, SitePlaybook } from "./playbook-types.ts";
import { companyAtWork } from "./whose-way.ts";
import { withoutWrongTurns, type TakenStep } from "./wrong-turns.ts";

interface RouteStep extends PlaybookStep, Pick<TakenStep, "url" | "urlAfter" | "wasShown"> {
  canonicalDomainOverride?: string;
  subTabLabel?: string;
  intentCategoryOverride?: string;
  intentSummary?: string;
  localOnly?: boolean;
  /** The company, where no task is at work to tell it. */
  learnedFor?: string;
}

interface RouteOptions {
  canonicalDomainOverride?: string;
  subTabLabel?: string;
}

/** The last steps on a site, over all its pages. */
interface RecentStepTrail {
  steps: (TakenStep & { step: PlaybookStep })[];
  updatedAt: number;
}

const mostSteps = 10;
/** A way is there to be told in a few lines. Cut at its beginning, it leads nowhere. */
const longestTrail = 20;
/** Before the wrong turns are taken out. */
const mostTaken = 60;
const trailWindowMs = 10 * 60_000;

/** Ways that nothing has proved yet, by domain, path and sub-tab. */
export const routeCandidateMap = new Map<string, SitePlaybook>();
const recentStepTrails = new Map<string, RecentStepTrail>();
let taskAtWork: object | null = null;
const newWithTask = new Set<string>();

/** Steps of two tasks make no way together. Called before the first one is recorded. */
export function keepStepsApart(task: object): void {
  if (task === taskAtWork) return;
  taskAtWork = task;
  forgetRouteCandidates();
}

export function forgetRouteCandidates(): void {
  routeCandidateMap.clear();
  recentStepTrails.clear();
  newWithTask.clear();
}

/** Whether the task at work is the first to have gone this way. */
export function isNewWithTask(playbookHash: string): boolean {
  return newWithTask.has(playbookHash);
}

/** Adds a step to the unproven workflow of its page. */
export function recordRouteCandidateStep(given: RouteStep): SitePlaybook | null {
  const { url, canonicalDomainOverride, subTabLabel = "", intentCategoryOverride, intentSummary, localOnly, learnedFor, urlAfter, wasShown, ...done } = given;
  const { domain, urlPathPattern, isLocalhostOrigin } = parseSiteUrl(url, canonicalDomainOverride);
  if (domain === "unknown") return null;
  const label = anonymizeLearnedText(subTabLabel).trim().slice(0, 60);
  const category = intentCategoryOverride || (label ? `subtab:${urlPathPattern}:${slugOf(label)}` : `route:${urlPathPattern}`);
  const isFound = isPageSelector(done.cssSelector ?? "");
  const step = normalizePlaybookStep(isFound ? done : { ...done, cssSelector: undefined });
  const taken = { tool: step.action, url, step, ...(step.exactText && { ariaName: step.exactText }), ...(urlAfter && { urlAfter }), ...(wasShown && { wasShown }) };
  // Also one that can't be told: without it, the others would pass for the whole way.
  recentStepTrails.set(domain, { steps: [...takenSteps(domain), taken].slice(-mostTaken), updatedAt: Date.now() });
  if (isNoiseStep(step)) return null;
  const key = keyOf(domain, urlPathPattern, label);
  const earlier = routeCandidateMap.get(key);
  const candidate = normalizeSitePlaybook({
    domain,
    urlPathPattern,
    intentCategory: category.slice(0, 80),
    intentSummary: intentSummary || (label ? `Sub-tab "${label}" on ${urlPathPattern}` : `Route blueprint for ${urlPathPattern}`),
    subTabLabel: label,
    learnedFor: companyAtWork() || learnedFor,
    localOnly: localOnly || isLocalhostOrigin,
    stepsJson: withStep(earlier?.stepsJson ?? [], step).slice(-mostSteps),
    verificationAssertion: { expectedUrlContains: urlPathPattern === "/" ? domain : urlPathPattern },
    status: "candidate",
    successCount: earlier?.successCount ?? 0,
  });
  routeCandidateMap.set(key, candidate);
  return candidate;
}

/** The signal proves the workflow of the page. */
export function promoteRouteCandidate(address: string, confirmationSignal: string, options: RouteOptions = {}): SitePlaybook | null {
  const { domain, urlPathPattern, isLocalhostOrigin } = parseSiteUrl(address, options.canonicalDomainOverride);
  const candidate = domain === "unknown" ? undefined : takeCandidate(domain, urlPathPattern, options.subTabLabel);
  if (!candidate || candidate.stepsJson.length === 0) return null;
  const trail = freshTrail(domain);
  // Which ends with the candidate's step, or with what came after it.
  const steps = candidate.stepsJson.length < 2 && trail.length >= 2 ? trail.slice(-mostSteps) : candidate.stepsJson;
  const { verificationAssertion } = candidate;
  const signals = new Set([...(verificationAssertion.confirmationSignals ?? []), confirmationSignal]);
  const known = listStoredPlaybooks().find(({ playbookHash }) => playbookHash === candidate.playbookHash);
  const playbook = upsertSitePlaybook({
    ...candidate,
    ...(known && isPartOf(steps, known) ? { stepsJson: known.stepsJson, learnedFor: known.learnedFor } : { stepsJson: steps }),
    localOnly: candidate.localOnly || isLocalhostOrigin,
    verificationAssertion: { ...verificationAssertion, confirmationSignals: [...signals] },
    status: "verified",
    confirmationSignal,
    successCount: Math.max(candidate.successCount, known?.successCount ?? 0) + 1,
    failCount: 0,
  });
  if (!known) newWithTask.add(playbook.playbookHash);
  deriveParameterizedSkills(playbook);
  return playbook;
}

/** Keeps the way to a view within a page. */
export function captureSubTabCandidate({ tabLabel, rawUrl, canonicalDomainOverride, intentSummary, tabSelector }: {
  tabLabel: string;
  rawUrl: string;
  canonicalDomainOverride?: string;
  intentSummary?: string;
  tabSelector?: string;
}): SitePlaybook | null {
  const name = oneLine(anonymizeLearnedText(tabLabel));
  const label = name.slice(0, 60);
  const slug = slugOf(label).replace(/^_|_$/g, "");
  const { urlPathPattern } = parseSiteUrl(rawUrl, canonicalDomainOverride);
  if (label.length < 2 || !slug) return null;
  const candidate = recordRouteCandidateStep({
    url: rawUrl,
    canonicalDomainOverride,
    subTabLabel: label,
    intentCategoryOverride: `subtab:${urlPathPattern}:${slug}`,
    intentSummary: intentSummary || `Switch sub-tab "${label}" on ${urlPathPattern}`,
    action: "click",
    ariaRole: "tab",
    // Cut, it would find nothing.
    ariaName: name,
    exactText: name,
    cssSelector: tabSelector,
    description: `Activate sub-tab "${label}" on ${urlPathPattern}`,
  });
  return candidate && promoteRouteCandidate(rawUrl, "url_progressed", { canonicalDomainOverride, subTabLabel: label });
}

/** What was done on a site for the last task, if that was within the last minutes. */
export function recentStepsOn(address: string): PlaybookStep[] {
  return freshTrail(parseSiteUrl(address).domain);
}

/** Once only: a run doesn't count twice. */
export function takeRecentSteps(address: string): PlaybookStep[] {
  const steps = recentStepsOn(address);
  recentStepTrails.delete(parseSiteUrl(address).domain);
  return steps;
}

function takeCandidate(domain: string, urlPathPattern: string, subTabLabel = ""): SitePlaybook | undefined {
  const starts = [keyOf(domain, urlPathPattern, subTabLabel), `${domain}::${urlPathPattern}::`, `${domain}::`];
  const keys = [...routeCandidateMap.keys()];
  const key = starts.map((start, index) => keys.find((some) => (index === 0 ? some === start : some.startsWith(start)))).find(Boolean) ?? "";
  const candidate = routeCandidateMap.get(key);
  routeCandidateMap.delete(key);
  return candidate;
}

function takenSteps(domain: string): RecentStepTrail["steps"] {
  const trail = recentStepTrails.get(domain);
  return trail && Date.now() - trail.updatedAt <= trailWindowMs ? trail.steps : [];
}

/** Nothing where some of the way is missing. */
function freshTrail(domain: string): PlaybookStep[] {
  const taken = takenSteps(domain);
  const steps = withoutWrongTurns(taken).reduce<PlaybookStep[]>((known, { step }) => withStep(known, step), []);
  const isWhole = taken.length < mostTaken && steps.length <= longestTrail && isWholeWay(steps);
  return isWhole ? steps.filter((step) => !isNoiseStep(step)) : [];
}

function withStep(steps: readonly PlaybookStep[], step: PlaybookStep): PlaybookStep[] {
  const last = steps.at(-1);
  const isRepeated = last && (["action", "cssSelector", "exactText", "targetUrlPattern", "key"] as const).every((field) => last[field] === step[field]);
  return isRepeated ? [...steps] : [...steps, step];
}

/** One more click on a page must not take the place of the whole way there. */
function isPartOf(steps: readonly PlaybookStep[], { stepsJson, failCount }: SitePlaybook): boolean {
  return failCount < 2 && ((steps.length === 1 && stepsJson.length > 1) || areWithin(steps, stepsJson));
}

function keyOf(domain: string, urlPathPattern: string, label: string): string {
  return `${domain}::${urlPathPattern}::${label.toLowerCase().trim() || "_"}`;
}
