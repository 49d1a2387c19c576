import { isRecord } from "#common/is-record.ts";
import { companyIdentityOf } from "#common/projects/company-identity.ts";
import { projectSlug } from "#common/projects/new-project-record.ts";
import { nameToken } from "#common/text/name-token.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";

interface Parts {
  uiStates: Readonly<Record<string, unknown>>;
  collections: Readonly<Record<string, unknown>>;
  localOnlyPrivacyByKey: Readonly<Record<string, unknown>>;
}

/** Ends with the time at which some computer has made the project. */
const projectId = /^proj_(.*[a-z\d].*)_[a-z\d]{4}$/;

/** Each of the owner's computers has made a project for itself, with an id of its own. In the cloud it goes by its company and name. */
export function asInCloud<Copy extends Parts>(copy: Copy): Copy {
  const marks = new Map([...projectsBy(markOf)].map(([mark, { id }]) => [id, mark]));
  return moved(copy, (workspaceId) => marks.get(workspaceId) ?? workspaceId);
}

/** What belongs to a project that this computer doesn't have waits under its mark, and goes back to the cloud with the next copy. */
export function asHere<Copy extends Parts>(copy: Copy): Copy {
  const known = new Set(projectHub.getState().projects.map(({ id }) => id));
  const [byMark, bySlug] = [projectsBy(markOf), projectsBy(({ name }) => projectSlug(name))];
  // Earlier copies have the ids of the computer that sent them.
  const foreign = new Set([...workspacesIn(copy)].filter((id) => !known.has(id)));
  const slugs = [...foreign].map(slugIn);
  return moved(copy, (workspaceId) => {
    if (known.has(workspaceId)) return workspaceId;
    const slug = slugIn(workspaceId);
    // Two companies may each have a "Website".
    const isOnly = slug !== "" && slugs.indexOf(slug) === slugs.lastIndexOf(slug);
    return (byMark.get(workspaceId) ?? (isOnly ? bySlug.get(slug) : findByName(workspaceId, foreign)))?.id ?? workspaceId;
  });
}

/** On one of two computers, the owner may not have named the company: there, the project's own name stands in its place. */
function findByName(mark: string, foreign: ReadonlySet<string>): ProjectRecord | undefined {
  const [company, name = ""] = mark.split("/");
  const called = projectHub.getState().projects.filter((project) => nameToken(project.name) === name);
  const [project] = called;
  if (!project || called.length > 1 || [...foreign].filter((other) => other.endsWith(`/${name}`)).length > 1) return undefined;
  const unnamed = companyIdentityOf({ name: project.name, path: project.path }).companyEntityId;
  return [company, companyIdentityOf(project).companyEntityId].includes(unnamed) ? project : undefined;
}

export function workspacesIn({ uiStates, collections }: Pick<Parts, "uiStates" | "collections">): Set<string> {
  return new Set([...Object.keys(uiStates), ...Object.keys(collections)].map(workspaceIn));
}

function markOf(project: ProjectRecord): string {
  return `${companyIdentityOf(project).companyEntityId}/${nameToken(project.name)}`;
}

function slugIn(workspaceId: string): string {
  return projectId.exec(workspaceId)?.[1] ?? "";
}

/** Without what two projects have in common. */
function projectsBy(signOf: (project: ProjectRecord) => string): Map<string, ProjectRecord> {
  const { projects } = projectHub.getState();
  const signs = projects.map(signOf);
  return new Map(projects.flatMap((project, index) => {
    const sign = signs[index] ?? "";
    return signs.indexOf(sign) === signs.lastIndexOf(sign) ? [[sign, project] as const] : [];
  }));
}

function workspaceIn(key: string): string {
  return key.split("::", 1)[0] ?? "";
}

function moved<Copy extends Parts>(copy: Copy, placeOf: (workspaceId: string) => string): Copy {
  const keyOf = (key: string) => placeOf(workspaceIn(key)) + key.slice(workspaceIn(key).length);
  const entries = (all: Readonly<Record<string, unknown>>) => {
    const placed: Record<string, unknown> = {};
    for (const [key, entry] of Object.entries(all)) {
      const next = isRecord(entry) ? { ...entry, workspaceId: placeOf(workspaceIn(key)) } : entry;
      if (timeOf(next) >= timeOf(placed[keyOf(key)])) placed[keyOf(key)] = next;
    }
    return placed;
  };
  const privacy: Record<string, unknown> = {};
  for (const [key, isLocalOnly] of Object.entries(copy.localOnlyPrivacyByKey)) privacy[keyOf(key)] = privacy[keyOf(key)] === true || isLocalOnly;
  return { ...copy, uiStates: entries(copy.uiStates), collections: entries(copy.collections), localOnlyPrivacyByKey: privacy };
}

function timeOf(entry: unknown): number {
  return isRecord(entry) ? Number(entry["updatedAt"]) || 0 : -1;
}
