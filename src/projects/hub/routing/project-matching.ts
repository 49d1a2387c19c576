/*
 * Finds the one project that an editor's or agent's surroundings point to. Three kinds of signal
 * are tried from the surest to the vaguest, and the first that gives a project decides. Each step
 * gives null rather than a guess when nothing fits, which lets the next one try.
 */
import { nameToken } from "#common/text/name-token.ts";
import { folderNameOf, isSameName, normalizeProjectPath } from "../project-names.ts";
import type { ProjectRecord } from "../project-records.ts";

export interface WorkspaceSignals {
  projectPath?: string;
  filePaths?: readonly string[];
  companyEntityId?: string;
  ideWindowTitle?: string;
}

type NamedProject = Pick<ProjectRecord, "id" | "name" | "companyName" | "path">;

/** Parts of an editor's window title that name the editor, not what is open in it. */
const editorNames = new Set([
  "code", "visualstudiocode", "vscode", "cursor", "windsurf", "zerudoravoz", "claudecode", "codexcli",
  "terminal", "welcome", "settings", "untitled", "workspace",
]);

/** The project that a folder, a company or an editor's window belongs to. */
export function matchProjectFromWorkspaceSignals<Project extends NamedProject>(
  projects: readonly Project[],
  { projectPath = "", filePaths = [], companyEntityId = "", ideWindowTitle = "" }: WorkspaceSignals,
): Project | null {
  return matchByPath(projects, [projectPath, ...filePaths])
    ?? matchByCompany(projects, nameToken(companyEntityId))
    ?? matchByWindowTitle(projects, ideWindowTitle);
}

function matchByPath<Project extends NamedProject>(projects: readonly Project[], paths: readonly string[]): Project | null {
  const signals = paths.map(normalizeProjectPath).filter(Boolean);
  let best: { project: Project; length: number } | null = null;
  for (const project of projects) {
    const path = normalizeProjectPath(project.path);
    // The slash keeps neighbours apart: "/srv/blue-note-2/main.ts" doesn't lie in
    // "/srv/blue-note".
    const holdsSignal = path !== "" && signals.some((signal) => signal === path || signal.startsWith(`${path}/`));
    // Projects may lie inside each other, so the deepest folder wins: "/srv/acme-site/app" before
    // "/srv/acme-site". Of equal paths the first stays.
    if (holdsSignal && path.length > (best?.length ?? 0)) best = { project, length: path.length };
  }
  return best?.project ?? null;
}

function matchByCompany<Project extends NamedProject>(projects: readonly Project[], company: string): Project | null {
  if (!company) return null;
  const similar = projects.filter((project) =>
    [project.id, ...namesOf(project)]
      .map(nameToken)
      .some((token) => token !== "" && (token.includes(company) || company.includes(token))),
  );
  if (similar.length === 1) return similar[0] ?? null;
  // Among several that are similar, a name has to be exactly the same. If two projects share the
  // company "Acme", the first in the list is taken.
  return similar.find((project) => namesOf(project).some((name) => nameToken(name) === company)) ?? null;
}

function matchByWindowTitle<Project extends NamedProject>(projects: readonly Project[], title: string): Project | null {
  // A separator needs blanks on both sides, so "tea-shop" stays in one piece.
  const parts = title
    .trim()
    .split(/\s+[-—–|·]\s+/)
    .map((part) => part.replace(/^●\s*/, ""))
    .filter((part) => nameToken(part).length >= 3 && !editorNames.has(nameToken(part)));
  const named = projects.filter((project) =>
    namesOf(project).some((name) => parts.some((part) => isSameName(name, part) || nameToken(name) === nameToken(part))),
  );
  // A title that names two projects decides nothing.
  return named.length === 1 ? (named[0] ?? null) : null;
}

function namesOf(project: NamedProject): string[] {
  return [folderNameOf(project), project.name, project.companyName ?? ""];
}
