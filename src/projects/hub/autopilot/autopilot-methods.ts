import type { ProjectStore } from "../project-store.ts";
import { makeBatonMethods } from "./baton-methods.ts";
import { uploadAutopilotStatus } from "./status-upload.ts";
import { makeWatchdogMethods } from "./watchdog-methods.ts";

/** Who works on a project, and for how long. */
export function makeAutopilotMethods(store: ProjectStore) {
  /** The projects whose work a coding agent is delivering at this moment. */
  const delivering = new Set<string>();
  const batons = makeBatonMethods(store, delivering);
  return {
    ...batons,
    ...makeWatchdogMethods(store, batons, delivering),
    syncAutopilotStatusToCloud: (projectId?: string): Promise<void> =>
      uploadAutopilotStatus(projectId ? store.find(projectId) : store.activeProject()),
  };
}
