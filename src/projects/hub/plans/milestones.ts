import type { ChecklistStep } from "#bots/manager/checklist.ts";
import { withWholeBox } from "#common/plans/whole-box.ts";
import { oneLine } from "#common/text/one-line.ts";

export const milestonesHeading = "## Milestones & Order of Operations";
/** What it quotes may hold boxes, too, and they are about other things. */
export const notesHeading = "## Discovery & Brainstorm Highlights (from NOTES.md)";
/** For a project that has none yet. */
export const usualMilestones = [
  "Phase 1: Architecture, Data Models & Core Scaffolding",
  "Phase 2: Primary Feature & UI Implementation",
  "Phase 3: End-to-End Playwright QA & Anti-Stub Diff Audit",
].map((step): ChecklistStep => ({ id: "", step, verification: "", status: "pending" }));
export const sectionHead = /^##[ \t]*Milestones\b/im;
/** Whoever else writes in the plan has bullets of his own, or numbers. */
const checkbox = /^(?:[-*+]|\d+\.)\s+\[([ xX~/-])\]\s+(.*?)(?: \*\((?:IN PROGRESS|BLOCKED\/FAILED)\)\*)?(?: — \*Verification: .*\*)?\s*$/;
const marks: Partial<Record<ChecklistStep["status"], string>> = { in_progress: " *(IN PROGRESS)*", failed: " *(BLOCKED/FAILED)*" };
const longestCompiled = 4000;

/** The owner or a planner has written it: no compiled plan takes its place. */
export function isAuthoredPlan(masterPlan: string): boolean {
  return masterPlan.length >= longestCompiled
    || masterPlan.includes("Active Phased Execution Checklist")
    || /^- \[[ xX]\] \*\*Phase \d/m.test(masterPlan);
}

export function checklistLine(step: ChecklistStep, mark = marks[step.status] ?? ""): string {
  const { status, verification } = step;
  return `- [${status === "done" ? "x" : " "}] ${nameOf(step)}${mark}${verification.trim() && ` — *Verification: ${oneLine(verification)}*`}`;
}

/** The master plan with these steps in its milestone section. Null for one that has no such section and was written by hand. */
export function withMilestones(masterPlan: string, steps: readonly ChecklistStep[], before: readonly ChecklistStep[]): string | null {
  const section = [milestonesHeading, "", ...linesWithParts(masterPlan, steps)].join("\n");
  const found = findSection(masterPlan);
  if (!found) return isAuthoredPlan(masterPlan) ? null : `${masterPlan.trim()}\n\n${section}\n`;
  const others = othersLinesIn(masterPlan, [...steps, ...before]);
  const rest = masterPlan.slice(found.end).trim();
  return `${[masterPlan.slice(0, found.start).trim(), section, others, rest].filter(Boolean).join("\n\n")}\n`;
}

/** Each step with the parts that somebody has written below its line. */
export function linesWithParts(masterPlan: string, steps: readonly ChecklistStep[], lineOf = (step: ChecklistStep) => checklistLine(step)): string[] {
  const points: { name: string; parts: string[] }[] = [];
  for (const { text, partOf } of linesInSection(masterPlan)) {
    if (partOf) points.at(-1)?.parts.push(text);
    else points.push({ name: nameInList(text), parts: [] });
  }
  return steps.flatMap((step) => [lineOf(step), ...pointsOf(step, steps, points).flatMap(({ parts }) => parts)]);
}

/** Plans repeat steps such as "Run the tests": the second point of that name is about the second step. */
function pointsOf<Point extends { name: string }>(step: ChecklistStep, steps: readonly ChecklistStep[], points: readonly Point[]): Point[] {
  const alike = steps.filter((other) => nameOf(other) === nameOf(step));
  return points.filter(({ name }) => name === nameOf(step)).filter((_point, index) => index % alike.length === alike.indexOf(step));
}

/** What somebody else has written into the milestone section, steps of his own too, and the usual ones that he has worked on. */
export function othersLinesIn(masterPlan: string, steps: readonly ChecklistStep[]): string {
  const names = new Set(steps.map(nameOf).filter(Boolean));
  const lines = linesInSection(masterPlan);
  const untouched = usualMilestones.filter((step) => !lines.some(({ partOf }) => partOf === step.step)).map((step) => checklistLine(step));
  const others = lines.filter(({ text, partOf }) => !names.has(partOf || nameInList(text)) && !untouched.includes(text));
  return others.map(({ text }) => text).join("\n").trim();
}

/** Who copies a step out of the plan copies its marks, too. */
export function nameOf({ step }: ChecklistStep): string {
  return nameIn(`- [ ] ${oneLine(step)}`);
}

export function nameIn(line: string): string {
  return oneLine(readPoint(line)?.[2] ?? "");
}

/** Who has taken a step's box away still means that step. */
function nameInList(line: string): string {
  return nameIn(line) || nameIn(line.replace(/^(?:[-*+]|\d+[.)])\s+/, "- [ ] "));
}

/** `partOf`: the step under which a line stands, indented; "" for a line of its own. */
function linesInSection(masterPlan: string): { text: string; partOf: string }[] {
  const found = findSection(masterPlan);
  if (!found) return [];
  let step = "";
  const [, ...lines] = masterPlan.slice(found.start, found.end).split("\n");
  return lines.map((text) => {
    const isPart = /^\s+\S/.test(text);
    if (!isPart) step = nameInList(text);
    return { text, partOf: isPart ? step : "" };
  });
}

/** The points of the milestone section itself, without the parts below them. */
export function pointsIn(masterPlan: string): { name: string; isTicked: boolean }[] {
  return linesInSection(masterPlan).filter(({ text, partOf }) => !partOf && nameIn(text)).map(({ text }) => pointOf(text));
}

export function standsIn(masterPlan: string, step: ChecklistStep): boolean {
  return ownLinesIn(masterPlan).some((line) => nameIn(line) === nameOf(step));
}

function pointOf(line: string): { name: string; isTicked: boolean } {
  return { name: nameIn(line), isTicked: /x/i.test(readPoint(line)?.[1] ?? "") };
}

function readPoint(line: string): RegExpExecArray | null {
  return checkbox.exec(withWholeBox(line, { isInChecklist: true }));
}

export function stepsTickedIn(masterPlan: string, steps: readonly ChecklistStep[]): ChecklistStep[] {
  const points = ownLinesIn(masterPlan).map(pointOf);
  return steps.filter((step) => nameOf(step) && pointsOf(step, steps, points).some(({ isTicked }) => isTicked));
}

function ownLinesIn(masterPlan: string): string[] {
  return sectionsOf(masterPlan).filter((section) => !section.startsWith(notesHeading)).join("").split(/\r?\n/);
}

/** First what stands above them all. */
export function sectionsOf(masterPlan: string): string[] {
  return masterPlan.split(/^(?=##\s)/m);
}

function findSection(text: string): { start: number; end: number } | null {
  const start = sectionHead.exec(text)?.index;
  if (start === undefined) return null;
  const next = text.slice(start + 2).search(/^##\s/m);
  return { start, end: next < 0 ? text.length : start + 2 + next };
}
