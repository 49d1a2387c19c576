/*
 * Applies a title, section contents, a diagram and step marks to a plan's Markdown, in this order.
 * The text is split into title line, preamble and sections, which the helpers change in place, and
 * is joined again before the steps are set. So an update can mark a step that an operation of the
 * same call has just written. A bare step id is looked up in the checklist of the text as it came
 * in, since the operations may have added or removed steps before it.
 */
import type { PlanChecklistItem } from "#common/plans/plan-record.ts";
import { oneLine } from "#common/text/one-line.ts";
import type { PlanChecklistUpdate, PlanSectionOperation } from "../../store/plan-types.ts";
import {
  type BlueprintSection, type BlueprintSectionSplit, checklistHeading, diagramHeading, joinBlueprintSections, sectionOf,
  liftSections, lowerSections, raiseHeadings, splitBlueprintSections,
} from "../blueprint-sections.ts";
import { firstMermaidDiagram, writeMermaidDiagram } from "../mermaid-hygiene.ts";
import { withWholeBoxes } from "../normalize-plan-markdown.ts";
import { boxMarks, parseBlueprintMarkdown, rewritePlanCheckboxes } from "../parse-blueprint.ts";
import { linesOf, readPlanLines, type PlanLine } from "../plan-lines.ts";
import { stepsNamed } from "../same-steps.ts";
import { pairSections } from "./merge-sections.ts";
import { writeSubsection } from "./write-subsection.ts";

export interface BlueprintChanges {
  newTitle?: string;
  operations?: readonly PlanSectionOperation[];
  mermaidDiagram?: string;
  checklistUpdates?: readonly PlanChecklistUpdate[];
  /** An operation without content takes its section away. */
  allowSectionRemovals?: boolean;
}

/** The text with single changes made in it. Made in an empty one, they are a plan of their own. */
export function patchBlueprint(
  markdown: string,
  { newTitle, operations = [], mermaidDiagram = "", checklistUpdates = [], allowSectionRemovals }: BlueprintChanges,
): string {
  const lifted = liftSections(markdown);
  const plan = splitBlueprintSections(lifted.markdown);
  const title = withoutMarks(newTitle);
  if (title) plan.h1Line = `# ${title}`;
  for (const { heading, content } of operations) {
    // The content is raised like the plan, because the lowering at the end goes over the joined
    // text as a whole. Each operation sees what the earlier ones wrote.
    writeSections(plan, { heading, content: lifted.isLifted ? raiseHeadings(content) : content }, allowSectionRemovals);
  }
  if (mermaidDiagram.trim()) writeDiagram(plan, mermaidDiagram);
  const patched = updateSteps(joinBlueprintSections(plan), checklistUpdates, parseBlueprintMarkdown(markdown).checklist);
  return lifted.isLifted ? lowerSections(patched) : patched;
}

/**
 * "## Launch" becomes "Launch", while "#1 goal" keeps its sign, as no space follows it. A missing
 * title gives an empty text, which callers take as no new title.
 */
export function withoutMarks(title = ""): string {
  return oneLine(title).replace(/^#+\s+/, "");
}

/** Writes the content in the place of the section of that name, or behind the others. */
function writeSections(plan: BlueprintSectionSplit, { heading, content }: PlanSectionOperation, allowRemovals = false): void {
  for (const written of sectionsIn(heading, content)) {
    const [same] = pairSections([written], plan.sections).values();
    // An empty body removes the section only when removals are allowed; otherwise the old text
    // stays. Content without a partner is offered to writeSubsection first and goes to the end
    // only when that declines. Removing a section that isn't there adds nothing.
    if (same && written.body) same.body = written.body;
    else if (same && allowRemovals) plan.sections.splice(plan.sections.indexOf(same), 1);
    else if (!same && !writeSubsection(plan, written, allowRemovals) && (written.body || !allowRemovals)) plan.sections.push(written);
  }
}

/**
 * Text before the first heading goes under the given name, and the sections after it keep their
 * own titles. Empty content gives one section with an empty body, which is how a removal is asked
 * for. If the content starts with its only heading, the given name wins over it; with several
 * sections, their own titles win.
 */
function sectionsIn(heading: string, content: string): BlueprintSection[] {
  const { preamble, sections } = splitBlueprintSections(withWholeBoxes(content));
  const [first, second] = sections;
  if (preamble || !first) return [sectionOf(heading.trim() || "General", preamble), ...sections];
  // Models like to begin the content with its heading, at times in other words.
  return second || !heading.trim() ? sections : [sectionOf(heading, first.body)];
}

function writeDiagram(plan: BlueprintSectionSplit, diagram: string): void {
  // The section for the diagram comes first even when it holds none yet; then any section with a
  // diagram, then the preamble. Only without all of these does a new section open the plan.
  const place =
    plan.sections.find(({ semanticSlot }) => semanticSlot === "slot_visual_architecture_map") ??
    plan.sections.find(({ body }) => firstMermaidDiagram(body) !== undefined);
  if (place) place.body = writeMermaidDiagram(place.body, diagram);
  else if (firstMermaidDiagram(plan.preamble) !== undefined) plan.preamble = writeMermaidDiagram(plan.preamble, diagram);
  else plan.sections.unshift(sectionOf(diagramHeading, writeMermaidDiagram("", diagram)));
}

/** Sets the steps' marks, and adds the steps that aren't there. `numbered` is the list that the steps' ids count in. */
function updateSteps(markdown: string, updates: readonly PlanChecklistUpdate[], numbered: readonly PlanChecklistItem[]): string {
  // "plan_step_2" takes on the label and phase of that step, so it is then found by its words.
  // "(plan_step_2) Build" keeps its label and yields just the id, which helps to choose among
  // steps of the same name.
  const named = updates.map(({ label, status }) => {
    const step = numbered.find(({ id }) => id === label.trim());
    return { id: step?.id ?? /^\((plan_step_\d+)\)/.exec(label.trim())?.[1], label: step?.label ?? label, phase: step?.phase, status };
  });
  const { checklist } = parseBlueprintMarkdown(markdown);
  const added: NamedStep[] = [];
  // The status is set on the parsed step itself, so the next update sees it: two updates that set
  // "Run the tests" to done mark the first open one, then the second. With none left open, the
  // first is set again and no copy is added.
  for (const update of named) {
    const step = findStep(checklist, update);
    if (step) step.status = update.status;
    else added.push(update);
  }
  return addSteps(rewritePlanCheckboxes(markdown, checklist), added);
}

type NamedStep = Pick<PlanChecklistItem, "label" | "status"> & { id?: string; phase?: string };

/** Plans repeat steps such as "Run the tests": then the next one that is still to be changed. */
function findStep(steps: readonly PlanChecklistItem[], { id, label, phase, status }: NamedStep): PlanChecklistItem | undefined {
  const same = stepsNamed(steps, label);
  return (
    same.find((step) => step.id === id) ??
    same.find((step) => step.phase === phase) ??
    same.find((step) => step.status !== status) ??
    same[0]
  );
}

type StepLine = Extract<PlanLine, { kind: "step" }>;

function stepLinesIn(text: string): StepLine[] {
  return readPlanLines(linesOf(text)).filter((read): read is StepLine => read.kind === "step");
}

/** Behind the last step: below them may stand a remark. A list with numbers goes on counting. */
function withStepsAdded(body: string, added: readonly string[]): string {
  const lines = body ? linesOf(body) : [];
  const steps = stepLinesIn(body);
  // Only steps that aren't indented set the number: after "3." two added steps become "4." and
  // "5.". A bullet gives NaN, and the added steps keep their "-".
  const number = Number.parseInt(steps.findLast(({ before }) => /^\S/.test(before))?.before ?? "", 10);
  const listed = number ? added.map((step, index) => step.replace("-", `${number + 1 + index}.`)) : added;
  const last = lines.lastIndexOf(steps.at(-1)?.line ?? "");
  return steps.length === 0 ? [...lines, ...added].join("\n") : lines.toSpliced(last + 1, 0, ...listed).join("\n");
}

function addSteps(markdown: string, steps: readonly NamedStep[]): string {
  // An id in brackets before the words is cut off, and a label that is empty or a mere unknown id
  // is dropped, so that no step is called "plan_step_9".
  const lines = steps
    .map(({ label, status }) => ({ label: oneLine(label.replace(/^\s*\(plan_step_\d+\)/, "")), status }))
    // A number that no step has.
    .filter(({ label }) => label && !/^plan_step_\d+$/.test(label))
    .map(({ label, status }) => `- [${boxMarks[status]}] ${label}`);
  if (lines.length === 0) return markdown;
  const plan = splitBlueprintSections(markdown);
  // The checklist section wins even without steps in it; after it comes the last section that has
  // some, then the preamble, and at last a new section at the end.
  const place = plan.sections.find(({ semanticSlot }) => semanticSlot === "slot_execution_checklist")
    ?? plan.sections.findLast(({ body }) => stepLinesIn(body).length > 0);
  if (place) place.body = withStepsAdded(place.body, lines);
  else if (stepLinesIn(plan.preamble).length > 0) plan.preamble = withStepsAdded(plan.preamble, lines);
  else plan.sections.push(sectionOf(checklistHeading, lines.join("\n")));
  return joinBlueprintSections(plan);
}
