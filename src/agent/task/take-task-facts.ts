import { botManager } from "#bots/manager/bot-manager.ts";
import { getCardScopeLock } from "#conversation/limits/card-scope-lock.ts";
import { chosenExecutionMode } from "#conversation/limits/execution-mode.ts";
import { getTaskAtWork, type TaskFacts } from "#conversation/limits/task-facts.ts";
import { findSession } from "#conversation/session/chat-store.ts";
import { getOwnersWords, getTurnSessionId } from "#conversation/session/session-prompts.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import { chosenModel } from "#settings/chosen-model.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { cardAtHand } from "#workbench/card-context/card-at-hand.ts";

/** What the owner works on while he sends a prompt, which may have to wait: he may turn to something else before it begins. */
export type TaskPlace = Pick<TaskFacts, "card" | "cardLock">;

export function takePlace(): TaskPlace {
  const card = cardAtHand();
  return card ? { card, cardLock: getCardScopeLock() } : wholeProject;
}

/** Of a prompt that no part of the app is meant with, whichever the owner looks at. */
export const wholeProject: TaskPlace = { card: null, cardLock: null };

interface TaskStart extends Pick<TaskFacts, "sessionId" | "ownersWords"> {
  place?: TaskPlace;
}

/** What holds for a task that begins now. */
export function takeTaskFacts({ sessionId, ownersWords, place = takePlace() }: TaskStart): TaskFacts {
  return {
    sessionId,
    botId: findSession(sessionId)?.botId || botManager.getState().activeBotId,
    ownersWords,
    model: chosenModel(loadSettings()),
    project: seenFrom(place, projectHub.getActiveProject()),
    executionMode: chosenExecutionMode.getState(),
    ...place,
  };
}

/** Where a part of the app has a folder of its own, the project is that folder: all that the task reads, changes and runs is there. */
function seenFrom({ card }: TaskPlace, project: ProjectRecord | null): ProjectRecord | null {
  return project && card?.activeWorktreePath ? { ...project, path: card.activeWorktreePath } : project;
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
