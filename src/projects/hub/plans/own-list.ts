import type { ChecklistStep } from "#bots/manager/checklist.ts";
import { isAuthoredPlan, milestonesHeading, nameIn, nameOf, notesHeading, sectionHead, sectionsOf } from "./milestones.ts";

type Steps = readonly ChecklistStep[];

/** The owner may have a list of the milestones under a heading of his own, in any language: it is the milestone section, or goes on there. Else each would stand twice. */
export function withOneList(masterPlan: string, steps: Steps, before: Steps): string {
  const known = new Set(before.map(nameOf));
  return withListTakenIn(withUsualHeading(masterPlan, [...steps, ...before]), steps.filter((step) => !known.has(nameOf(step))));
}

export function withUsualHeading(masterPlan: string, steps: Steps): string {
  const list = sectionHead.test(masterPlan) ? undefined : findOwnList(masterPlan, steps);
  return sectionsOf(masterPlan).map((section) => (section === list ? section.replace(/^.*/, milestonesHeading) : section)).join("");
}

/** Only a list whose steps have all just become milestones: what he takes out of the section later, such as for this week, has its own place. */
function withListTakenIn(masterPlan: string, newSteps: Steps): string {
  const list = findOwnList(masterPlan, newSteps);
  const sections = sectionsOf(masterPlan).filter((section) => section !== list);
  const milestones = sections.find((section) => sectionHead.test(section));
  if (!list || !milestones) return masterPlan;
  const names = new Set(newSteps.map(nameOf));
  const [listed, known] = [list, milestones].map((section) => section.split("\n").map(nameIn).filter(Boolean));
  if (!listed?.every((name) => names.has(name) && !known?.includes(name))) return masterPlan;
  const joined = `${milestones.trimEnd()}\n${list.replace(/^.*\n/, "").trim()}\n\n`;
  return sections.map((section) => (section === milestones ? joined : section)).join("");
}

/** The only section of another name that holds any of these steps, if it holds little else. */
function findOwnList(masterPlan: string, steps: Steps): string | undefined {
  if (isAuthoredPlan(masterPlan)) return undefined;
  const names = new Set(steps.map(nameOf).filter(Boolean));
  const countSteps = (section: string) => section.split("\n").filter((line) => names.has(nameIn(line))).length;
  const ownSections = sectionsOf(masterPlan).filter((section) => !section.startsWith(notesHeading) && !sectionHead.test(section));
  const [list, ...others] = ownSections.filter((section) => countSteps(section) > 0);
  if (!list?.startsWith("##") || others.length > 0 || /^###/m.test(list)) return undefined;
  const [, ...lines] = list.split("\n").filter((line) => /^\S/.test(line));
  return countSteps(list) * 2 > lines.length ? list : undefined;
}
