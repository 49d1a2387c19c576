import type { ChecklistStep } from "#bots/manager/checklist.ts";
import { oneLine } from "#common/text/one-line.ts";

export const milestonesHeading = "## Milestones & Order of Operations";
/** For a project that has none yet. */
export const usualMilestones = [
  "Phase 1: Architecture, Data Models & Core Scaffolding",
  "Phase 2: Primary Feature & UI Implementation",
  "Phase 3: End-to-End Playwright QA & Anti-Stub Diff Audit",
].map((step): ChecklistStep => ({ id: "", step, verification: "", status: "pending" }));
const sectionHead = /^##[ \t]*Milestones\b/im;
/** Programs that write in the plan have bullets of their own. */
const checkbox = /^[-*+] +\[([ xX])\] +(.*?)(?: \*\((?:IN PROGRESS|BLOCKED\/FAILED)\)\*)?(?: — \*Verification: .*\*)?$/;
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
    else points.push({ name: nameIn(text), parts: [] });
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
  const others = lines.filter(({ text, partOf }) => !names.has(partOf || nameIn(text)) && !untouched.includes(text));
  return others.map(({ text }) => text).join("\n").trim();
}

/** Who copies a step out of the plan copies its marks, too. */
function nameOf({ step }: ChecklistStep): string {
  return nameIn(`- [ ] ${oneLine(step)}`);
}

function nameIn(line: string): string {
  return checkbox.exec(line)?.[2] ?? "";
}

/** `partOf`: the step under which a line stands, indented; "" for a line of its own. */
function linesInSection(masterPlan: string): { text: string; partOf: string }[] {
  const found = findSection(masterPlan);
  if (!found) return [];
  let step = "";
  const [, ...lines] = masterPlan.slice(found.start, found.end).split("\n");
  return lines.map((text) => {
    const isPart = /^\s+\S/.test(text);
    if (!isPart) step = nameIn(text);
    return { text, partOf: isPart ? step : "" };
  });
}

export function stepsTickedIn(masterPlan: string, steps: readonly ChecklistStep[]): ChecklistStep[] {
  const points = masterPlan.split("\n").map((line) => ({ name: nameIn(line), isTicked: checkbox.exec(line)?.[1] !== " " }));
  return steps.filter((step) => nameOf(step) && pointsOf(step, steps, points).some(({ isTicked }) => isTicked));
}

function findSection(text: string): { start: number; end: number } | null {
  const start = sectionHead.exec(text)?.index;
  if (start === undefined) return null;
  const next = text.slice(start + 2).search(/^##\s/m);
  return { start, end: next < 0 ? text.length : start + 2 + next };
}
