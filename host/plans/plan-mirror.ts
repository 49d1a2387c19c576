import { rmSync } from "node:fs";
import type { PlanHead } from "#common/plans/plan-record.ts";
import { readProjectFile, writeProjectFile } from "../projects/project-files.ts";
import { pathInFolder } from "../projects/path-in-folder.ts";
import type { ProjectRegistry } from "../projects/project-registry.ts";

type MirroredPlan = Pick<PlanHead, "planId" | "projectPath">;

/** The newest text of each plan in its project's own folder, where coding programs find it. */
export class PlanMirror {
  readonly #projects: ProjectRegistry;

  constructor(projects: ProjectRegistry) {
    this.#projects = projects;
  }

  write(plan: MirroredPlan, text: string): void {
    this.#inProject(plan, (folder, file) => {
      if (readProjectFile(folder, file) !== text) writeProjectFile(folder, file, text);
    });
  }

  remove(plan: MirroredPlan): void {
    this.#inProject(plan, (folder, file) => rmSync(pathInFolder(folder, file), { force: true }));
  }

  /** The plan itself is safe: a project that has gone away must not make its change a failure. */
  #inProject({ planId, projectPath }: MirroredPlan, work: (folder: string, file: string) => void): void {
    if (!projectPath) return;
    try {
      work(this.#projects.folderOf(projectPath), `.daravor/plans/${planId}.md`);
    } catch (error) {
      console.error(`[DaraVor Host] the copy of plan ${planId} in ${projectPath} could not be changed.`, error);
    }
  }
}
