import { makeAutopilotMethods } from "./autopilot/autopilot-methods.ts";
import { makeCheckpointMethods } from "./checkpoint-methods.ts";
import { makeCreationMethods } from "./creation-methods.ts";
import type { HistoryRequest } from "./history-methods.ts";
import { makeProgramMethods } from "./program-methods.ts";
import { makePlanFiles } from "./plans/plan-files.ts";
import { makePlanMethods } from "./plans/plan-methods.ts";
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
    /** Fetches the projects that the shell keeps, and times their milestones. */
    start(): () => void {
      void store.initialize();
      const stops = [autopilot.countRejections(), autopilot.startAutopilotStopwatchTicker()];
      return () => stops.forEach((stop) => stop());
    },
    /** Ends when the shell has told which projects it knows, and which was the last at work. */
    whenLoaded: (): Promise<void> => store.initialize(),
    ...autopilot,
    ...makeStateMethods(store),
    ...creation,
    ...makeCheckpointMethods(store),
    ...makeProgramMethods(store),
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

/** The owner's projects, and which of them is worked on. */
export const projectHub = createProjectHub();
