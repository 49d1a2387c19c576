import { projectHub } from "./hub/project-hub.ts";

/** Brings the owner's projects up to date. Gives back what ends what follows from them. */
export function startProjects(): () => void {
  return projectHub.start();
}
