/*
 * Joins file access, checklist, compiling, references, decisions and backups into one flat set of
 * methods over one store and one `files`, so that writes by way of `files` wait in the same queue.
 */
import type { ProjectStore } from "../project-store.ts";
import { makeBackupMethods } from "./backup-methods.ts";
import { makeChecklistMethods } from "./checklist-methods.ts";
import { makeCompileMethods } from "./compile-methods.ts";
import { makeDecisionMethods } from "./decision-methods.ts";
import type { PlanFiles } from "./plan-files.ts";
import { makeReferenceMethods } from "./reference-methods.ts";
import { buildSpokenSitrep } from "./spoken-sitrep.ts";

/** What a project is to become, and how far it is. */
export function makePlanMethods(store: ProjectStore, files: PlanFiles, isAgentAtWork: (projectId: string) => boolean) {
  return {
    readProjectFile: files.readProjectFile,
    savePlanOrFile: files.savePlanOrFile,
    noteSavedPlan: files.noteSavedPlan,
    ...makeChecklistMethods(store, files, isAgentAtWork),
    ...makeCompileMethods(store, files, isAgentAtWork),
    ...makeReferenceMethods(store, files),
    ...makeDecisionMethods(store),
    ...makeBackupMethods(store),

    buildSpokenSitrepSummary(projectId?: string): string {
      // Only a call without an id falls back on the active project. An id that isn't found gives
      // the sentence below, not a report on another project.
      const project = projectId ? store.find(projectId) : store.activeProject();
      return project ? buildSpokenSitrep(project, Date.now()) : "No active coding project is currently selected.";
    },
  };
}
