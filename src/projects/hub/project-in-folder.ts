import { projectHub } from "./project-hub.ts";
import { isSameFolder } from "./project-names.ts";
import type { ProjectRecord } from "./project-records.ts";
import { matchProjectFromWorkspaceSignals } from "./routing/project-matching.ts";

/** The project that a folder belongs to, or the only one that lies in it. */
export function projectInFolder(folder = ""): ProjectRecord | null {
  // Those of companies without software have none.
  if (!folder) return null;
  const { projects } = projectHub.getState();
  // A project may lie in another one.
  const around = matchProjectFromWorkspaceSignals(projects, { projectPath: folder });
  const [only = null, ...others] = projects.filter(({ path }) => isSameFolder(path, folder));
  return around ?? (others.length === 0 ? only : null);
}
