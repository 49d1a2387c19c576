/*
 * Gives each window the operations on assignments and tells all open windows when those of a
 * project change. The family listens to `SectionAssignments` once and walks its set of windows at
 * each change; a window joins the set when it gets its operations and leaves it on closing.
 */
import type { AtlasOperations } from "#common/operations/atlas-operations.ts";
import { workingFolder } from "../../coder/working-folder.ts";
import type { OperationFamily, PageWindow } from "../../operations/operation-family.ts";
import { outcomeOf } from "../../operations/outcome-of.ts";
import type { ProjectRegistry } from "../../projects/project-registry.ts";
import type { SectionAssignments } from "./section-assignments.ts";

type OfferedHere = Pick<AtlasOperations, "atlasGetAssignments" | "atlasDropAssign" | "atlasRemoveAssignment">;

export function assignmentFamily(assignments: SectionAssignments, projects: ProjectRegistry): OperationFamily {
  const windows = new Set<PageWindow>();
  assignments.onChange((project) => {
    const cwd = projects.writtenFolder(project);
    // Goes to the window that made the change as well, so each page can renew its list from this
    // event alone.
    for (const window of windows) window.sendEvent("onAtlasAssignmentUpdated", { cwd });
  });

  return (window): OfferedHere => {
    windows.add(window);
    window.onClosed(() => windows.delete(window));
    return {
      async atlasGetAssignments({ cwd } = {}) {
        try {
          return { assignments: assignments.list(workingFolder(projects, cwd)) };
        } catch {
          // Without a project there are none.
          return { assignments: [] };
        }
      },
      // The folder is looked up inside the async function, so that an error there rejects the
      // promise given to `outcomeOf` instead of being thrown past it.
      atlasDropAssign: ({ cwd, ...drop }) => outcomeOf(async () => assignments.assign(workingFolder(projects, cwd), drop)),
      atlasRemoveAssignment: ({ cwd, assignmentId }) => outcomeOf(async () => {
        assignments.remove(workingFolder(projects, cwd), assignmentId);
        return {};
      }),
    };
  };
}
