import type { PlanArtifact, PlanRevision } from "#common/plans/plan-record.ts";
import { getTaskAtWork } from "#conversation/limits/task-facts.ts";
import { boxMarks } from "../blueprint/parse-blueprint.ts";
import { linesOf, readPlanLines } from "../blueprint/plan-lines.ts";
import { fetchedPlans } from "./fetch-plan.ts";
import { findPlanIdAtWork } from "./missions/plan-at-work.ts";
import { companyOfProject } from "./plan-company.ts";
import { headOf } from "./plan-revision.ts";

/** As the prompt says it with which the owner sends the agent to work on an approved plan. */
const approval = /\(Plan v(\d+), id: ([\w-]+)\)/;

/** What the plan says that these words of the owner's approve: his own lines, and those that others may have led. `asSeen` gives what its screen shows. */
export function findApprovedPlan(ownersWords: string, projectPath = "", asSeen = (markdown: string) => markdown): { own: string[]; outside: string[] } {
  const [, version, planId] = approval.exec(ownersWords) ?? [];
  const plan = findFetched(planId);
  const isElsewhere = plan?.projectPath !== undefined && plan.projectPath !== projectPath;
  const approved = plan?.revisions.findIndex((revision) => revision.version === Number(version)) ?? -1;
  return plan && !isElsewhere && approved >= 0 ? linesByOrigin(plan.revisions.slice(0, approved + 1).map((revision) => ({ ...revision, markdown: asSeen(revision.markdown) }))) : { own: [], outside: [] };
}

/** The steps of the plan that the chat's task works on, with their ticks: "the next milestone" is one of them. */
export function stepsAtWork(sessionId: string): string[] {
  return (headOf(findFetched(findPlanIdAtWork(sessionId)))?.checklist ?? []).map(({ status, label }) => `[${boxMarks[status]}] ${label}`);
}

/** Models think up ids such as "launch", so another company may have a plan of the same. */
function findFetched(planId?: string): PlanArtifact | undefined {
  const company = companyOfProject(getTaskAtWork()?.project ?? null);
  const plans = Object.values(fetchedPlans.getState()).flatMap(({ plan }) => (plan.planId === planId ? [plan] : []));
  return plans.find(({ companyEntityId }) => companyEntityId === company) ?? plans[0];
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
