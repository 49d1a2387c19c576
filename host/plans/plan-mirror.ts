import { rmSync } from "node:fs";
import { join } from "node:path";
import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import type { PlanHead } from "#common/plans/plan-record.ts";
import { readProjectFile, writeProjectFile } from "../projects/project-files.ts";
import { pathInFolder } from "../projects/path-in-folder.ts";
import type { ProjectRegistry } from "../projects/project-registry.ts";

type MirroredPlan = Pick<PlanHead, "planId" | "projectPath">;

/** The newest text of each plan in its project's own folder, where coding programs find it. Others may read along there: secrets are left out. */
export class PlanMirror {
  readonly #projects: ProjectRegistry;

  constructor(projects: ProjectRegistry) {
    this.#projects = projects;
  }

  write(plan: MirroredPlan, text: string): void {
    const { scrubbedText } = scrubSensitiveText(text);
    this.#inProject(plan, (folder, file) => {
      if (readProjectFile(folder, file) !== scrubbedText) writeProjectFile(folder, file, scrubbedText);
    });
  }

  remove(plan: MirroredPlan): void {
    this.#inProject(plan, (folder, file) => rmSync(pathInFolder(folder, file), { force: true }));
  }

  /** The plan itself is safe: a project that has gone away must not make its change a failure. */
  #inProject({ planId, projectPath }: MirroredPlan, work: (folder: string, file: string) => void): void {
    if (!projectPath) return;
    try {
      const folder = this.#projects.folderOf(projectPath);
      const file = `.daravor/plans/${planId}.md`;
      // A project can come with links that lead to other files of its owner.
      if (pathInFolder(folder, file) !== join(folder, file)) throw new Error("A link stands in its place.");
      work(folder, file);
    } catch (error) {
      console.error(`[DaraVor Host] the copy of plan ${planId} in ${projectPath} could not be changed.`, error);
    }
  }
}
