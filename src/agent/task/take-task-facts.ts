import { botManager } from "#bots/manager/bot-manager.ts";
import { botOfChat } from "#bots/manager/bot-of-chat.ts";
import { chosenExecutionMode } from "#conversation/limits/execution-mode.ts";
import { getTaskAtWork, type TaskFacts } from "#conversation/limits/task-facts.ts";
import { getOwnersWords, getTurnSessionId } from "#conversation/session/session-prompts.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import { chosenModel } from "#settings/chosen-model.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { cardAtHand } from "#workbench/card-context/card-at-hand.ts";
import { lockOfCard } from "#workbench/card-context/card-lock-binding.ts";

/** What the owner works on and has chosen while he sends a prompt, which may have to wait: he may turn to something else before it begins. */
export interface TaskPlace extends Pick<TaskFacts, "card" | "cardLock" | "model" | "executionMode"> {
  /** Whose part the card is. */
  projectId?: string | undefined;
}

/** With `isAboutWhole`, no part of the app is meant, whichever the owner looks at. */
export function takePlace(project: ProjectRecord | null = projectOnScreen(), isAboutWhole = false): TaskPlace {
  const card = isAboutWhole ? null : cardAtHand(project);
  return {
    model: chosenModel(loadSettings()),
    executionMode: chosenExecutionMode.getState(),
    ...(card ? { card, cardLock: lockOfCard(card), projectId: project?.id } : { card: null, cardLock: null }),
  };
}

interface TaskStart extends Pick<TaskFacts, "sessionId" | "ownersWords"> {
  place?: TaskPlace;
}

/** What holds for a task that begins now. */
export function takeTaskFacts({ sessionId, ownersWords, place }: TaskStart): TaskFacts {
  const project = projectHub.getActiveProject();
  const { card, cardLock, projectId, ...sentWith } = place ?? takePlace(project);
  // While the prompt waited, its chat may have gone on to another project, where that part has neither files nor folder.
  const isHere = projectId === project?.id;
  return {
    sessionId,
    botId: botOfChat(sessionId)?.id ?? botManager.getActiveBot()?.id ?? "",
    ownersWords,
    // What he wrote for his own computer's model doesn't leave it, and what he sent in plan mode changes nothing.
    model: sentWith.model.provider === "local" ? sentWith.model : chosenModel(loadSettings()),
    project: isHere ? seenFrom(card, project) : project,
    executionMode: sentWith.executionMode === "plan" ? "plan" : chosenExecutionMode.getState(),
    card: isHere ? card : null,
    cardLock: isHere ? cardLock : null,
  };
}

/** Where a part of the app has a folder of its own, the project is that folder: all that the task reads, changes and runs is there. */
function seenFrom(card: TaskFacts["card"], project: ProjectRecord | null): ProjectRecord | null {
  return project && card?.activeWorktreePath ? { ...project, path: card.activeWorktreePath } : project;
}

/** While its prompt waited, the part's own folder may have been merged or removed: then the task works in the project's. */
export async function leaveGoneFolder(task: TaskFacts): Promise<void> {
  const { card } = task;
  const project = projectHub.getState().projects.find(({ id }) => id === task.project?.id);
  if (!card?.activeWorktreePath || !project?.path) return;
  const listed = await getShellBridge()?.listSectionWorktrees?.({ cwd: project.path }).catch(() => null);
  if (!listed?.ok || listed.worktrees.some(({ path, status }) => path === card.activeWorktreePath && status !== "merged")) return;
  task.project = project;
  task.card = { ...card, activeWorktreePath: null, activeWorktreeBranch: null };
}

/** Of a step that no turn has asked for, such as a sign-in that the owner chose himself. */
export function currentTask(): TaskFacts {
  const sessionId = getTurnSessionId();
  return getTaskAtWork() ?? takeTaskFacts({ sessionId, ownersWords: getOwnersWords(sessionId) });
}

/** While a task runs its own, whatever the owner has chosen for afterwards. */
export function projectAtWork(): ProjectRecord | null {
  const task = getTaskAtWork();
  if (!task) return projectHub.getActiveProject();
  const { project } = task;
  const known = project && projectHub.findProject(project.id);
  // What is known of it may have changed since the task began, but not where it works.
  return known && known.path !== project.path ? { ...known, path: project.path } : (known ?? project);
}

/** By the folder that the owner, his accounts and his coding programs know it by, also while the task works in one of its own. */
export function wholeProjectAtWork(): ProjectRecord | null {
  const project = projectAtWork();
  return project && (projectHub.findProject(project.id) ?? project);
}

/** Whether the task's bot may use privileged tools. The owner may have selected another one meanwhile. */
export function sandboxOf({ botId }: TaskFacts): ReturnType<typeof botManager.canBotExecuteSystemOrBrowserTools> {
  return botManager.canBotExecuteSystemOrBrowserTools(botId);
}
