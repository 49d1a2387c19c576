import type { ProjectRecord } from "./project-records.ts";
import type { ProjectStore } from "./project-store.ts";

const mostBrought = 20;

/** Whether the owner has agreed to all that may run in a project's folder by now. */
export function hasAgreedToPrograms({ programs }: Pick<ProjectRecord, "programs">): boolean {
  return programs !== undefined && programs.brought.length === 0;
}

/** Whether the agent may run what lies in a project's folder. */
export function makeProgramMethods(store: ProjectStore) {
  return {
    /** The owner has said yes to all that stands there, with what was `brought`. `sources`: where his team's work comes from. */
    async agreeToPrograms(projectId: string, { sources, brought }: Readonly<Record<"sources" | "brought", readonly string[]>>): Promise<void> {
      store.update(projectId, ({ programs = { sources: [], brought: [] } }) => ({
        programs: { sources: [...new Set([...programs.sources, ...sources])], brought: programs.brought.filter((line) => !brought.includes(line)) },
      }));
      await store.persist(projectId);
    },

    /** The agent has brought files of others there. Before the first yes, he is asked about all of them anyway. */
    async noteBroughtFiles(projectId: string, brought: string): Promise<void> {
      store.update(projectId, ({ programs }) => ({ programs: programs && { ...programs, brought: [...new Set([...programs.brought, brought])].slice(-mostBrought) } }));
      await store.persist(projectId);
    },
  };
}
