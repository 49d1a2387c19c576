/*
 * Keeps one task for each chat in a stored list, found by the chat's session id. Putting a task
 * replaces the chat's former one, and chats that are gone take theirs with them through a
 * subscription. A lookup may also write: it first moves a task from the single older record into
 * the list.
 */
import { taskInHandKeys } from "#common/operations/page-store-operations.ts";
import { isSame } from "#common/stored/merge-copies.ts";
import { goneChats } from "#conversation/session/chat-fact.ts";
import { storedList } from "#platform/storage/stored-list.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { activeTaskSchema, type ActiveTaskArtifact } from "./active-task-record.ts";
import type { Checklist } from "./checklist.ts";

const mostTasks = 30;
/**
 * Tasks without a session id all count as those of the chat "", so they replace one another.
 */
const chatOf = ({ sessionId = "" }: ActiveTaskArtifact) => sessionId;

/** Each chat's own task, the newest first: what the owner begins in one leaves the others as far as they are. */
export function newTasksOfChats() {
  const tasks = storedList<ActiveTaskArtifact>({
    key: "daravor_active_tasks_v1", schema: activeTaskSchema, idOf: chatOf, compare: (one, other) => other.updatedAt - one.updatedAt,
  });
  /** Earlier versions had one for all chats. */
  const onlyTask = storedRecord<ActiveTaskArtifact | null>({ key: taskInHandKeys.plan, schema: activeTaskSchema.nullable(), initial: null });

  // The chat's former task goes before the cut. With 30 tasks, a replacement pushes nobody out,
  // while a new chat's task drops the last one.
  const put = (task: ActiveTaskArtifact) =>
    tasks.update((all) => [task, ...all.filter((other) => chatOf(other) !== chatOf(task))].slice(0, mostTasks));
  // Without a match the same array goes back, so the end of a chat that had no task builds no new
  // list.
  const remove = (sessionIds: readonly string[]) =>
    tasks.update((all) => (all.some((task) => sessionIds.includes(chatOf(task))) ? all.filter((task) => !sessionIds.includes(chatOf(task))) : all));
  goneChats.subscribe(remove);

  return {
    put,
    remove,
    subscribe: tasks.subscribe,
    isPlanned: (checklist: Checklist) => tasks.getState().some((task) => isSame(task.checklist, checklist)),
    find(sessionId: string): ActiveTaskArtifact | null {
      const earlier = onlyTask.getState();
      // Emptied first, so that the next lookup doesn't move the task again, and put before the
      // list is read, so that this lookup can find it already.
      if (earlier && onlyTask.update(() => null)) put(earlier);
      return tasks.getState().find((task) => chatOf(task) === sessionId) ?? null;
    },
  };
}
