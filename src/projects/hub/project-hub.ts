import { registerCanonicalSiteHook } from "#knowledge/sites/site-address.ts";
import { getCanonicalProjectDomain } from "../director/release/server-targets.ts";
import { makeAutopilotMethods } from "./autopilot/autopilot-methods.ts";
import { makeCheckpointMethods } from "./checkpoint-methods.ts";
import { makeCreationMethods } from "./creation-methods.ts";
import type { HistoryRequest } from "./history-methods.ts";
import { makePlanFiles } from "./plans/plan-files.ts";
import { makePlanMethods } from "./plans/plan-methods.ts";
import type { ProjectRecord } from "./project-records.ts";
import { ProjectStore } from "./project-store.ts";
import { makeCompanyStackMethods } from "./routing/company-stack-methods.ts";
import { makeRoutingMethods } from "./routing/routing-methods.ts";
import { makeStateMethods } from "./state-methods.ts";

export function createProjectHub() {
  const store = new ProjectStore();
  const autopilot = makeAutopilotMethods(store);
  const files = makePlanFiles(store, autopilot.isVyraWriteBlockedByTurnBaton);
  const plans = makePlanMethods(store, files, autopilot.isVyraWriteBlockedByTurnBaton);
  const creation = makeCreationMethods(store);
  return {
    /** Fetches the projects that the shell keeps, times their milestones, and lets what is learned on a local server count for the live site. */
    start(): () => void {
      void store.initialize();
      const stops = [
        registerCanonicalSiteHook(() => canonicalSiteOf(store.activeProject())),
        autopilot.countRejections(),
        autopilot.startAutopilotStopwatchTicker(),
      ];
      return () => stops.forEach((stop) => stop());
    },
    ...autopilot,
    ...makeStateMethods(store),
    ...creation,
    ...makeCheckpointMethods(store),
    /** The words that it knows to be related load with the first search. */
    async searchHistory(request: HistoryRequest) {
      const { makeHistoryMethods } = await import("./history-methods.ts");
      return makeHistoryMethods(store).searchHistory(request);
    },
    ...plans,
    ...makeRoutingMethods(store, { ...creation, ...plans, ...files }),
    ...makeCompanyStackMethods(store),
  };
}

/** An app under development stands for its live site. */
function canonicalSiteOf(project: ProjectRecord | null): string {
  return project ? getCanonicalProjectDomain({ projectName: project.name, targetUrl: project.targetUrl }) : "";
}

/** The owner's projects, and which of them is worked on. */
export const projectHub = createProjectHub();
