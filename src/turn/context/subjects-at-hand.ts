import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { projectAtWork } from "#agent/task/take-task-facts.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import type { Subject } from "#common/tools/tool-facts.ts";
import { hasDownloads } from "#conversation/limits/task-downloads.ts";
import { isLongerThanRequests } from "#conversation/memory/cold-recall.ts";
import { getTurnSessionId } from "#conversation/session/session-prompts.ts";
import { domainRules } from "#knowledge/skills/domain-rule-store.ts";
import { companyOfProject } from "#plans/store/plan-company.ts";
import { plansOf } from "#plans/store/plan-store.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { isPageOpen } from "./real-world.ts";

const plansAtHand = () => plansOf(companyOfProject(projectAtWork())).length;

const isAtHand: Readonly<Record<Exclude<Subject, "pageInView">, () => boolean>> = {
  page: () => {
    const { currentUrl, tabs } = dockedBrowserAgent.getState();
    return [currentUrl, ...tabs.map(({ url }) => url)].some(isPageOpen);
  },
  severalTabs: () => dockedBrowserAgent.getState().tabs.length > 1 || isAtHand.realChrome(),
  realChrome: () => dockedBrowserAgent.getState().viewMode === "chrome",
  project: () => Boolean(projectAtWork()?.path),
  otherProject: () => projectHub.getState().projects.some(({ id }) => id !== projectAtWork()?.id),
  file: () => isAtHand.project() || hasDownloads(getTurnSessionId()),
  plan: () => plansAtHand() > 0,
  severalPlans: () => plansAtHand() > 1,
  memory: () => dockedBrowserAgent.memories.length + domainRules.getState().length > 0,
  earlierMessages: () => isLongerThanRequests(getTurnSessionId()),
  secret: () => dockedBrowserAgent.getState().vaultEntries.some(({ hasPassword }) => hasPassword),
  game: () => botManager.getState().bots.some(({ category }) => category === "gaming"),
};

/** What tools can work with at this moment, but for a page that the request holds. */
export function subjectsAtHand(): Set<Subject> {
  return new Set((Object.keys(isAtHand) as (keyof typeof isAtHand)[]).filter((subject) => isAtHand[subject]()));
}
