import { projectAtWork, wholeProjectAtWork } from "#agent/task/take-task-facts.ts";
import { partitionOfBot } from "#common/bots/bot-partition.ts";
import { resolveCompanyWorkspaceIdentity } from "#common/projects/company-identity.ts";
import { botOfWindow } from "#platform/windows/main-window.ts";
import { projectOnScreen, worksForProjectOnScreen } from "#projects/chats/project-on-screen.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { projectInFolder } from "#projects/hub/project-in-folder.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import type { DockedBrowserAgent, WorkspacePartition } from "../core/contract.ts";
import { partitionOfIdentity, resolveCompanyPartition } from "./company-partition.ts";

interface ActiveWorkspace extends WorkspacePartition {
  projectName: string;
  projectPath: string;
}

/** False where the studio itself stands in for a project. */
export function isProjectOpen(agent: Pick<DockedBrowserAgent, "projectInfo">): boolean {
  return Boolean(projectAtWork()?.name || projectOfProgram(agent)?.projectName);
}

/** None in a chat of the owner's that has no project: it would get the accounts of the one he has left. */
function projectOfProgram({ projectInfo }: Pick<DockedBrowserAgent, "projectInfo">): DockedBrowserAgent["projectInfo"] {
  return projectHub.getState().isSetAside ? null : projectInfo;
}

/** The project at work, else the one in the coding program, else the studio itself. */
export function findActiveWorkspace(agent: DockedBrowserAgent): ActiveWorkspace {
  const projectInfo = projectOfProgram(agent);
  return workspaceOf(wholeProjectAtWork() ?? projectInFolder(projectInfo?.projectPath), projectInfo);
}

/** For what the owner opens himself: a task may keep the studio with another company than the one that he has on screen. */
export function findCompanyOnScreen(agent: DockedBrowserAgent): WorkspacePartition {
  const workspace = worksForProjectOnScreen() ? findActiveWorkspace(agent) : workspaceOf(projectOnScreen(), null);
  const { partition, companyName, companyEntityId } = workspace;
  return { partition, companyName, companyEntityId };
}

function workspaceOf(project: ProjectRecord | null, projectInfo: DockedBrowserAgent["projectInfo"]): ActiveWorkspace {
  const projectName = project?.name || projectInfo?.projectName || "vyra-bot (Vyra Bot Studio)";
  const projectPath = project?.path || projectInfo?.projectPath || "C:\\Projects\\vyra-bot";
  const company = project?.companyName || (/vyra/i.test(projectName) ? "" : projectName);
  const identity = resolveCompanyWorkspaceIdentity(project?.worksFor ?? { companyName: company, projectName, projectPath });
  const { companyEntityId, companyDisplayName: companyName } = identity;
  const canonicalPartition = partitionOfIdentity(identity);
  // A bot's own window has cookies of its own, whichever company it works for.
  const bot = botOfWindow();
  const partition = bot === null
    ? resolveCompanyPartition({ companyEntityId, companyName, projectName, projectPath, canonicalPartition })
    : partitionOfBot(bot);
  return { partition, companyName, companyEntityId, projectName, projectPath };
}
