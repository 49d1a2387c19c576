import type { projectToolFacts } from "#common/tools/project-tools.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { isSameName, normalizeProjectPath } from "#projects/hub/project-names.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import type { ExtendedTool, HandlersOf } from "./extended-tools.ts";
import { noteKnownLines } from "./known-lines.ts";

const listProjects: ExtendedTool = async (action, { logActivity, task }) => {
  const { projects } = await projectHub.refreshFromDisk();
  logActivity(action.tool, "Listed the projects");
  return projects.length > 0 ? `=== 📁 PROJECTS (${projects.length}) ===\n${describeAll(projects, task.project)}` : 'There are no projects yet. "create_coding_project" makes one.';
};

const openProject: ExtendedTool = async (action, { logActivity, signal, task }) => {
  const { projects } = await projectHub.refreshFromDisk();
  signal.throwIfAborted();
  const wanted = nameIn(action) || actionText(action, "query", "cwd", "filePath").trim();
  const known = wanted ? findProject(projects, wanted) : undefined;
  const project = known && (await projectHub.selectProject(known.id));
  if (!project) return unknownProject(wanted, projects, task.project);
  logActivity(action.tool, `Opened project "${project.name}"`);
  return { outcome: "done", text: `✅ Opened project ${describe(project, project)}`, turnsTo: project };
};

const createCodingProject: ExtendedTool = async (action, { getShellBridge, logActivity, signal, task }) => {
  const name = nameIn(action);
  if (!name) return '⚠️ create_coding_project needs a "name".';
  const { projects } = await projectHub.refreshFromDisk();
  const known = projects.find((project) => isSameName(project.name, name));
  if (known) return `⚠️ There is a project of that name: ${describe(known, task.project)}. Go to it with "open_project", or choose another name.`;
  signal.throwIfAborted();
  const created = await projectHub.createNewProject({
    name,
    description: actionText(action, "description", "summary", "content", "text") || undefined,
    targetUrl: actionText(action, "targetUrl", "url") || undefined,
  });
  if (!created.ok) return `❌ The project "${name}" was not created: ${created.error}`;
  logActivity(action.tool, `Created project "${name}"`);
  const { project } = created;
  // What the plan files begin with, the model may write over unread.
  const plans = await Promise.all(project.files.map((file) => getShellBridge()?.projectReadFile?.(project.path, file)));
  noteKnownLines(task, plans.join("\n"));
  const text = `✅ Created project ${describe(project, project)}\nIts folder holds the plan files so far: ${project.files.join(", ") || "none"}.`;
  return { outcome: "done", text, turnsTo: project };
};

const crossProjectNote: ExtendedTool = async (action, { logActivity, signal, task }) => {
  const note = actionText(action, "note", "content", "text", "summary").trim();
  const wanted = actionText(action, "targetProjectName", "targetProject", "projectId", "projectName", "name", "target").trim();
  if (!note || !wanted) return '⚠️ cross_project_note needs a "note" and the "projectName" that it is for.';
  const { projects } = await projectHub.refreshFromDisk();
  const project = findProject(projects, wanted);
  if (!project) return unknownProject(wanted, projects, task.project);
  signal.throwIfAborted();
  const source = task.project?.name;
  await projectHub.appendNoteToProjectState(project.id, note, source, actionText(action, "category") || undefined);
  logActivity(action.tool, `Left a note for project "${project.name}"`);
  return `✅ The note is in the NOTES.md and STATE.md of "${project.name}".`;
};

function unknownProject(wanted: string, projects: readonly ProjectRecord[], open: ProjectRecord | null): string {
  return `⚠️ No project is called "${wanted}". The projects are:\n${describeAll(projects, open) || "none"}`;
}

function nameIn(action: AgentAction): string {
  return actionText(action, "projectId", "projectName", "name", "title", "target").trim();
}

/** A whole name outweighs a part of one, and a part that fits several projects names none. */
function findProject(projects: readonly ProjectRecord[], wanted: string): ProjectRecord | undefined {
  const path = normalizeProjectPath(wanted);
  const whole = projects.find((project) => {
    return project.id === wanted || isSameName(project.name, wanted) || normalizeProjectPath(project.path) === path;
  });
  const namesOf = ({ name, companyName = "" }: ProjectRecord) => `${name}\n${companyName}`.toLowerCase();
  const partly = projects.filter((project) => namesOf(project).includes(wanted.toLowerCase()));
  return whole ?? (partly.length === 1 ? partly[0] : undefined);
}

function describeAll(projects: readonly ProjectRecord[], open: ProjectRecord | null): string {
  return projects.map((project) => `• ${describe(project, open)}`).join("\n");
}

function describe({ id, name, companyName, path, status }: ProjectRecord, open: ProjectRecord | null): string {
  const company = companyName && !isSameName(companyName, name) ? ` (${companyName})` : "";
  const isActive = open?.id === id;
  return `"${name}"${company} in ${path || "no folder"}, ${isActive ? "open now" : status}`;
}

export const projectTools: HandlersOf<typeof projectToolFacts> = {
  list_projects: listProjects,
  open_project: openProject,
  create_coding_project: createCodingProject,
  cross_project_note: crossProjectNote,
};
