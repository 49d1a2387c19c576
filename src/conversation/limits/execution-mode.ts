import { observable, type Observable } from "#platform/state/observable.ts";
import { windowStore } from "#platform/storage/window-store.ts";
import { chatFact } from "../session/chat-fact.ts";
import { getTaskAtWork, setTaskAtWork, type TaskFacts } from "./task-facts.ts";

export type ExecutionMode = "plan" | "act";

const key = "daravor_execution_mode_v1";
/** To load the page anew, as after an update, is no word of the owner's that would free the agent. */
const mode = observable<ExecutionMode>(windowStore.read(key) === "plan" ? "plan" : "act");

/** What the owner has switched to. A task may have another mode. */
export const chosenExecutionMode: Observable<ExecutionMode> = mode;

/** Whether the owner has begun the chat's last task with "only look". What only answers there goes on so, until he lets it act. */
export const onlyLooks = chatFact(false);

/** "plan": the agent reads and plans, and changes nothing. */
export function getExecutionMode(): ExecutionMode {
  return getTaskAtWork()?.executionMode ?? mode.getState();
}

/** Holds for every chat of this window until it is set again. */
export function setExecutionMode(next: ExecutionMode): void {
  mode.update(next);
  windowStore.write(key, next);
  if (next === "act") [...onlyLooks.getState().keys()].forEach(onlyLooks.forget);
  const task = getTaskAtWork();
  if (task && next === "plan") setModeOfTask(task, next);
}

/** Holds until the task ends. */
export function setModeOfTask(task: TaskFacts, next: ExecutionMode): void {
  task.executionMode = next;
  if (getTaskAtWork() === task) setTaskAtWork(task);
}
