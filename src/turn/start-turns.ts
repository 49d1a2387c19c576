import { botManager } from "#bots/manager/bot-manager.ts";
import { runStepWithTimeout } from "#common/tools/step-timeout.ts";
import { whenChatsAreThere } from "#conversation/session/chat-store.ts";
import { whenChatIsFree } from "#conversation/session/chats-at-work.ts";
import { forgetInflightTask, forgetOwnInflightTask, inflightTask, ownInflightTask, type InflightTaskRecord } from "#conversation/session/inflight-task.ts";
import { isPopout, runInMainWindow } from "#platform/windows/main-window.ts";
import { whenOtherBrowsersAreKnown } from "#platform/windows/other-browsers.ts";
import { remoteWork } from "./relay/remote-work.ts";
import { followChatProject } from "./sessions/follow-chat-project.ts";
import { endTurnsOfDeletedChats } from "./sessions/manage-chats.ts";
import { followCutOffTasks, isLeftOff } from "./stop/cut-off-task.ts";
import { stopAllActivity } from "./stop/stop-all-activity.ts";
import { getRunningTurn } from "./turn-slot.ts";
import { turnState } from "./turn-state.ts";

/** A window that closes lets go of its chat within this time. What is at work for longer goes on in another one. */
const closingMs = 1_000;

/** Keeps turns and projects in line with the chats, and offers what a crash cut off. Gives back what ends that. */
export function startTurns(): () => void {
  const stops = [
    endTurnsOfDeletedChats(), endTurnOfDeletedBot(), followCutOffTasks(), whenChatsAreThere(followChatProject),
    offerIfLeft(isPopout() ? null : ownInflightTask()), runInMainWindow(offerCrashedTask), runInMainWindow(resumeRemoteWork),
  ];
  return () => stops.forEach((stop) => stop());
}

/** Without its bot, a turn would go on with the rights of the studio. Any window may delete it. */
function endTurnOfDeletedBot(): () => void {
  let known = botManager.getState().bots;
  return botManager.subscribe(({ bots }) => {
    const gone = known.filter(({ id }) => !bots.some((bot) => bot.id === id));
    known = bots;
    if (gone.some(({ id }) => id === getRunningTurn()?.task.botId)) stopAllActivity();
  });
}

function resumeRemoteWork(): () => void {
  if (remoteWork.getState().length === 0) return () => {};
  return whenChatsAreThere(() => void import("./relay/follow-remote-work.ts").then((relay) => relay.resumeRemoteWork()));
}

async function offer(crashRecovery: InflightTaskRecord): Promise<void> {
  // What this window was at itself comes first.
  if (await isLeftOff(crashRecovery)) turnState.patch({ crashRecovery: turnState.getState().crashRecovery ?? crashRecovery });
  else if (!getRunningTurn()) forgetInflightTask(crashRecovery.sessionId);
}

function offerCrashedTask(): () => void {
  // This window becomes the main one when that closes, perhaps in the middle of a task of its own.
  if (getRunningTurn()) return () => {};
  // The first prompt of this window leaves its own trace there, and may come with the chats.
  return offerIfLeft(inflightTask.getState());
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
