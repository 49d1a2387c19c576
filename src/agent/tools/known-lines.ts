import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { chatFact } from "#conversation/session/chat-fact.ts";
import type { OpenFile } from "./project-file.ts";

const linesOfTasks = new WeakMap<TaskFacts, Set<string>>();
/** The same of all tasks of a chat. Reading anything else marks the chat for good: where it has no such mark, all these are its agent's own. */
const linesOfChats = chatFact<Set<string> | undefined>(undefined, { mostChats: 20 });
/** By task and path, how each file stood when its model last read or wrote it. */
const filesOfTasks = new WeakMap<TaskFacts, Map<string, string>>();

/** The lines of a text that say something. */
export function linesIn(text: string): string[] {
  return text.split("\n").map((line) => line.trim()).filter(Boolean);
}

/** Keeps what the model of a task has read or written: an earlier task's readings are out of its sight. */
export function noteKnownLines(task: TaskFacts, text: string): void {
  const known = linesOfTasks.get(task) ?? new Set();
  linesOfTasks.set(task, known);
  const ofChat = linesOfChats.get(task.sessionId) ?? new Set();
  linesOfChats.set(task.sessionId, ofChat);
  for (const line of linesIn(text)) {
    known.add(line);
    ofChat.add(line);
  }
}

/** Whether this chat's agent has written each line itself, be it in an earlier task, or has read it here before. */
export function isKnownInChat({ sessionId }: TaskFacts, text: string): boolean {
  const known = linesOfChats.get(sessionId);
  return linesIn(text).every((line) => known?.has(line));
}

export function isKnownLine(task: TaskFacts, line: string): boolean {
  return linesOfTasks.get(task)?.has(line) ?? false;
}

export function noteSeenFile(task: TaskFacts, { projectPath, path }: OpenFile, text: string): void {
  filesOfTasks.set(task, (filesOfTasks.get(task) ?? new Map()).set(`${projectPath}\n${path}`, text));
}

/** Whether a new text would bring back what somebody else has taken out of the file since: the owner edits it too, or rewinds it. */
export function bringsBackLines(task: TaskFacts, { projectPath, path, shownText }: OpenFile, written: string): boolean {
  const seen = filesOfTasks.get(task)?.get(`${projectPath}\n${path}`) ?? "";
  const standing = new Set(linesIn(shownText));
  const wanted = new Set(linesIn(written));
  return linesIn(seen).some((line) => !standing.has(line) && wanted.has(line));
}
