/*
 * Repairs learned workflows whose steps no longer find their target, without learning them anew. A
 * repair that worked once is stored as a canary; when the same one works again with no other in
 * between, it is written into the playbook and the canary is removed. First steps are tracked by
 * page, since the workflow may not have begun there, and other repairs by playbook and step. Both
 * ways share the cleaning, the counting and the final write. A miss is best remembered before its
 * repair is staged, because it tells which playbook the repair belongs to.
 */
import { z } from "zod";
import { entriesByName } from "#common/stored/entries.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { isAuthOrChallengeWall } from "../sites/auth-wall.ts";
import { anonymizeLearnedText } from "../sites/learned-text.ts";
import { parseSiteUrl } from "../sites/site-address.ts";
import { builtInSitePlaybooks } from "./built-in-site-playbooks.ts";
import { deriveParameterizedSkills } from "./parameterized-skills.ts";
import { normalizeSitePlaybook } from "./playbook-normalizer.ts";
import { recordPlaybookOutcome } from "./playbook-outcomes.ts";
import { outlastsRepair } from "./playbook-steps.ts";
import { listStoredPlaybooks, loadSitePlaybookStore, saveSitePlaybookStore } from "./playbook-store.ts";
import type { PlaybookStep, SitePlaybook } from "./playbook-types.ts";
import { stepSchema } from "./stored-playbook.ts";

/**
 * A promoted repair also reports staged as true, so promoted has to be checked to tell the two
 * apart. A refusal has both false and zero runs.
 */
interface SelfHealResult {
  staged: boolean;
  promoted: boolean;
  consecutiveCleanRuns: number;
  /** The repaired workflow, once it was promoted. */
  healedMacro?: SitePlaybook;
}

/**
 * The reason is given for refusals and for a repair that still waits for its second run; a
 * promoted one has none.
 */
interface StepHealResult extends SelfHealResult {
  escalateToCloudTeacher: boolean;
  repairCountUsed: number;
  reason?: string;
}

/** A repair that has worked, but not often enough to be trusted. */
interface SelfHealCanary {
  canaryKey: string;
  playbookHash: string;
  repairedStep: PlaybookStep;
  consecutiveCleanRuns: number;
  /** ISO */
  updatedAt: string;
}

/**
 * Keeps the page and the missed label along with the repair, so that the second run can still find
 * its playbook when the remembered miss is gone.
 */
interface TriggerCanary extends SelfHealCanary {
  domain: string;
  urlPathPattern: string;
  routeFamilyPattern: string;
  missedSelectorLabel: string;
  lastVerifiedSignal: string;
}

/** In one task. Who needs more should learn the whole workflow anew. */
export const maxStepRepairsPerRun = 3;
/**
 * The first success is stored with count 1, the second reaches 2 and is promoted.
 */
const neededRuns = 2;
/**
 * What a step points at. Two repairs are the same if these four agree; a different description or
 * action doesn't restart the count.
 */
const aims = ["targetUrlPattern", "exactText", "cssSelector", "ariaName"] as const;

const canary = {
  canaryKey: z.string(),
  playbookHash: z.string(),
  repairedStep: stepSchema,
  consecutiveCleanRuns: z.number(),
  updatedAt: z.string(),
};
const triggerCanaryStore = storedRecord<Record<string, TriggerCanary>>({
  key: "vyra_trigger_canaries_v1",
  schema: entriesByName(z.object({
    ...canary, domain: z.string(), urlPathPattern: z.string(), routeFamilyPattern: z.string(), missedSelectorLabel: z.string(), lastVerifiedSignal: z.string(),
  })),
  initial: {},
});
const stepCanaryStore = storedRecord<Record<string, SelfHealCanary & { stepIndex: number }>>({
  key: "vyra_step_canaries_v1",
  schema: entriesByName(z.object({ ...canary, stepIndex: z.number() })),
  initial: {},
});
/**
 * Lives in memory only, unlike the canaries, and holds one miss for each page: a later miss
 * replaces the earlier.
 */
const missedTriggers = new Map<string, { playbookHash: string; missedLabel: string }>();

/** The workflow of a page could not even begin. */
export function rememberMissedTrigger({ rawUrl, playbookHash, missedLabel = "", pageTitle }: {
  rawUrl: string;
  playbookHash: string;
  missedLabel?: string;
  pageTitle?: string;
}): boolean {
  const key = pageKeyOf(rawUrl);
  // A sign-in or challenge page hides the real one, so the miss says nothing about the playbook
  // and must not count as its failure.
  if (!key || !playbookHash || isAuthOrChallengeWall({ url: rawUrl, pageTitle })) return false;
  recordPlaybookOutcome(playbookHash, false);
  // The label may be empty, or become so once anonymized; "trigger" then stands in.
  missedTriggers.set(key, { playbookHash, missedLabel: anonymizeLearnedText(missedLabel) || "trigger" });
  return true;
}

/** Another first step that worked on this page; the second time in a row it is taken over. */
export function stageSelfHealedTrigger({ rawUrl, pageTitle, summaryText, confirmationSignal, playbookHashOverride, ...repair }: {
  rawUrl: string;
  pageTitle?: string;
  summaryText?: string;
  repairedStep: PlaybookStep;
  confirmationSignal: string;
  playbookHashOverride?: string;
}): SelfHealResult {
  const key = pageKeyOf(rawUrl);
  const { domain, urlPathPattern, routeFamilyPattern, isLocalhostOrigin } = parseSiteUrl(rawUrl);
  const missed = missedTriggers.get(key);
  const before = triggerCanaryStore.getState()[key];
  const builtIn = builtInSitePlaybooks.find((playbook) => playbook.domain === domain && playbook.urlPathPattern === urlPathPattern);
  // The caller's choice goes first, then the miss, then the playbook of the waiting canary. A
  // built-in one for exactly this domain and path is the last resort; without any there is nothing
  // to repair.
  const playbookHash = playbookHashOverride || missed?.playbookHash || before?.playbookHash || builtIn?.playbookHash;
  if (!key || !playbookHash || isAuthOrChallengeWall({ url: rawUrl, pageTitle, summaryOrDomSnippet: summaryText })) {
    return { staged: false, promoted: false, consecutiveCleanRuns: 0 };
  }
  const repairedStep = cleanStep(repair.repairedStep, "Self-healed trigger step");
  // Counting comes after cleaning, because the stored repair was cleaned too. A raw step could
  // differ from it merely by the text that was anonymized.
  const consecutiveCleanRuns = countRuns(before, playbookHash, repairedStep);
  if (consecutiveCleanRuns < neededRuns) {
    const staged: TriggerCanary = {
      canaryKey: key, playbookHash, domain, urlPathPattern, routeFamilyPattern, repairedStep, consecutiveCleanRuns,
      missedSelectorLabel: missed?.missedLabel ?? before?.missedSelectorLabel ?? "trigger",
      lastVerifiedSignal: confirmationSignal,
      updatedAt: new Date().toISOString(),
    };
    // There is one canary for each page, so another repair overwrites the waiting one and starts
    // at 1.
    triggerCanaryStore.update((store) => ({ ...store, [key]: staged }));
    return { staged: true, promoted: false, consecutiveCleanRuns };
  }

  // Stored playbooks are searched first, so that a stored copy wins over the built-in one with the
  // same hash. Where neither is found, the workflow consists of the repaired step alone.
  const base = [...listStoredPlaybooks(), ...builtInSitePlaybooks].find((playbook) => playbook.playbookHash === playbookHash);
  const [trigger, ...rest] = base?.stepsJson ?? [];
  // The repair may tell only how to open the menu; what to choose in it is then taken from the old
  // trigger.
  const { popoverFollowUpIntent = trigger?.popoverFollowUpIntent } = repairedStep;
  // Spread between the old trigger and the repair, these wipe the old selectors. Otherwise one
  // that the repair doesn't set would survive and point at the element that was missed.
  const cleared = { exactText: undefined, cssSelector: undefined, ariaName: undefined, ariaRole: undefined, popoverFollowUpSelector: undefined };
  // Two successes are added for the two runs: 5 become 7, and without a known playbook the count
  // is 3.
  const healedMacro = heal(playbookHash, {
    domain,
    urlPathPattern,
    routeFamilyPattern,
    intentCategory: base?.intentCategory ?? `self_healed_${urlPathPattern}`,
    intentSummary: base?.intentSummary ?? `Canary-verified self-healed Stage-1 selector for ${domain}${urlPathPattern}`,
    verificationAssertion: base?.verificationAssertion ?? { confirmationSignals: [confirmationSignal] },
    localOnly: base?.localOnly || isLocalhostOrigin,
    learnedFor: base?.learnedFor,
    stepsJson: [{ ...trigger, ...cleared, ...repairedStep, popoverFollowUpIntent }, ...rest],
    successCount: (base?.successCount ?? 1) + 2,
    confirmationSignal,
  });
  // Cleared only after the playbook is written. The next repair on this page has to prove itself
  // in two runs again.
  missedTriggers.delete(key);
  triggerCanaryStore.update(({ [key]: _done, ...others }) => others);
  return { staged: true, promoted: true, consecutiveCleanRuns, healedMacro };
}

/** The same for any step of a known workflow. */
export function stageSelfHealedStepRepair({ rawUrl, playbookHash, confirmationSignal, sessionRepairCount, pageTitle, ...repair }: {
  rawUrl: string;
  playbookHash: string;
  stepIndex: number;
  repairedStep: PlaybookStep;
  confirmationSignal: string;
  sessionRepairCount: number;
  pageTitle?: string;
}): StepHealResult {
  // Negative counts become 0 and fractions are cut off, so 1.9 counts as 1.
  const repairCountUsed = Math.max(0, Math.floor(sessionRepairCount));
  const refuse = (reason: string, escalateToCloudTeacher = false) =>
    ({ staged: false, promoted: false, consecutiveCleanRuns: 0, escalateToCloudTeacher, repairCountUsed, reason });
  // The cap is checked before all else, and this is the only refusal that asks for escalation.
  // With a maximum of 3, counts 0 to 2 pass and 3 is refused.
  if (repairCountUsed >= maxStepRepairsPerRun) {
    return refuse(`repair_cap_exceeded_remap_needed (max ${maxStepRepairsPerRun} surgical step repairs/run)`, true);
  }
  if (!rawUrl || rawUrl === "about:blank" || !playbookHash) return refuse("missing_url_or_playbook_hash");
  if (isAuthOrChallengeWall({ url: rawUrl, pageTitle })) return refuse("transient_wall_rejected");
  // Only stored playbooks are looked through here; the repair of a trigger also considers built-in
  // ones.
  const playbook = listStoredPlaybooks().find((stored) => stored.playbookHash === playbookHash);
  if (!playbook?.stepsJson.length) return refuse("playbook_not_found");

  const { stepsJson, playbookVersion = 1, successCount, updatedAt } = playbook;
  // An index out of range is moved to the nearest step: with four steps, 9 becomes 3 and -2
  // becomes 0.
  const stepIndex = Math.min(Math.max(0, Math.floor(repair.stepIndex)), stepsJson.length - 1);
  const repairedStep = cleanStep(repair.repairedStep, `Self-healed step #${stepIndex + 1}`);
  // The index is part of the key, so repairs of different steps are counted apart.
  const key = `${playbookHash}::step_${stepIndex}`;
  const consecutiveCleanRuns = countRuns(stepCanaryStore.getState()[key], playbookHash, repairedStep);
  // No count is kept here. The caller has to hand the raised number back as sessionRepairCount, or
  // the cap never takes effect.
  const result = { staged: true, consecutiveCleanRuns, escalateToCloudTeacher: false, repairCountUsed: repairCountUsed + 1 };
  if (consecutiveCleanRuns < neededRuns) {
    const staged = { canaryKey: key, playbookHash, stepIndex, repairedStep, consecutiveCleanRuns, updatedAt: new Date().toISOString() };
    stepCanaryStore.update((store) => ({ ...store, [key]: staged }));
    return { ...result, promoted: false, reason: "staged_canary_awaiting_second_clean_run" };
  }
  // The other steps stay as they are, and the version rises by one, from 1 where none was set.
  const healedMacro = heal(playbookHash, {
    ...playbook,
    stepsJson: stepsJson.map((step, index) => (index === stepIndex ? { ...step, ...repairedStep } : step)),
    playbookVersion: playbookVersion + 1,
    // Where they can't be kept whole, there is no way back to them.
    previousStepsJson: outlastsRepair(stepsJson) ? stepsJson : undefined,
    previousVersionUpdatedAt: updatedAt,
    successCount: Math.max(1, successCount) + 1,
    confirmationSignal,
  });
  stepCanaryStore.update(({ [key]: _done, ...others }) => others);
  return { ...result, promoted: true, healedMacro };
}

export function forgetRepairs(): void {
  missedTriggers.clear();
  triggerCanaryStore.update(() => ({}));
  stepCanaryStore.update(() => ({}));
}

/** Under the key that the playbook has had, by which everybody knows it. */
function heal(playbookHash: string, repaired: Partial<SitePlaybook>): SitePlaybook {
  // The hash is set after normalizing, so that it wins over whatever the normalizer returns.
  // Earlier failures are wiped, as they belong to the step that was replaced.
  const healed = { ...normalizeSitePlaybook({ ...repaired, failCount: 0, status: "verified" }), playbookHash };
  saveSitePlaybookStore(loadSitePlaybookStore().set(playbookHash, healed));
  deriveParameterizedSkills(healed);
  return healed;
}

/** In a row, and with this very repair. */
function countRuns(before: SelfHealCanary | undefined, playbookHash: string, repairedStep: PlaybookStep): number {
  // A missing field and an empty one count as equal. A canary of another playbook on the same page
  // doesn't count.
  const isSame = before?.playbookHash === playbookHash
    && aims.every((field) => (before.repairedStep[field] ?? "") === (repairedStep[field] ?? ""));
  return isSame ? before.consecutiveCleanRuns + 1 : 1;
}

/** Only with the fields that the repair has. */
function cleanStep({ description, ...step }: PlaybookStep, usualDescription: string): PlaybookStep {
  const cleaned: PlaybookStep = { ...step, description: anonymizeLearnedText(description || usualDescription) };
  for (const field of aims) {
    // An empty field is deleted instead of kept, since a repaired step is spread over the old one
    // and would blank the value there.
    if (step[field]) cleaned[field] = anonymizeLearnedText(step[field]);
    else delete cleaned[field];
  }
  return cleaned;
}

/** "" for what is no page of a site. */
function pageKeyOf(address: string): string {
  // Built from the path pattern, so pages that share a pattern share their misses and canaries.
  const { domain, urlPathPattern } = parseSiteUrl(address);
  return domain === "unknown" ? "" : `${domain}::${urlPathPattern}`;
}
