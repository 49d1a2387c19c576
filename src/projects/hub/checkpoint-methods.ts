import { isSameName } from "./project-names.ts";
import { mainThreadTitle, type ProjectRecord, type ProjectThread } from "./project-records.ts";
import type { ProjectStore } from "./project-store.ts";

/** How far the agent has come with a project's task. What is missing stays as it was. */
export interface TaskCheckpoint extends Partial<Pick<ProjectRecord, "checklist" | "status" | "blockerNote" | "queuedTasks">> {
  /** The task's own: the studio may have turned to another one. */
  projectId: string | undefined;
  step: string;
  prompt?: string;
  currentUrl?: string;
  sessionId?: string;
}

export function makeCheckpointMethods(store: ProjectStore) {
  return {
    async recordTaskStepCheckpoint({ projectId, step, prompt, currentUrl, sessionId, ...given }: TaskCheckpoint): Promise<void> {
      await store.initialize();
      if (!projectId) return;
      store.update(projectId, (project) => ({
        lastCheckpointStep: step,
        lastTaskPrompt: prompt || project.lastTaskPrompt,
        lastUrl: currentUrl || project.lastUrl,
        // Work has begun on it: it is no mere idea any more.
        status: given.status ?? (project.status === "draft" ? "in_progress" : project.status),
        checklist: given.checklist?.length ? given.checklist : project.checklist,
        blockerNote: given.blockerNote ?? project.blockerNote,
        queuedTasks: given.queuedTasks ?? project.queuedTasks,
        sessionIds: sessionId ? [...new Set([sessionId, ...project.sessionIds])] : project.sessionIds,
      }));
      await store.persist(projectId);
    },

    /** Turns to one of a project's threads, named by its id, title or category. A key that names none opens a new one. */
    async selectOrCreateProjectSubThread(
      projectId: string,
      key: string,
      title = "",
    ): Promise<{ threadId: string; category: ProjectThread["category"]; title: string }> {
      let chosen: Pick<ProjectThread, "id" | "category" | "title"> =
        { id: `thread_arch_${projectId}`, category: "architecture", title: mainThreadTitle };
      store.update(projectId, ({ workspaceState }) => {
        const { threads } = workspaceState;
        const name = title || `💬 ${key}`;
        const known = threads.find((thread) => thread.id === key || isSameName(thread.title, name)) ?? threads.find(({ category }) => category === key && category !== "general");
        const thread = known ?? newThread(name);
        chosen = thread;
        const withThread = known ? threads : [...threads, thread];
        return { workspaceState: { ...workspaceState, threads: withThread, activeThreadId: thread.id } };
      });
      await store.persist(projectId);
      return { threadId: chosen.id, category: chosen.category, title: chosen.title };
    },

    async linkSessionToThread(projectId: string, threadId: string, sessionId: string): Promise<void> {
      store.update(projectId, ({ workspaceState }) => ({
        workspaceState: {
          ...workspaceState,
          threads: workspaceState.threads.map((thread) => (thread.id === threadId ? { ...thread, sessionId, updatedAt: Date.now() } : thread)),
        },
      }));
      await store.persist(projectId);
    },
  };
}

function newThread(title: string): ProjectThread {
  const now = Date.now();
  return { id: `thread_${now.toString(36)}`, title, category: "general", sessionId: "", updatedAt: now };
}
