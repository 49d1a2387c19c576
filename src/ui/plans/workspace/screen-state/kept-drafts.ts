import { z } from "zod";
import { planChecklistItemSchema } from "#common/plans/plan-record.ts";
import { storedList } from "#platform/storage/stored-list.ts";

export const editedPlanSchema = z.object({
  /** Missing as long as the text's own heading is the title. */
  title: z.string().optional(),
  markdown: z.string(),
  /** The version that the owner began with, and its steps at that time. */
  basedOn: z.number(),
  steps: z.array(planChecklistItemSchema).readonly(),
  /** The plan was begun with this text, and goes with it. */
  isNew: z.boolean().optional(),
});
export type EditedPlan = z.infer<typeof editedPlanSchema>;

/** The host holds a copy of the page's store, and a plan may be long. */
const mostDrafts = 10;
const drafts = storedList({
  key: "daravor_plan_drafts_v1",
  schema: z.object({ planKey: z.string(), keptAt: z.number(), edited: editedPlanSchema }),
  idOf: ({ planKey }) => planKey,
  compare: (one, other) => other.keptAt - one.keptAt,
});

/** For the owner who comes back in another window, such as after a crash of the browser. Without a text there is none any more. */
export function keepDraft(planKey: string, edited: EditedPlan | undefined): void {
  drafts.update((all) => {
    const others = all.filter((draft) => draft.planKey !== planKey);
    return edited ? [{ planKey, keptAt: Date.now(), edited }, ...others].slice(0, mostDrafts) : others;
  });
}

export function findDraft(planKey: string): EditedPlan | undefined {
  return drafts.getState().find((draft) => draft.planKey === planKey)?.edited;
}
