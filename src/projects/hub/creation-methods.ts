import type { Outcome } from "#common/operations/operation-types.ts";
import type { NewProject } from "#common/operations/project-file-operations.ts";
import { newProjectName, newProjectRecord, projectSlug } from "#common/projects/new-project-record.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import {
  findIdentifiedProject, identityChanges, isNameless, newCompanyProject, type ProjectIdentity,
} from "./project-identity.ts";
import { normalizeProjectRecord, type ProjectRecord } from "./project-records.ts";
import type { ProjectStore } from "./project-store.ts";

const creationFailed = "Could not create project on disk";

export function makeCreationMethods(store: ProjectStore) {
  return {
    /** The new project becomes the active one, unless it is a draft beside an active one. */
    async createNewProject(input: NewProject): Promise<Outcome<{ project: ProjectRecord }>> {
      const createInShell = getShellBridge()?.projectsCreate;
      if (!createInShell) return { ok: true, project: createInPage(store, input) };
      const created = await createInShell(input).catch(() => null);
      if (!created?.ok) return { ok: false, error: created?.error || creationFailed };
      store.takeFromShell(created.hub.projects);
      if (created.hub.activeProjectId) store.activate(created.hub.activeProjectId);
      return { ok: true, project: normalizeProjectRecord(created.project) };
    },

    /** Takes a folder that the owner has, which becomes the active project. */
    async openProjectFolder(path: string): Promise<Outcome<{ project: ProjectRecord }>> {
      const opened = await getShellBridge()?.projectsOpenFolder?.({ path });
      if (!opened) return { ok: false, error: "Folders open with the studio's program on this computer." };
      if (!opened.ok) return opened;
      store.takeFromShell(opened.hub.projects);
      store.activate(opened.project.id);
      return { ok: true, project: normalizeProjectRecord(opened.project) };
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

function createInPage(store: ProjectStore, input: NewProject): ProjectRecord {
  const slug = projectSlug(newProjectName(input));
  const { project } = newProjectRecord(input, { slug, path: `C:\\Projects\\${slug}`, now: Date.now() });
  const record = store.add(normalizeProjectRecord(project));
  if (record.status !== "draft" || !store.activeProject()) store.activate(record.id);
  return record;
}
