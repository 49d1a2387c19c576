import type { Outcome } from "#common/operations/operation-types.ts";
import type { NewProject, StoredProject, StoredProjectHub } from "#common/operations/project-file-operations.ts";
import { newProjectName, newProjectRecord, ownPrograms, projectSlug } from "#common/projects/new-project-record.ts";
import { getTaskAtWork } from "#conversation/limits/task-facts.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { serverNamed } from "../director/release/server-targets.ts";
import { forgetDirectorRecord, moveDirectorRecord } from "../director/report/director-records.ts";
import {
  findIdentifiedProject, identityChanges, isNameless, newCompanyProject, type ProjectIdentity,
} from "./project-identity.ts";
import { normalizeProjectRecord, type ProjectRecord } from "./project-records.ts";
import type { ProjectStore } from "./project-store.ts";

const creationFailed = "Could not create project on disk";

export function makeCreationMethods(store: ProjectStore) {
  return {
    /**
     * The new project becomes the active one, unless it is a draft beside an active one. One that a task begins keeps the
     * company at work: the owner's sign-ins are there.
     */
    async createNewProject(wanted: NewProject, worksFor?: ProjectRecord["worksFor"]): Promise<Outcome<{ project: ProjectRecord }>> {
      const input = { ...wanted, targetUrl: serverNamed(wanted.targetUrl) || undefined };
      const createInShell = getShellBridge()?.projectsCreate;
      if (!createInShell) return { ok: true, project: createInPage(store, input, worksFor) };
      const created = await createInShell(input).catch(asFailure);
      if (!created.ok) return { ok: false, error: created.error || creationFailed };
      const lost = input.insteadOf && store.find(input.insteadOf);
      if (lost) forgetDirectorRecord(lost.path);
      return { ok: true, project: await takeNew(store, created, worksFor) };
    },

    /** The owner has deleted it, or moved it. */
    async isFolderGone({ path }: Pick<ProjectRecord, "path">): Promise<boolean> {
      const listed = path ? await getShellBridge()?.projectsListFolders?.({ path }).catch(() => null) : null;
      return listed?.ok === false;
    },

    /** Takes a folder that the owner has, which becomes the active project; for a new one, see `createNewProject`. */
    async openProjectFolder(path: string, worksFor?: ProjectRecord["worksFor"]): Promise<Outcome<{ project: ProjectRecord }>> {
      const opened = await getShellBridge()?.projectsOpenFolder?.({ path }).catch(asFailure);
      if (!opened) return { ok: false, error: "Folders open with the studio's program on this computer." };
      if (!opened.ok) return opened;
      const known = store.find(opened.project.id);
      if (known && known.path !== opened.project.path) moveDirectorRecord(known.path, opened.project.path);
      const hub = { ...opened.hub, activeProjectId: opened.project.id };
      return { ok: true, project: await takeNew(store, { ...opened, hub }, known ? undefined : worksFor) };
    },

    /** Projects of another computer get an empty folder each, and the studio goes on with what it works for. */
    async addFromElsewhere(projects: readonly { id: string; name: string }[]): Promise<void> {
      if (!store.activeProject()) store.setAside();
      for (const project of projects) store.add(normalizeProjectRecord({ ...project, path: "", programs: ownPrograms, updatedAt: Date.now() }));
      await store.persist(...projects.map(({ id }) => id));
    },

    /** Turns to the project that is meant, and makes it if there is none. The active one when nothing names any. */
    async upsertProjectFromIdentityLock(identity: ProjectIdentity): Promise<ProjectRecord | null> {
      if (isNameless(identity)) return store.activeProject();
      const known = findIdentifiedProject(store.getState().projects, identity);
      const { id } = known ?? store.add(newCompanyProject(identity, Date.now()));
      if (known) store.update(id, (project) => identityChanges(project, identity));
      store.activate(id);
      await store.persist(id);
      return store.find(id);
    },
  };
}

/** Its company is known before it becomes active: the browser turns to that at once. */
async function takeNew(
  store: ProjectStore, { hub, project }: { hub: StoredProjectHub; project: StoredProject }, worksFor: ProjectRecord["worksFor"],
): Promise<ProjectRecord> {
  store.takeFromShell(hub.projects);
  if (worksFor) store.update(project.id, () => ({ worksFor }));
  // Any other one that the shell names may be the choice of another window.
  if (hub.activeProjectId === project.id) turnToNew(store, project.id);
  if (worksFor) await store.persist(project.id);
  return store.find(project.id) ?? normalizeProjectRecord(project);
}

function createInPage(store: ProjectStore, input: NewProject, worksFor: ProjectRecord["worksFor"]): ProjectRecord {
  const slug = projectSlug(newProjectName(input));
  const { project } = newProjectRecord(input, { slug, path: `C:\\Projects\\${slug}`, now: Date.now() });
  const record = store.add(normalizeProjectRecord({ ...project, worksFor }));
  if (record.status !== "draft" || !store.find(store.getState().activeProjectId)) turnToNew(store, record.id);
  return record;
}

/** A task that runs keeps the studio with its own project, whatever the owner begins meanwhile. One that it has made itself comes with its chat. */
function turnToNew(store: ProjectStore, projectId: string): void {
  if (getTaskAtWork() === null) store.activate(projectId);
}
