import { ProcessGroup } from "./process-group.ts";

/** What runs for the owner's projects. It ends with the host at the latest. */
export class ProjectPrograms {
  readonly #running = new Set<ProcessGroup>();

  start(...program: ConstructorParameters<typeof ProcessGroup>): ProcessGroup {
    const group = new ProcessGroup(...program);
    this.#running.add(group);
    void group.ended.then(() => this.#running.delete(group));
    return group;
  }

  async close(): Promise<void> {
    await Promise.all([...this.#running].map((group) => group.end()));
  }
}
