/*
 * Turns four operations of a page into calls on SectionPlans, one for the folder and slug that
 * each call names. Both ways of saving go through one function, which clears the markdown of
 * secrets before it reaches the disk; listing and drift only read.
 */
import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import type { SectionPlanVersion } from "#common/operations/section-operations.ts";
import type { OperationFamily } from "../operations/operation-family.ts";
import { outcomeOf } from "../operations/outcome-of.ts";
import type { ProjectRegistry } from "../projects/project-registry.ts";
import { SectionPlans, type NewSectionPlan } from "./section-plans.ts";

interface PlanSurroundings {
  projects: ProjectRegistry;
  /** The owner's own, which no pattern finds. */
  hideSecrets: (text: string) => Promise<string>;
}

export function sectionPlanFamily({ projects, hideSecrets }: PlanSurroundings): OperationFamily {
  // Holds no plans in memory: version numbers are read from the folder, so a new object per call
  // sees the earlier ones.
  const plansOf = (cwd: string, slug: string) => new SectionPlans(projects.folderOf(cwd), slug);
  const save = async (plans: SectionPlans, plan: NewSectionPlan): Promise<{ record: SectionPlanVersion }> => {
    const { scrubbedText } = scrubSensitiveText(await hideSecrets(plan.markdown));
    return { record: await plans.save({ ...plan, markdown: scrubbedText }) };
  };

  return () => ({
    // Being async, the callback also turns a throw from plansOf into a rejection, which outcomeOf
    // gets to handle.
    atlasArchiveSectionPlan: ({ cwd, sectionSlug, sectionTitle, markdown, summary, exclusiveFiles }) => outcomeOf(async () =>
      save(plansOf(cwd, sectionSlug), { title: sectionTitle, route: "", summary, markdown, files: exclusiveFiles })),
    "studio:section-plan-save": ({ cwd, slug, title, route, markdown, scopedFiles }) => outcomeOf(async () =>
      save(plansOf(cwd, slug), { title, route, summary: "", markdown, files: scopedFiles })),
    "studio:section-plan-list": ({ cwd, slug }) => outcomeOf(async () => ({ versions: plansOf(cwd, slug).list() })),
    "studio:section-merkle-drift": ({ cwd, slug, scopedFiles }) => outcomeOf(async () => plansOf(cwd, slug).findDrift(scopedFiles)),
  });
}
