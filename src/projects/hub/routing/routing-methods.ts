import { createId } from "#common/ids.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { CrossProjectInboxItem } from "../project-lists.ts";
import type { ProjectRecord } from "../project-records.ts";
import type { ProjectStore } from "../project-store.ts";
import { classifyCrossCompanyIntent, type CrossProjectRouteDecision, type PreviousRoute } from "./cross-company-intent.ts";

/** Notes and tasks that reach a project from another one's chat. */
export function makeRoutingMethods(store: ProjectStore) {
  let lastNote: Promise<unknown> = Promise.resolve();
  return {
    /** Whether a prompt belongs to another project than the active one. */
    classifyCrossCompanyIntent(prompt: string, lastRoute: PreviousRoute | null): CrossProjectRouteDecision {
      const { projects } = store.getState();
      const activeProjectId = store.activeProject()?.id ?? null;
      return classifyCrossCompanyIntent({ prompt, projects, activeProjectId, lastRoute, now: Date.now() });
    },

    /** Lets a task wait in the project's queue and on its checklist. */
    async enqueueTaskForProject(projectId: string, task: string, sourceName = ""): Promise<ProjectRecord | null> {
      const text = task.trim();
      const step = {
        id: `step_routed_${Date.now().toString(36).slice(-4)}`,
        step: sourceName ? `${text} [Routed from ${sourceName}]` : text,
        verification: "Pending execution in company workspace",
        status: "pending" as const,
      };
      store.update(projectId, ({ queuedTasks, checklist }) => ({
        queuedTasks: [...queuedTasks, text],
        checklist: [...checklist, step],
        lastTaskPrompt: text,
      }));
      await store.persist(projectId);
      return store.find(projectId);
    },

    /** Writes a note into the project's NOTES.md and STATE.md, and puts it into its inbox. */
    appendNoteToProjectState(
      projectId: string,
      note: string,
      sourceName = "",
      category = "feature_idea",
    ): Promise<ProjectRecord | null> {
      // Two at a time would both add to the same text, and one would be lost.
      const appended = lastNote.then(() => appendNote(store, projectId, note.trim(), sourceName, category));
      lastNote = appended.catch(() => {});
      return appended;
    },

    /** What the owner makes of a note in the project's inbox. It stays in NOTES.md either way. */
    async triageCrossProjectInboxItem(projectId: string, itemId: string, action: "send_to_agent" | "keep_in_notes"): Promise<{ ok: boolean }> {
      if (!store.find(projectId)?.crossProjectInbox.some(({ id }) => id === itemId)) return { ok: false };
      const status = action === "send_to_agent" ? "sent_to_agent" : "kept_in_notes";
      store.update(projectId, ({ crossProjectInbox }) => ({
        crossProjectInbox: crossProjectInbox.map((item) => (item.id === itemId ? { ...item, status, read: true } : item)),
      }));
      await store.persist(projectId);
      return { ok: true };
    },
  };
}

async function appendNote(
  store: ProjectStore,
  projectId: string,
  note: string,
  sourceName: string,
  category: string,
): Promise<ProjectRecord | null> {
  const target = store.find(projectId);
  if (!target) return null;
  const source = store.activeProject();
  const item: CrossProjectInboxItem = {
    id: createId("inbox", 4),
    sourceProjectId: source?.id ?? "external",
    sourceProjectName: sourceName || source?.name || "Active Session",
    targetProjectId: target.id,
    targetProjectName: target.name,
    category,
    note,
    createdAt: Date.now(),
    read: false,
    status: "unread",
  };
  const origin = sourceName && ` (Routed while working in ${sourceName})`;
  const block = `\n- **[${new Date().toLocaleString()}] [${category.toUpperCase()}]${origin}**: ${note}`;
  const notesHead = `# ${target.name} — NOTES & DISCOVERY (NOTES.md)\n\n## 📥 Cross-Project Routed Notes`;
  const notesPlanExcerpt = await appendToPlan(target, "NOTES.md", target.notesPlanExcerpt || notesHead, block);
  const stateMarkdown = await appendToPlan(target, "STATE.md", target.stateMarkdown || `# ${target.name} — STATE.md`, block);
  store.update(projectId, ({ crossProjectInbox }) => ({
    notesPlanFile: "NOTES.md",
    notesPlanExcerpt,
    stateMarkdown,
    crossProjectInbox: [item, ...crossProjectInbox],
  }));
  await store.persist(projectId);
  return store.find(projectId);
}

/** The known text serves where there is no file. A file that can't be read is left as it is. */
async function appendToPlan({ path }: ProjectRecord, file: string, known: string, block: string): Promise<string> {
  const shell = getShellBridge();
  const withBlock = (text: string) => `${text.trim()}\n${block}\n`;
  if (!path || !shell?.projectReadFile || !shell.projectsWriteFile) return withBlock(known);
  try {
    const stored = await shell.projectReadFile(path, file);
    const text = withBlock(!stored || stored.startsWith("File not found:") ? known : stored);
    await shell.projectsWriteFile({ projectPath: path, relativePath: file, content: text });
    return text;
  } catch {
    return withBlock(known);
  }
}
