/*
 * Judges whether a learned playbook suits a prompt or a task on an app under development. For a
 * prompt, its words are sought in the playbook's own text and URL patterns, and the matches add up
 * to a score for ranking. For a localhost task the pages decide instead: the routes that the
 * playbook names, or else those read off its steps, must include each route of the task.
 */
import type { PromptIntentTokens } from "#common/prompts/task-words.ts";
import { saysWord } from "#common/text/word-forms.ts";
import type { LocalhostTask } from "../../sites/localhost-task.ts";
import { canonicalizeRoutePath } from "../../sites/route-paths.ts";
import type { SitePlaybook } from "../playbook-types.ts";

/** How well a playbook does what a prompt asks for. Not compatible: it is about something else. */
export function scorePlaybookIntentFit(
  playbook: SitePlaybook,
  { featureTokens, actionTokens }: PromptIntentTokens,
): { compatible: boolean; score: number } {
  const text = [playbook.urlPathPattern, playbook.routeFamilyPattern, playbookText(playbook)].join(" ").toLowerCase();
  const countIn = (tokens: readonly string[]) => tokens.filter((token) => saysWord(text, token)).length;
  const [features, actions] = [countIn(featureTokens), countIn(actionTokens)];
  // Once the prompt names a thing, matching actions alone don't suffice. Actions decide only where
  // no thing is named, and a prompt with neither fits.
  const isAbout = featureTokens.length > 0 ? features > 0 : actionTokens.length === 0 || actions > 0;
  if (!isAbout) return { compatible: false, score: 0 };
  // Two features, one action, four successes and three steps give 100 + 15 + 12 + 15 = 142.
  return { compatible: true, score: 50 * features + 15 * actions + 3 * playbook.successCount + 5 * playbook.stepsJson.length };
}

/** What the playbook says of itself and its steps. */
export function playbookText({ intentCategory, intentSummary, subTabLabel, stepsJson }: SitePlaybook): string {
  const steps = stepsJson.flatMap(({ exactText, ariaName, description }) => [exactText, ariaName, description]);
  return [intentCategory, intentSummary, subTabLabel, ...steps].filter(Boolean).join(" ");
}

/** Whether the playbook covers all pages of the app under development that the task is about. */
export function playbookMatchesLocalhostTask(playbook: SitePlaybook, task: LocalhostTask): boolean {
  if (!task.isLocalhostTask) return true;
  const key = playbook.localhostRouteSetKey ?? "";
  if (key.includes("::")) {
    const origin = key.slice(0, key.indexOf("::")).toLowerCase();
    if (task.origin && origin !== task.origin.toLowerCase()) return false;
    if (key === task.routeSetKey) return true;
  }
  const routes = new Set(collectPlaybookRoutes(playbook));
  // A task without routes passes here, since nothing is left to be covered.
  return task.canonicalRoutes.every((route) => routes.has(route));
}

function collectPlaybookRoutes({ canonicalRoutes = [], localhostRouteSetKey = "", ...playbook }: SitePlaybook): string[] {
  const ofTask = localhostRouteSetKey.split("::").slice(1).join("::").split("|");
  const named = [...canonicalRoutes, ...ofTask].map(canonicalizeRoutePath).filter(Boolean);
  // The steps are consulted only where no route is named outright.
  return [...new Set(named.length > 0 ? named : routesOfSteps(playbook))].toSorted();
}

function routesOfSteps({ urlPathPattern, subTabLabel = "", stepsJson }: Pick<SitePlaybook, "urlPathPattern" | "subTabLabel" | "stepsJson">): string[] {
  // "Team & Roles" becomes "team-roles", so that a tab counts as a route of its own.
  const tab = subTabLabel.toLowerCase().replace(/[^a-z\d-]+/g, "-").replace(/^-+|-+$/g, "");
  const page = urlPathPattern === "/" ? "" : urlPathPattern + (tab && `?tab=${tab}`);
  return [page, ...stepsJson.map(({ targetUrlPattern = "" }) => targetUrlPattern)]
    .map(canonicalizeRoutePath)
    .filter((route) => route !== "" && route !== "/");
}
