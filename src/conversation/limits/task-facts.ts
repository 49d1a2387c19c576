import { observable, type Observable } from "#platform/state/observable.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import type { ModelChoice } from "#settings/chosen-model.ts";
import type { VisualIdeCard } from "#workbench/card-context/visual-card.ts";
import type { CardScopeLock } from "./card-scope-lock.ts";
import type { ExecutionMode } from "./execution-mode.ts";

/** What a task goes by from its first step to its last, whatever the owner turns to meanwhile. */
export interface TaskFacts {
  readonly sessionId: string;
  /** The message that tells of it, and under which its changes to files are kept; missing where nobody writes one. */
  replyId?: string;
  /** The bot that works; "" for the active one. */
  readonly botId: string;
  /** What the owner himself has typed for it; "" where somebody else began it. Only this can approve anything. */
  readonly ownersWords: string;
  readonly model: ModelChoice;
  /** Its folder is where files and scripts are. Only a tool that turns to another project replaces it. */
  project: ProjectRecord | null;
  /** A stricter wish of the owner holds at once, a looser one from the next task on. */
  executionMode: ExecutionMode;
  /** The part of an app that he worked on as he sent the task, with its folder. What he turns to afterwards belongs to his next one. */
  card: VisualIdeCard | null;
  /** That of the card. */
  cardLock: CardScopeLock | null;
  /** The address of his own that he wants to work with, and those that he doesn't, where his words say so. */
  account?: string;
  avoidedAccounts?: readonly string[];
  /** An address that he seems to want to work with, but that was never seen to be his: it may be somebody's who gets something. No page is opened for it. */
  unknownAccount?: string;
  /** Another of the owner's devices has asked for it: what this one shows stays as it is. */
  readonly isForOtherDevice?: boolean;
  /** There, he has switched to plan mode. */
  readonly isSentInPlanMode?: boolean;
  /** There, he has chosen to be asked before each step. */
  readonly asksFirst?: boolean;
}

const atWork = observable<{ readonly task: TaskFacts | null }>({ task: null });
/** For screens, which are told as well when its mode changes. */
export const taskAtWork: Observable<{ readonly task: TaskFacts | null }> = atWork;

/** The task of this window's running turn, null while there is none. Other windows have their own. */
export function getTaskAtWork(): TaskFacts | null {
  return atWork.getState().task;
}

export function setTaskAtWork(task: TaskFacts | null): void {
  atWork.update({ task });
}
