/*
 * Starts the followers that keep turns in step with chats, bots, windows and a paired phone, and
 * returns one function that ends them all. Each helper hands back its own stop function, so the
 * list that starts them is also the list that takes them down. What a paired phone or remote work
 * needs is imported on demand, and an abort signal reaches the phone's followers even after a late
 * import.
 */
import { botManager } from "#bots/manager/bot-manager.ts";
import { whenChatsAreThere } from "#conversation/session/chat-store.ts";
import { tellWaitingWords } from "#conversation/session/waiting-words.ts";
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { runInMainWindow } from "#platform/windows/main-window.ts";
import { runInOwnersMainWindow } from "#platform/windows/owners-main-window.ts";
import { takeCodesFromElsewhere } from "./answers/code-for-chat.ts";
import { followQuestionsElsewhere } from "./answers/questions-elsewhere.ts";
import { shareApprovals } from "./answers/share-approvals.ts";
import { followGivenBack } from "./give-back.ts";
import { servePhone } from "./phone/serve-phone.ts";
import { remoteWork } from "./relay/remote-work.ts";
import { followChatProject } from "./sessions/follow-chat-project.ts";
import { endTurnsOfDeletedChats } from "./sessions/manage-chats.ts";
import { followCutOffTasks } from "./stop/cut-off-task.ts";
import { followReadersElsewhere } from "./stop/hold-steps-elsewhere.ts";
import { offerCutOffTasks } from "./stop/offer-cut-off-tasks.ts";
import { stopAllActivity } from "./stop/stop-all-activity.ts";
import { followStops } from "./stop/stop-elsewhere.ts";
import { getRunningTurn, promptsWaitingIn } from "./turn-slot.ts";

/** Keeps turns and projects in line with the chats, and offers what a crash cut off. Gives back what ends that. */
export function startTurns(): () => void {
  const stops = [
    endTurnsOfDeletedChats(), endTurnOfDeletedBot(), followStops(), followReadersElsewhere(), shareApprovals(), takeCodesFromElsewhere(), followQuestionsElsewhere(), followGivenBack(), followCutOffTasks(), tellWaitingWords((sessionId) => promptsWaitingIn(sessionId).map(({ text }) => text)), whenChatsAreThere(followChatProject),
    offerCutOffTasks(), runInMainWindow(resumeRemoteWork), runInMainWindow(followChatsAtHome), runInOwnersMainWindow(servePhone), askForHomeComputer(),
  ];
  return () => stops.forEach((stop) => stop());
}

/** Without its bot, a turn would go on with the rights of the studio. Any window may delete it. */
function endTurnOfDeletedBot(): () => void {
  // A subscriber gets only the new list, so the last one is kept to compare with: from a and b to
  // b alone, a is gone.
  let known = botManager.getState().bots;
  return botManager.subscribe(({ bots }) => {
    const gone = known.filter(({ id }) => !bots.some((bot) => bot.id === id));
    known = bots;
    // With no turn running this compares with undefined, which is no bot's id, so nothing is
    // stopped.
    if (gone.some(({ id }) => id === getRunningTurn()?.task.botId)) stopAllActivity();
  });
}

/** The owner carries his phone with him: the computer asks him there as well, and tells how far it is. */
function askForHomeComputer(): () => void {
  // One controller serves both followers. If it is aborted while a module still loads, the
  // follower is handed a signal that has already ended.
  const over = new AbortController();
  if (isPairedPhone()) {
    void import("./relay/ask-for-device.ts").then((relay) => relay.askForHomeComputer(over.signal));
    void import("#workbench/mission/phone/ask-home.ts").then((home) => home.followHome(over.signal));
  }
  return () => over.abort();
}

function followChatsAtHome(): () => void {
  const over = new AbortController();
  if (isPairedPhone()) void import("./relay/chats-at-home.ts").then((relay) => relay.followChatsAtHome(over.signal));
  return () => over.abort();
}

/**
 * Looks at the list once, at the start: when it is empty, nothing waits for the chats and the
 * module isn't loaded.
 */
function resumeRemoteWork(): () => void {
  if (remoteWork.getState().length === 0) return () => {};
  return whenChatsAreThere(() => void import("./relay/follow-remote-work.ts").then((relay) => relay.resumeRemoteWork()));
}
