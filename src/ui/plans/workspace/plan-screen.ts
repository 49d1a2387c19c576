import type { PlanArtifact } from "#common/plans/plan-record.ts";
import { planKeyText, type PlanKey } from "#plans/store/fetch-plan.ts";
import { headOf } from "#plans/store/plan-revision.ts";
import { observable } from "#platform/state/observable.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";

export type PlanPage = "text" | "changes" | "notes" | "effort";

export interface EditedPlan {
  title: string;
  markdown: string;
  /** The version that the owner began with. */
  basedOn: number;
}

/** How the owner left a plan: what he was looking at, and what he has typed and not sent off yet. */
interface PlanScreen {
  page?: PlanPage;
  /** While it is there, the plan is open in the editor. */
  edited?: EditedPlan;
  note?: string;
  wish?: string;
}

/** By plan, so that a look at another one costs nothing. */
const screens = observable<Readonly<Record<string, PlanScreen>>>({});
const untouched: PlanScreen = {};

export function usePlanScreen(plan: PlanKey): PlanScreen {
  return useServiceState(screens, (all) => all[planKeyText(plan)] ?? untouched);
}

export function changePlanScreen(plan: PlanKey, change: PlanScreen): void {
  const id = planKeyText(plan);
  screens.update((all) => ({ ...all, [id]: { ...all[id], ...change } }));
}

/** At the text that the owner had begun, if there is one. */
export function openEditor(plan: PlanArtifact): void {
  const { title, version } = plan;
  const { edited = { title, markdown: headOf(plan)?.markdown ?? "", basedOn: version } } = screens.getState()[planKeyText(plan)] ?? untouched;
  changePlanScreen(plan, { edited });
}
