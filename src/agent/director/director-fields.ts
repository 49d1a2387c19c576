import type { E2eQaPlan } from "#projects/director/qa/e2e-plan.ts";
import type { DirectorQaSession } from "#projects/director/qa/qa-routes.ts";
import { isSameFolder } from "#projects/hub/project-names.ts";
import type { DockedBrowserAgent, WritableAgent } from "../browser/core/contract.ts";

/** A check of what a coding program has built, as far as the agent remembers it. */
export interface DirectorFields {
  activeDirectorQaSession: DirectorQaSession | null;
  /** It stays when its report is written. */
  activeE2eQaPlan: E2eQaPlan | null;
  /** The last one of each other project: it goes on there, and knows what it has left in the app. */
  otherE2eQaPlans: readonly E2eQaPlan[];
  /** Sections of the app, by their keys, that were spoken of in this run. */
  directorSectionStartedSet: Set<string>;
  directorSectionPassedSet: Set<string>;
  directorBugAnnouncedSet: Set<string>;
  activeDirectorSubTabLabel: string;
  /** "" once a page was read after it. */
  lastRequestedNavigateUrl: string;
  /** Pages whose faults the coding program knows already, by their canonical routes. */
  reportedQaRoutes: Set<string>;
  /** The canonical route on which each error and failed request was first seen. */
  pagesOfFaults: Map<string, string>;
  /** For all docked pages. */
  isLiveServerBlocked: boolean;
  /** All that the last reading of the app showed, "" when it was of something else. */
  lastAuditedPage: string;
  /** A control that the agent uses again and again without a change in the page. */
  idleControl: { name: string; page: string; attempts: number };
}

export function createDirectorFields(): DirectorFields {
  return {
    activeDirectorQaSession: null, activeE2eQaPlan: null, otherE2eQaPlans: [], directorSectionStartedSet: new Set(), directorSectionPassedSet: new Set(),
    directorBugAnnouncedSet: new Set(), activeDirectorSubTabLabel: "", lastRequestedNavigateUrl: "", reportedQaRoutes: new Set(), pagesOfFaults: new Map(),
    isLiveServerBlocked: false, lastAuditedPage: "", idleControl: { name: "", page: "", attempts: 0 },
  };
}

export type FunctionalTests = Pick<DockedBrowserAgent, "activeE2eQaPlan" | "otherE2eQaPlans" | "projectInfo">;

/** The functional test of the project at work. One that was left open in another project has no say here. */
export function getActiveE2eQaPlan({ activeE2eQaPlan, otherE2eQaPlans, projectInfo }: FunctionalTests): E2eQaPlan | null {
  const plans = activeE2eQaPlan ? [activeE2eQaPlan, ...otherE2eQaPlans] : otherE2eQaPlans;
  return plans.find(({ projectPath }) => !projectPath || isSameFolder(projectPath, projectInfo?.projectPath ?? "")) ?? null;
}

/** Nobody hears how the check went. One that has begun meanwhile goes on. */
export function dropDirectorQaSession(agent: WritableAgent<DirectorFields>, session = agent.activeDirectorQaSession): void {
  if (agent.activeDirectorQaSession === session) agent.activeDirectorQaSession = null;
}
