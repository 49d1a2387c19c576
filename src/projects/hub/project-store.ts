import { z } from "zod";
import type { StoredProject } from "#common/operations/project-file-operations.ts";
import { withUnread } from "#common/stored/entries.ts";
import { mergeCopies } from "#common/stored/merge-copies.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { observable, type Listener, type Observable } from "#platform/state/observable.ts";
import { copyForOthers } from "#platform/storage/stored-form.ts";
import { storedList } from "#platform/storage/stored-list.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { normalizeProjectRecord, storedProjectOf, type ProjectRecord } from "./project-records.ts";

export interface ProjectHubState {
  /** Newest project first. */
  projects: readonly ProjectRecord[];
  /** The one that was selected last. */
  activeProjectId: string | null;
  /** The chat at work belongs to no project: the selected one waits for a chat of its own. */
  isSetAside: boolean;
}

const projectsKey = "daravor_project_hub_v1";
const storedProjectSchema: z.ZodType<StoredProject> = z.looseObject({
  id: z.string().min(1),
  name: z.string().catch(""),
  path: z.string().catch(""),
});

/**
 * The projects of all windows, in the page's store and in the shell's. A change is in the page's
 * store at once; `persist` brings it to the shell.
 */
export class ProjectStore implements Observable<ProjectHubState> {
  readonly #records = storedList({
    key: projectsKey,
    schema: storedProjectSchema,
    idOf: (project) => project.id,
    compare: (one, other) => numberIn(other, "createdAt") - numberIn(one, "createdAt"),
  });
  /** Every window works for a project of its own. The next one begins with the last that was chosen. */
  readonly #activeId = observable<string | null>(null);
  readonly #isSetAside = observable<boolean>(false);
  readonly #lastChosenId = storedRecord({ key: "daravor_active_project_v1", schema: z.string().nullable(), initial: null });
  readonly #read = new WeakMap<StoredProject, ProjectRecord>();
  #initialized: Promise<void> | undefined;
  /** What the shell says of the active project later may be another window's choice. */
  #hasMetShell = false;
  #shown: { records: readonly StoredProject[]; state: ProjectHubState } | null = null;

  getState = (): ProjectHubState => {
    const records = this.#records.getState();
    const activeProjectId = this.#ownActiveId();
    const isSetAside = this.#isSetAside.getState();
    const shown = this.#shown;
    if (shown?.records === records && shown.state.activeProjectId === activeProjectId && shown.state.isSetAside === isSetAside) {
      return shown.state;
    }
    const state = { projects: records.map((stored) => this.#recordOf(stored)), activeProjectId, isSetAside };
    this.#shown = { records, state };
    return state;
  };

  subscribe = (listener: Listener<ProjectHubState>): (() => void) => {
    const tell = () => listener(this.getState());
    const ends = [this.#records.subscribe(tell), this.#activeId.subscribe(tell), this.#isSetAside.subscribe(tell)];
    return () => ends.forEach((end) => end());
  };

  find(projectId: string | null): ProjectRecord | null {
    return this.getState().projects.find(({ id }) => id === projectId) ?? null;
  }

  /** The one that the studio works for. */
  activeProject(): ProjectRecord | null {
    const { activeProjectId, isSetAside } = this.getState();
    return isSetAside ? null : this.find(activeProjectId);
  }

  activate(projectId: string): void {
    this.#select(projectId);
    this.#isSetAside.update(false);
  }

  setAside(): void {
    this.#isSetAside.update(true);
  }

  #select(projectId: string): void {
    this.#activeId.update(projectId);
    this.#lastChosenId.update(() => projectId);
  }

  #ownActiveId(): string | null {
    return this.#activeId.getState() ?? this.#lastChosenId.getState();
  }

  add(project: ProjectRecord): ProjectRecord {
    const stored = storedProjectOf(project);
    this.#records.update((records) => [stored, ...records]);
    return project;
  }

  /** Changes the record as it stands at this moment. The change may run twice. */
  update(projectId: string, change: (project: ProjectRecord) => Partial<ProjectRecord>): void {
    if (!this.find(projectId)) return;
    this.#records.update((records) =>
      records.map((stored) => {
        if (stored.id !== projectId) return stored;
        const project = this.#recordOf(stored);
        // What an older studio keeps is compared by this time alone.
        const updatedAt = Math.max(Date.now(), project.updatedAt + 1);
        return withUnread(storedProjectOf({ ...project, ...change(project), updatedAt }), project);
      }),
    );
  }

  /** Brings the shell the choice of the active project, and these projects as they stand. */
  async persist(...projectIds: string[]): Promise<void> {
    await this.#save(this.#records.getState().filter(({ id }) => projectIds.includes(id)));
  }

  /** Ends when the shell has been asked once. */
  initialize(): Promise<void> {
    return (this.#initialized ??= this.refreshFromDisk());
  }

  /** Takes over the shell's projects, and brings it what only this page has, be it from a time without a shell. */
  async refreshFromDisk(): Promise<void> {
    const activeBefore = this.#ownActiveId();
    this.#activeId.update(activeBefore);
    const hub = await getShellBridge()?.projectsGetHub?.().catch(() => null);
    if (!hub) return;
    this.takeFromShell(hub.projects);
    const { activeProjectId } = this.getState();
    // The owner may have chosen another project meanwhile.
    const shellsChoice = !this.#hasMetShell && activeProjectId === activeBefore ? hub.activeProjectId : null;
    const chosen = shellsChoice ?? activeProjectId ?? hub.activeProjectId ?? hub.projects[0]?.id;
    this.#hasMetShell = true;
    if (chosen && chosen !== activeProjectId) this.#select(chosen);
    const inShell = new Map(hub.projects.map((project) => [project.id, project]));
    const unsaved = this.#records.getState().filter((project) => {
      const theirs = inShell.get(project.id);
      return !theirs || mergeCopies(theirs, ownCopy(project)) !== theirs;
    });
    if (unsaved.length > 0) await this.#save(unsaved);
  }

  takeFromShell(projects: readonly StoredProject[]): void {
    this.#records.update((records) => {
      const known = new Map(records.map((record) => [record.id, record]));
      for (const project of projects) {
        const record = known.get(project.id);
        const own = record && ownCopy(record);
        const merged = own ? mergeCopies(own, project) : project;
        if (merged !== own) known.set(project.id, merged);
      }
      return [...known.values()];
    });
  }

  async #save(records: readonly StoredProject[]): Promise<void> {
    const projects = records.map((record) => ({ ...ownCopy(record), updatedAt: numberIn(record, "updatedAt") }));
    const { activeProjectId } = this.getState();
    const answer = await getShellBridge()?.projectsSaveHub?.({ projects, activeProjectId }).catch(() => null);
    if (answer?.ok) this.#takePaths(answer.paths);
  }

  #takePaths(paths: Record<string, string>): void {
    const isMoved = ({ id, path }: StoredProject) => paths[id] !== undefined && paths[id] !== path;
    if (!this.#records.getState().some(isMoved)) return;
    this.#records.update((records) =>
      records.map((record) => (isMoved(record) ? { ...record, path: paths[record.id] ?? record.path } : record)),
    );
  }

  #recordOf(stored: StoredProject): ProjectRecord {
    const record = this.#read.get(stored) ?? normalizeProjectRecord(stored);
    this.#read.set(stored, record);
    return record;
  }
}

function ownCopy(project: StoredProject): StoredProject {
  return copyForOthers(`${projectsKey}/${project.id}`, project);
}

function numberIn(project: StoredProject, field: string): number {
  return Number(project[field]) || 0;
}
