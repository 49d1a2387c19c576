import type { ProjectRegistry } from "../projects/project-registry.ts";

/** The folder that was asked for, else the active project's. Throws for a folder in no project. */
export function workingFolder(registry: ProjectRegistry, cwd: string | undefined): string {
  if (cwd) return registry.folderWithin(cwd);
  const { projects, activeProjectId } = registry.hub();
  const active = projects.find(({ id }) => id === activeProjectId);
  if (!active) throw new Error("No project is open. Open or create one first.");
  return registry.folderWithin(active.path);
}
