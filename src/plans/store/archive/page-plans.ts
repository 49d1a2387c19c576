/*
 * Keeps scrubbed copies of plans in a stored list of the page, behind the same operations that a
 * host offers. A save is checked against the change number it was based on, merged with the copy
 * that is there, scrubbed, cut to the last revisions and put at the front of the list, where the
 * limits can't drop it. Reads and deletions go by company and plan. Callers have to expect a
 * refused save, either because the plan has changed or because there is no room.
 */
import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import { storedPlanSchema, type PlanOperations, type SavedPlan, type StoredPlan } from "#common/operations/plan-operations.ts";
import type { PlanArtifact, PlanHead, PlanKey, PlanRevision } from "#common/plans/plan-record.ts";
import { storedList } from "#platform/storage/stored-list.ts";
import { isSamePlan, planKeyText } from "../plan-key.ts";
import { compactPlanSummary } from "../plan-summary.ts";
import { planAfterSave } from "./saved-plan.ts";

/** Of a company, and how many characters they may take together. */
const mostPlanCopies = 8;
const longestPlanCopies = 1_000_000;
const mostRevisions = 6;
const copies = storedList<StoredPlan>({
  key: "daravor_plan_copies_v1",
  schema: storedPlanSchema,
  idOf: ({ plan }) => planKeyText(plan),
  compare: (one, other) => other.plan.updatedAt - one.plan.updatedAt,
});

/**
 * Plans in the page's own store, for a studio without a host. Every script of the page can read that, so secrets are
 * taken out; and it is small, so only the newest plans and revisions find room.
 */
export const pagePlans: PlanOperations = {
  plansList: async ({ companyEntityId }) => ({ ok: true, plans: copiesOf(companyEntityId).map(({ plan }) => compactPlanSummary(plan)) }),
  plansGet: async (key) => ({ ok: true, stored: findCopy(key) }),
  plansSave: async (saved) => {
    const before = findCopy(saved);
    // A plan without a copy counts as change 0. With a copy at 3, a save based on 2 is refused,
    // and `isOutdated` tells the caller to read again and retry.
    if ((before?.change ?? 0) !== saved.basedOn) {
      return { ok: false, isOutdated: true, error: "Another window has changed this plan meanwhile." };
    }
    const copy = { plan: copyOf(saved, before?.plan), change: saved.basedOn + 1 };
    // The new copy has to stand first, since `withinLimits` keeps only that place in any case; the
    // former copy of the same plan is taken out.
    const isStored = copies.update((all) => withinLimits([copy, ...all.filter(({ plan }) => !isSamePlan(plan, copy.plan))]));
    if (isStored) return { ok: true, change: copy.change };
    // Undoes the failed save: the earlier copy takes the place of the new one, or the entry goes
    // when there was none.
    copies.update((all) => all.flatMap((other) => (isSamePlan(other.plan, copy.plan) ? (before ?? []) : other)));
    return { ok: false, isOutdated: false, error: "The browser has no room left for this plan." };
  },
  plansDelete: async (key) => {
    if (findCopy(key)) copies.update((all) => all.filter(({ plan }) => !isSamePlan(plan, key)));
  },
};

export function copiesOf(companyEntityId: string): StoredPlan[] {
  return copies.getState().filter(({ plan }) => plan.companyEntityId === companyEntityId);
}

function findCopy(key: PlanKey): StoredPlan | null {
  return copies.getState().find(({ plan }) => isSamePlan(plan, key)) ?? null;
}

/**
 * Only the head and the changed revisions need scrubbing; the others come from `before`, which was
 * scrubbed when it was saved. Versions cut away earlier are skipped in the merge: with 5 to 10
 * kept, saving 11 leaves 6 to 11.
 */
function copyOf(saved: SavedPlan, before: PlanArtifact | undefined): PlanArtifact {
  const { head, changed } = saved;
  const copy = planAfterSave({ ...saved, head: headWithoutSecrets(head), changed: changed.map(withoutSecrets) }, before);
  return { ...copy, revisions: copy.revisions.slice(-mostRevisions) };
}

function headWithoutSecrets(head: PlanHead): PlanHead {
  return { ...head, title: scrubbed(head.title), topBullets: head.topBullets.map(scrubbed) };
}

/** A heading of the text stands in many more places. */
function withoutSecrets({ receipt, ...revision }: PlanRevision): PlanRevision {
  // The `&&` below leaves a missing title or receipt missing.
  return {
    ...revision,
    title: revision.title && scrubbed(revision.title),
    markdown: scrubbed(revision.markdown),
    changeSummary: scrubbed(revision.changeSummary),
    receipt: receipt && {
      ...receipt,
      addedSections: receipt.addedSections.map(scrubbed),
      updatedSections: receipt.updatedSections.map(scrubbed),
      autoRestoredSections: receipt.autoRestoredSections.map(scrubbed),
    },
    checklist: revision.checklist.map((step) => ({ ...step, phase: scrubbed(step.phase), label: scrubbed(step.label) })),
    comments: revision.comments.map((note) => ({ ...note, sectionHeading: scrubbed(note.sectionHeading), comment: scrubbed(note.comment) })),
  };
}

/**
 * Takes one argument only, so `map` can call it directly without its index reaching the scrubber.
 */
function scrubbed(text: string): string {
  return scrubSensitiveText(text).scrubbedText;
}

/** The first one stays in any case: it has just been saved. */
function withinLimits(all: readonly StoredPlan[]): StoredPlan[] {
  const counts = new Map<string, { plans: number; characters: number }>();
  // A copy that finds no room isn't counted, so a smaller one after it may still fit: of 600,000,
  // 500,000 and 300,000 characters in one company, the first and third stay. The very first counts
  // too, even when it is over the limit by itself.
  return all.filter((copy, index) => {
    const company = copy.plan.companyEntityId;
    const count = counts.get(company) ?? { plans: 0, characters: 0 };
    const characters = count.characters + JSON.stringify(copy).length;
    const hasRoom = index === 0 || (count.plans < mostPlanCopies && characters <= longestPlanCopies);
    if (hasRoom) counts.set(company, { plans: count.plans + 1, characters });
    return hasRoom;
  });
}
