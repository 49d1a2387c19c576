/*
 * Counts how often in a row a learned workflow has worked, for each domain, path pattern and
 * category. Clean runs raise the stored count, and a failed step sets it to zero for all workflows
 * of that page. A second failure with no clean run between removes the count and the skill pack
 * made from the workflow.
 */
import { z } from "zod";
import { entriesByName } from "#common/stored/entries.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { computePlaybookHash } from "../../playbooks/playbook-normalizer.ts";
import { parseSiteUrl } from "../../sites/site-address.ts";
import { dropSkillPack } from "../skill-packs.ts";
import { learnedSkillId } from "./skill-markdown.ts";

/**
 * A count of 0 is no fresh entry, as those begin at 1: it marks a workflow that has failed since
 * its last clean run.
 */
const canarySchema = z.object({
  /** "<domain>::<path>::<category>" */
  canaryKey: z.string(),
  playbookHash: z.string(),
  domain: z.string(),
  urlPathPattern: z.string(),
  intentCategory: z.string(),
  consecutiveCleanRuns: z.number(),
  /** ISO */
  lastVerifiedAt: z.string(),
});
type SiteLearningCanary = z.infer<typeof canarySchema>;

const mostCanaries = 300;
const canaries = storedRecord<Record<string, SiteLearningCanary>>({
  key: "vyra_site_learning_canaries_v1", schema: entriesByName(canarySchema), initial: {},
});

/** Gives how often in a row the workflow has worked by now. */
export function countCleanRun({ domain, urlPathPattern, intentCategory }: Pick<SiteLearningCanary, "domain" | "urlPathPattern" | "intentCategory">): number {
  const canaryKey = `${domain}::${urlPathPattern}::${intentCategory}`;
  // Taken out and put back at the end, the entry becomes the newest. Beyond 300 the slice then
  // drops the one whose last clean run is longest ago.
  canaries.update(({ [canaryKey]: known, ...others }) => {
    const canary = {
      canaryKey, playbookHash: computePlaybookHash(domain, urlPathPattern, intentCategory), domain, urlPathPattern, intentCategory,
      consecutiveCleanRuns: (known?.consecutiveCleanRuns ?? 0) + 1, lastVerifiedAt: new Date().toISOString(),
    };
    return Object.fromEntries([...Object.entries(others), [canaryKey, canary] as const].slice(-mostCanaries));
  });
  return canaries.getState()[canaryKey]?.consecutiveCleanRuns ?? 1;
}

/**
 * Only the counts go, the skill packs stay. Until a workflow has run cleanly again, a failure on
 * its page has no effect.
 */
export function forgetCleanRuns(): void {
  canaries.update(() => ({}));
}

/** A step on the page has failed. After the second time without a clean run between, the skill is gone too. */
export function endCleanRuns(address: string): void {
  const { domain, urlPathPattern } = parseSiteUrl(address);
  const isOfPage = (canary: SiteLearningCanary) => canary.domain === domain && canary.urlPathPattern === urlPathPattern;
  const ofPage = Object.values(canaries.getState()).filter(isOfPage);
  if (ofPage.length === 0) return;
  // Works on the counts from before the update below. With 3 clean runs, a first failure leaves 0
  // and the pack stays; the next one finds 0 and drops it. A clean run between makes it 1, and the
  // pack is spared once more.
  for (const { intentCategory, consecutiveCleanRuns } of ofPage) {
    if (consecutiveCleanRuns === 0) dropSkillPack(learnedSkillId(domain, intentCategory));
  }
  canaries.update((known) => Object.fromEntries(Object.entries(known).flatMap(([key, canary]) => {
    if (!isOfPage(canary)) return [[key, canary]];
    return canary.consecutiveCleanRuns === 0 ? [] : [[key, { ...canary, consecutiveCleanRuns: 0 }]];
  })));
}
