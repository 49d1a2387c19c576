import type { PlanArtifact, PlanKey } from "#common/plans/plan-record.ts";
import { planKeyText } from "#plans/store/plan-key.ts";
import { headOf } from "#plans/store/plan-revision.ts";
import { observable } from "#platform/state/observable.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { findDraft, type EditedPlan } from "./kept-drafts.ts";
import { keepScreensSoon, readKeptScreens, type PlanScreen, type PlanScreens } from "./kept-screens.ts";

/** In place of a part of it. */
export const wholePlan = "all";

export type PlanPage = NonNullable<PlanScreen["page"]>;

/** By plan, so that a look at another one costs nothing. */
const screens = observable<PlanScreens>(readKeptScreens());

/** One thing of it: a letter typed in a field must not draw the plan again. */
export function usePlanScreen<Name extends keyof PlanScreen>(plan: PlanKey, name: Name): PlanScreen[Name] {
  return useServiceState(screens, (all) => all[planKeyText(plan)]?.[name]);
}

export function changePlanScreen(plan: PlanKey, change: PlanScreen): void {
  const id = planKeyText(plan);
  // An editor that has only been opened holds none of the owner's words.
  const isWritten = "edited" in change && screens.getState()[id]?.edited !== undefined;
  screens.update((all) => ({ ...all, [id]: { ...all[id], ...change } }));
  keepScreensSoon(screens.getState(), isWritten ? id : undefined);
}

/** At the text that the owner had begun, if there is one. */
export function openEditor(plan: PlanArtifact): void {
  const id = planKeyText(plan);
  changePlanScreen(plan, { edited: screens.getState()[id]?.edited ?? findDraft(id) ?? textOf(plan) });
}

/** The plan as it stands, to be edited. */
export function textOf(plan: PlanArtifact): EditedPlan {
  const { title, version: basedOn } = plan;
  const { markdown = "", checklist: steps = [] } = headOf(plan) ?? {};
  return { title: headingOf(markdown)?.trim() === title ? undefined : title, markdown, basedOn, steps };
}

const firstHeading = /^(\s*# )([^\n]*)/;

/** As it is typed, blanks at its end included. */
export function headingOf(markdown: string): string | undefined {
  return firstHeading.exec(markdown)?.[2];
}

export function withHeading(markdown: string, heading: string): string {
  return markdown.replace(firstHeading, (_, mark: string) => mark + heading);
}
