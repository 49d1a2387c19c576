/*
 * Compiles a project's plans from its record, notes and research, and adds web clips to the
 * research file. Both methods take the active project when no id is given, and write through
 * changePlan, whose callback turns the present text into the new one, or gives null to leave the
 * file alone. A clip reaches ARCHITECTURE.md with the next compilation, which reads RESEARCH.md.
 */
import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import type { ProjectStore } from "../project-store.ts";
import { isAuthoredPlan } from "./milestones.ts";
import type { PlanFiles, SavedFile } from "./plan-files.ts";

interface CompiledPlans extends SavedFile {
  filesUpdated: string[];
}

interface WebClip {
  projectId?: string;
  title?: string;
  url?: string;
  content: string;
}

/** The three plans that together tell what a project is, and the research that goes into them. */
export function makeCompileMethods(store: ProjectStore, files: PlanFiles, isAgentAtWork: (projectId: string) => boolean) {
  return {
    /** Writes them from checklist, notes, research and references. A master plan written by hand stays as it is. */
    async compileThreeSsotPlans(projectId?: string): Promise<CompiledPlans> {
      const project = projectId ? store.find(projectId) : store.activeProject();
      if (!project) return { ok: false, message: "No active project selected.", filesUpdated: [] };
      const { id, name } = project;
      // Refused before anything is read or written, as the agent may be changing the same files.
      if (isAgentAtWork(id)) return { ok: false, message: "Blocked: CODING_AGENT currently holds the Single-Writer Turn Baton.", filesUpdated: [] };
      const { compileArchitecture, compileMasterPlan, compileTruthPlan } = await import("./compiled-plans.ts");
      const [notes, research] = await Promise.all([files.readProjectFile(id, "NOTES.md"), files.readProjectFile(id, "RESEARCH.md")]);
      // Set inside the first callback, since only there the present text is known. It counts once
      // the loop has run, for the closing message.
      let isAuthored = false;
      const compiled = [
        [[project.masterPlanFile], (before: string) => {
          isAuthored = isAuthoredPlan(before);
          return isAuthored ? null : compileMasterPlan(project, notes, before);
        }],
        [["ARCHITECTURE.md"], (before: string) => compileArchitecture(project, research, before)],
        [["TRUTH_PLAN.md", "PROJECT_TRUTH.md"], (before: string) => compileTruthPlan(project, before)],
      ] as const;

      const filesUpdated: string[] = [];
      // One file after the other. When the second fails, the third isn't tried, the first stays
      // written, and filesUpdated tells how far it came.
      for (const [names, change] of compiled) {
        const { ok, message } = await files.changePlan(id, names[0], change);
        if (!ok) return { ok, message, filesUpdated };
        if (message) filesUpdated.push(...names);
      }
      const message = isAuthored
        ? `Synchronized ARCHITECTURE.md and TRUTH_PLAN.md for ${name} (preserved authored MASTER_PLAN.md intact).`
        : `Compiled and synchronized MASTER_PLAN.md, ARCHITECTURE.md, and TRUTH_PLAN.md (plus PROJECT_TRUTH.md) for ${name}.`;
      return { ok: true, message, filesUpdated };
    },

    async clipWebResearchToProject({ projectId, title, url, content }: WebClip): Promise<SavedFile> {
      const project = projectId ? store.find(projectId) : store.activeProject();
      if (!project) return { ok: false, message: "No active project found" };
      // The heading starts with a line break, which leaves a blank line after the text before it.
      // Without a url its line is dropped.
      const clip = [
        `\n### 🌐 ${title || "Web Research Clip"} (${new Date().toLocaleString()})`,
        url && `- **Source URL**: ${url}`,
        content.trim(),
      ].filter(Boolean).join("\n");
      // Title and url are scrubbed along with the content, before any of it reaches the file.
      const { scrubbedText } = scrubSensitiveText(clip);
      return files.changePlan(project.id, "RESEARCH.md", (text) =>
        `${(text || `# ${project.name} — WEB RESEARCH & COMPETITOR CLIPS (RESEARCH.md)`).trim()}\n${scrubbedText}\n`);
    },
  };
}
