import { pause } from "#common/pause.ts";
import { runStepWithTimeout } from "#common/run-with-timeout.ts";
import { openChat } from "#conversation/saving/open-chats.ts";
import { findSession, whenChatsAreThere } from "#conversation/session/chat-store.ts";
import { whenChatIsFree } from "#conversation/session/chats-at-work.ts";
import { forgetInflightTask, forgetOwnInflightTask, inflightTask, ownInflightTask, type InflightTaskRecord } from "#conversation/session/inflight-task.ts";
import { windowId } from "#platform/windows/broadcast.ts";
import { isPopout, runInMainWindow } from "#platform/windows/main-window.ts";
import { whenOtherBrowsersAreKnown } from "#platform/windows/other-browsers.ts";
import { getRunningTurn } from "../turn-slot.ts";
import { turnState } from "../turn-state.ts";

/** A window that closes lets go of its chat within this time. What is at work for longer goes on in another one. */
const closingMs = 1_000;

/** Offers the owner to go on with what a crash, a reload or a closed window cut off. Gives back what ends that. */
export function offerCutOffTasks(): () => void {
  // Held until this window is gone.
  navigator.locks?.request(lockOf(windowId), () => new Promise(() => {})).catch(() => {});
  const stops = [offerIfLeft(isPopout() ? null : ownInflightTask()), runInMainWindow(offerCrashedTask), runInMainWindow(followOtherWindows)];
  return () => stops.forEach((stop) => stop());
}

function offerCrashedTask(): () => void {
  // This window becomes the main one when that closes, perhaps in the middle of a task of its own.
  if (getRunningTurn()) return () => {};
  // The first prompt of this window leaves its own trace there, and may come with the chats.
  return offerIfLeft(inflightTask.getState());
}

/** One of them may close in the middle of its task, while this one stays open. */
function followOtherWindows(): () => void {
  const followed = new Set([windowId]);
  const follow = async () => {
    const other = inflightTask.getState()?.windowId;
    // Without locks, nobody can tell whether it is still there.
    if (!other || followed.has(other) || !navigator.locks) return;
    followed.add(other);
    await navigator.locks.request(lockOf(other), () => {});
    // The last that it has stored may come after that.
    await pause(closingMs);
    const left = inflightTask.getState();
    if (left?.windowId === other) offerIfLeft(left);
  };
  const look = () => void follow().catch(() => {});
  look();
  return inflightTask.subscribe(look);
}

function lockOf(id: string): string {
  return `daravor_window/${id}`;
}

function offerIfLeft(crashRecovery: InflightTaskRecord | null): () => void {
  if (!crashRecovery) return () => {};
  // The host may take its time to tell of them, which says nothing of the chat.
  const isLeft = whenOtherBrowsersAreKnown().then(() => runStepWithTimeout(() => whenChatIsFree(crashRecovery.sessionId), { timeoutMs: closingMs }));
  return whenChatsAreThere(() => void isLeft.then(({ ok }) => {
    if (ok) return offer(crashRecovery);
    // Another window is at it: this one, such as a duplicated tab, has only a copy of its trace.
    if (!getRunningTurn()) forgetOwnInflightTask(crashRecovery.sessionId);
  }));
}

async function offer(crashRecovery: InflightTaskRecord): Promise<void> {
  // What this window was at itself comes first.
  if (await isLeftOff(crashRecovery)) turnState.patch({ crashRecovery: turnState.getState().crashRecovery ?? crashRecovery });
  else if (!getRunningTurn()) forgetInflightTask(crashRecovery.sessionId);
}

/** Whether a task still stands where it was cut off. Another browser may have gone on with it since, in the same chat. */
async function isLeftOff({ sessionId, replyId, bridgeTaskId }: InflightTaskRecord): Promise<boolean> {
  // With its chat deleted, it would go on in that of another company. A program's task has none in the list.
  if (!findSession(sessionId) && !bridgeTaskId) return false;
  const { messages = [] } = (await openChat(findSession(sessionId))) ?? {};
  const index = messages.findIndex(({ id }) => id === replyId);
  return index === -1 || !messages.slice(index).some(({ role }) => role === "user");
}
