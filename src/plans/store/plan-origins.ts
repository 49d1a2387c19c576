import type { PlanArtifact, PlanRevision } from "#common/plans/plan-record.ts";
import { linesOf, readPlanLines } from "../blueprint/plan-lines.ts";
import { fetchedPlans } from "./fetch-plan.ts";

/** As the prompt says it with which the owner sends the agent to work on an approved plan. */
const approval = /\(Plan v(\d+), id: ([\w-]+)\)/;

/** What the plan says that these words of the owner's approve: his own lines, and those that others may have led. */
export function findApprovedPlan(ownersWords: string, projectPath = ""): { own: string[]; outside: string[] } {
  const [, version, planId] = approval.exec(ownersWords) ?? [];
  const plan = Object.values(fetchedPlans.getState()).find((stored) => stored.plan.planId === planId)?.plan;
  const isElsewhere = plan?.projectPath !== undefined && plan.projectPath !== projectPath;
  const approved = plan?.revisions.findIndex((revision) => revision.version === Number(version)) ?? -1;
  return plan && !isElsewhere && approved >= 0 ? linesByOrigin(plan.revisions.slice(0, approved + 1)) : { own: [], outside: [] };
}

export function hasOutsideWords({ revisions }: PlanArtifact): boolean {
  return revisions.some(isLedByOthers);
}

/** Others may have led all that has come in since a reviewer wrote into the plan, or a chat that had read pages. */
export function linesByOrigin(revisions: readonly PlanRevision[]): { own: string[]; outside: string[] } {
  const lines = linesOf(revisions.at(-1)?.markdown ?? "");
  const first = revisions.findIndex(isLedByOthers);
  if (first < 0) return { own: lines, outside: [] };
  const known = new Set(withoutTicks(linesOf(revisions[first - 1]?.markdown ?? "")));
  const isOwn = withoutTicks(lines).map((line) => known.has(line));
  return { own: lines.filter((_, index) => isOwn[index]), outside: lines.filter((_, index) => !isOwn[index]) };
}

function isLedByOthers({ source, hasReadOutside }: PlanRevision): boolean {
  return source === "advisor_critique" || hasReadOutside === true;
}

function withoutTicks(lines: readonly string[]): string[] {
  return readPlanLines(lines).map((read) => (read.kind === "step" ? read.before + read.after : read.line));
}
