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

  /** What somebody has made of the text that was written there last; undefined where it still stands so, or again as in an `earlier` version. */
  findChange(plan: MirroredPlan, text: string, earlier: () => readonly string[]): string | undefined {
    const now = this.#read(plan);
    const isNews = now.trim() !== "" && asCompared(now) !== asCompared(text);
    return isNews && !earlier().some((version) => withoutTicks(version) === withoutTicks(now)) ? now : undefined;
  }

  remove(plan: MirroredPlan): void {
    this.#inProject(plan, (folder, file) => rmSync(pathInFolder(folder, file), { force: true }));
  }

  /** The plan itself is safe: a project that has gone away must not make its change a failure. */
  #inProject(plan: MirroredPlan, work: (folder: string, file: string) => void): void {
    if (!plan.projectPath) return;
    try {
      work(...this.#placeOf(plan));
    } catch (error) {
      console.error(`[DaraVor Host] the copy of plan ${plan.planId} in ${plan.projectPath} could not be changed.`, error);
    }
  }

  /** "" where there is none. */
  #read(plan: MirroredPlan): string {
    try {
      return plan.projectPath ? (readProjectFile(...this.#placeOf(plan)) ?? "") : "";
    } catch {
      return "";
    }
  }

  #placeOf({ planId, projectPath = "" }: MirroredPlan): [folder: string, file: string] {
    const folder = this.#projects.folderOf(projectPath);
    const file = `.daravor/plans/${planId}.md`;
    // A project can come with links that lead to other files of its owner.
    if (pathInFolder(folder, file) !== join(folder, file)) throw new Error("A link stands in its place.");
    return [folder, file];
  }
}

/** Editors end lines in their own way. */
function asCompared(text: string): string {
  return scrubSensitiveText(text).scrubbedText.replaceAll("\r\n", "\n").trim();
}

function withoutTicks(text: string): string {
  return asCompared(text).replace(/\[[ xX~/-]\]/g, "[]");
}
