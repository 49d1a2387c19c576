/*
 * Builds the texts around the plan files and reads simple facts back out of them. It works on
 * strings and given data alone and writes nothing itself. The routes found missing from the master
 * plan are meant as input for the directive, which joins them with missing and drifted plans into
 * one message.
 */
import type { AtlasIndex, MasterPlanFile } from "#common/operations/atlas-operations.ts";
import { escapePattern } from "#common/text/escape-pattern.ts";
import { localDay } from "#common/text/local-day.ts";

/**
 * Written into new plans and also searched for to recognize them. After a change of wording, plans
 * begun with the old one no longer count as only begun.
 */
const firstStep = "- [ ] Document active routes, invariants, and verification gates here.";

/** What a plan file begins with. */
export function planSkeleton(fileName: string, projectName: string, now = new Date()): string {
  return [
    `# ${fileName} — ${projectName}`,
    "",
    `> Initialized by Vid Ovir (4-Plan Supervisor) on ${localDay(now)}.`,
    "",
    "## Authoritative Scope",
    firstStep,
    "",
  ].join("\n");
}

/** Nobody has written into it yet. */
export function isOnlyBegun(content: string): boolean {
  return content.includes(firstStep);
}

export function projectNameOf(planTitle: string, cwd: string): string {
  // A separator at the end leaves an empty last part, which `findLast(Boolean)` skips:
  // "/work/shop/" gives "shop". A path of separators alone gives "Project".
  return planTitle || cwd.split(/[\\/]/).findLast(Boolean) || "Project";
}

/** Top-level routes of the app that the master plan doesn't speak of. */
export function findUnreflectedRoutes(index: AtlasIndex | null, plans: readonly MasterPlanFile[]): string[] {
  // Without a master plan the text is empty, so each route that passes the filter is reported.
  const masterPlan = plans.find(({ key }) => key === "master")?.content ?? "";
  // The length check leaves out "/" and places without a route; ghosts aren't built yet.
  const routes = (index?.sections ?? []).filter(({ route, status }) => route.length > 1 && status !== "ghost").map(({ route }) => route);
  return routes.filter((route) => !namesRoute(masterPlan, route));
}

/** "/cart" isn't named by "/cartoons". */
function namesRoute(text: string, route: string): boolean {
  // Escaping keeps dots or brackets in a route literal. A slash may follow, so "/cart/pay" also
  // names "/cart", while "/cart-old" doesn't.
  return new RegExp(`${escapePattern(route)}(?![\\w-])`, "i").test(text);
}

/**
 * Further routes are cut off without a word in the text.
 */
const mostRoutes = 8;

/** Has the agent bring the four plans together with each other and with the app. */
export function syncDirective(planTitle: string, plans: readonly MasterPlanFile[], unreflectedRoutes: readonly string[]): string {
  const missing = plans.filter(({ exists }) => !exists).map(({ fileName }) => fileName);
  const drifting = plans.filter(({ driftWarning }) => driftWarning).map(({ fileName, driftWarning }) => `- ${fileName}: ${driftWarning}`);
  const renamed = plans.filter(({ ownFileName }) => ownFileName).map(({ fileName, ownFileName }) => `In this project, ${fileName} is called ${ownFileName}.`);
  return [
    "[THE BOSS — 4-PLAN SUPERVISOR RECONCILIATION]",
    `Audit and synchronize all 4 Master Plans (MASTER_PLAN.md, ARCHITECTURE_PLAN.md, TRUTH_PLAN.md, THEME_GUIDE_PLAN.md) for "${planTitle}".`,
    missing.length > 0 ? `Missing plans to create: ${missing.join(", ")}` : "All 4 plan files exist.",
    drifting.length > 0 ? `Detected drift:\n${drifting.join("\n")}` : "No timestamp drift detected.",
    unreflectedRoutes.length > 0
      ? `Routes discovered in 3D Atlas not yet referenced in MASTER_PLAN.md: ${unreflectedRoutes.slice(0, mostRoutes).join(", ")}`
      : "All top-level Atlas routes are reflected in MASTER_PLAN.md.",
    ...renamed,
  ].join("\n");
}
