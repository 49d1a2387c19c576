import { sep } from "node:path";
import type { SyncedProjectInfo } from "#common/operations/bridge-operations.ts";
import type { StoredProject } from "#common/operations/project-file-operations.ts";
import { projectsMeant } from "#common/projects/projects-meant.ts";
import { realPathOf } from "../../projects/path-in-folder.ts";
import type { ProjectRegistry } from "../../projects/project-registry.ts";
import { inspectProject } from "./inspect-project.ts";

/** The text without the owner's secrets, also those that stand in the project's own files. */
export type HideSecrets = <Value>(value: Value) => Promise<Value>;
/** The addresses that the app in a folder answers. */
export type FindRoutes = (folder: string) => Promise<readonly string[]>;

/** The owner's projects as the bridge looks for them: by the folder that a program has open, or by name. */
export class ProjectFinder {
  readonly #registry: ProjectRegistry;
  readonly #hideSecrets: HideSecrets;
  readonly #findRoutes: FindRoutes;

  constructor(registry: ProjectRegistry, { hideSecrets, findRoutes }: { hideSecrets: HideSecrets; findRoutes: FindRoutes }) {
    this.#registry = registry;
    this.#hideSecrets = hideSecrets;
    this.#findRoutes = findRoutes;
  }

  activeFolder(): string {
    const { projects, activeProjectId } = this.#registry.hub();
    return projects.find(({ id }) => id === activeProjectId)?.path ?? "";
  }

  /** A program may have only a part of the project open, or the folder around it. */
  isSame(one: string, other: string): boolean {
    if (!one || !other) return false;
    const [first = "", second = ""] = [one, other].map((path) => `${realPathOf(path) ?? path}${sep}`);
    return first.startsWith(second) || second.startsWith(first);
  }

  /** By its folder or name. Two companies may both have a "Website": then the one at work is meant, or none. */
  find(query: string): StoredProject | undefined {
    const { projects, activeProjectId } = this.#registry.hub();
    const folder = realPathOf(query);
    const byPath = projects.find(({ path }) => path === query || (folder !== null && realPathOf(path) === folder));
    const meant = projectsMeant(projects, query);
    return byPath ?? (meant.length > 1 ? meant.find(({ id }) => id === activeProjectId) : meant[0]);
  }

  /** Null for a folder that belongs to no project of the studio: it isn't read. */
  async inspect(path: string): Promise<SyncedProjectInfo | null> {
    const folder = this.#projectAround(path);
    return folder === null ? null : this.#hideSecrets(await inspectProject(folder, await this.#findRoutes(folder)));
  }

  #projectAround(path: string): string | null {
    const place = realPathOf(path);
    const folders = this.#registry.folders().map(realPathOf).filter((folder) => folder !== null);
    return folders.find((folder) => folder === place) ?? folders.find((folder) => place?.startsWith(folder + sep)) ?? null;
  }
}
