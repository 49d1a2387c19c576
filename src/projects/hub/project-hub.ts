import { registerCanonicalSiteHook } from "#knowledge/sites/site-address.ts";
import { makeCheckpointMethods } from "./checkpoint-methods.ts";
import { makeCreationMethods } from "./creation-methods.ts";
import { makeHistoryMethods } from "./history-methods.ts";
import { makeBackupMethods } from "./plans/backup-methods.ts";
import { ProjectStore } from "./project-store.ts";
import { makeRoutingMethods } from "./routing/routing-methods.ts";
import { makeStateMethods } from "./state-methods.ts";

export function createProjectHub() {
  const store = new ProjectStore();
  return {
    /** Fetches the projects that the shell keeps, and lets what is learned on a local server count for the live site. */
    start(): () => void {
      void store.initialize();
      return registerCanonicalSiteHook(() => store.activeProject()?.targetUrl);
    },
    ...makeStateMethods(store),
    ...makeCreationMethods(store),
    ...makeCheckpointMethods(store),
    ...makeHistoryMethods(store),
    ...makeRoutingMethods(store),
    ...makeBackupMethods(store),
  };
}

/** The owner's projects, and which of them is worked on. */
export const projectHub = createProjectHub();
