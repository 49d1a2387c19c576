import type { ProjectRecord, ProjectStatus, ProjectWorkspaceState } from "./project-records.ts";
import type { ProjectHubState, ProjectStore } from "./project-store.ts";
import { matchProjectFromWorkspaceSignals, type WorkspaceSignals } from "./routing/project-matching.ts";

export function makeStateMethods(store: ProjectStore) {
  let lastChatPinnedWorkspace: string | null = null;
  return {
    getState: store.getState,
    subscribe: store.subscribe,
    getActiveProject: (): ProjectRecord | null => store.activeProject(),
    findProject: (projectId: string): ProjectRecord | null => store.find(projectId),

    async refreshFromDisk(): Promise<ProjectHubState> {
      await store.refreshFromDisk();
      return store.getState();
    },

    matchProjectFromSignal: (signals: WorkspaceSignals): ProjectRecord | null =>
      matchProjectFromWorkspaceSignals(store.getState().projects, signals),

    /** Null, and nothing changed, for an id that names no project. */
    async selectProject(projectId: string): Promise<ProjectRecord | null> {
      if (!store.find(projectId)) return null;
      store.activate(projectId);
      await store.persist();
      return store.find(projectId);
    },

    /** The selected project stays selected, but nothing is done for it until one is selected again. */
    setProjectAside: (): void => store.setAside(),

    async setProjectStatus(projectId: string, status: ProjectStatus): Promise<void> {
      store.update(projectId, () => ({ status, ...(status === "completed" && { completedAt: Date.now() }) }));
      await store.persist(projectId);
    },

    /** Who writes the project's code, and in which program. */
    async setCodingWay(projectId: string, way: Partial<Pick<ProjectWorkspaceState, "codingPlatform" | "executionMode">>): Promise<void> {
      store.update(projectId, ({ workspaceState }) => ({ workspaceState: { ...workspaceState, ...way } }));
      await store.persist(projectId);
    },

    async linkSessionToProject(projectId: string, sessionId: string): Promise<void> {
      if (store.find(projectId)?.sessionIds.includes(sessionId) !== false) return;
      store.update(projectId, ({ sessionIds }) => ({ sessionIds: [...sessionIds, sessionId] }));
      await store.persist(projectId);
    },

    /** The owner chose this workspace in the chat: an editor's window that comes to the front doesn't change that. */
    markChatWorkspacePinned: (projectId: string): void => void (lastChatPinnedWorkspace = projectId),
    getLastChatPinnedWorkspace: (): string | null => lastChatPinnedWorkspace,
  };
}
