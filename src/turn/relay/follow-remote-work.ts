import { anySignal } from "#common/any-signal.ts";
import type { FleetDevice } from "#common/fleet/fleet-device.ts";
import type { PlanSummary } from "#common/plans/plan-record.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { shorten } from "#common/text/shorten.ts";
import { noteOutsideWords } from "#conversation/limits/untrusted-data.ts";
import { openChat } from "#conversation/saving/open-chats.ts";
import { noteAnswered } from "#conversation/session/answered-at-home.ts";
import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import { holdChat } from "#conversation/session/chats-at-work.ts";
import { isSameChat } from "#devices/fleet/remote/chat-names.ts";
import { deviceFleetManager } from "#devices/fleet/device-fleet-manager.ts";
import { nameOf } from "#devices/fleet/fleet-core.ts";
import type { RemotePromptWork } from "#devices/fleet/fleet-types.ts";
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { homeMission } from "#workbench/mission/phone/home-mission.ts";
import type { PhoneMission } from "#workbench/mission/phone/phone-mission.ts";
import { getRunningTurn } from "../turn-slot.ts";
import { askForDevice } from "./ask-for-device.ts";
import { chatWaitingForDevice, remoteWork, waitForDevice, type RemoteWork } from "./remote-work.ts";
import { remoteReply, workingNote } from "./told-messages.ts";

/** In one line of a phone, with what is said of it. */
const longestName = 20;

/** What this window has waited for. */
const followed = new Set<string>();

type Given = Pick<RemotePromptWork, "target" | "attachments" | "ownersWords" | "pasted" | "isPlanOnly" | "asksFirst" | "isResumed" | "projectId">;

/** Writes into the chat what the other device answers. Gives its reply, "" where it has none. */
export async function followRemoteWork(work: RemoteWork, label: string, botId: string, given: Given): Promise<string> {
  const { promptId, sessionId, replyId, prompt } = work;
  const show = (content: string) => chatStore.patchMessage(sessionId, replyId, { content });
  let isOver = false;
  let planArtifacts: PlanSummary[] | undefined;
  const finish = (content: string, error?: string) => {
    isOver = true;
    chatStore.patchMessage(sessionId, replyId, { content, isStreaming: false, liveStepStatus: undefined, ...(planArtifacts && { planArtifacts }), ...(error && { error }) });
  };
  const tellStep = (liveStepStatus: string) => isOver || chatStore.patchMessage(sessionId, replyId, { liveStepStatus });
  // The phone's own computer tells what it is at. Of others, nobody knows here whether they have begun.
  const tellHome = () => {
    const step = describeStep(homeMission.getState().mission, sessionId);
    if (step) tellStep(step);
  };
  const tellWait = () => {
    tellStep(`Waiting for ${label}`);
    tellHome();
  };
  let isUnsent = work.unsent !== undefined;
  const keep = (unsent: RemoteWork["unsent"]) => remoteWork.update((all) => all.map((one) => (one.promptId === promptId ? { ...one, unsent } : one)));
  const tellUnsent = () => {
    isUnsent = true;
    keep({ botId, isPlanOnly: given.isPlanOnly ?? false, ...(given.asksFirst && { asksFirst: true }), projectId: given.projectId });
    show(`📡 **${label} can't be reached at the moment.** This goes out by itself as soon as it can.`);
    tellStep("Waiting for a connection");
  };
  const tellSent = () => {
    if (!isUnsent) return;
    isUnsent = false;
    keep(undefined);
    show(workingNote(label));
    tellWait();
  };
  const endSteps = homeMission.subscribe(tellHome);
  followed.add(promptId);
  remoteWork.update((others) => [...others.filter((other) => other.promptId !== promptId), work]);
  const { signal, end: endWait } = waitForDevice(sessionId);
  chatStore.setBusy(sessionId);
  tellWait();
  try {
    const { reply } = await deviceFleetManager.executePromptOnRemoteTarget(prompt, botId, {
      ...given, promptId, signal, chatId: sessionId,
      onDetour: () => show(`${workingNote(label)}\n\nIt gets this by the cloud: within seconds while you work on it, else within five minutes.`),
      // A phone is on the way all day.
      ...(isPairedPhone() && { onUnsent: tellUnsent }),
      onSent: tellSent,
      onBreak: (isBroken) => show(isBroken ? `📡 **The connection to ${label} has broken off.** This device tries to reach it again…` : workingNote(label)),
      // Another computer's stand in its own list.
      ...(isPairedPhone() && { onPlans: (plans: PlanSummary[]) => (planArtifacts = plans) }),
      onQuestion: (text, over, asked) => {
        tellStep("Waiting for your answer");
        return askForDevice(label, text, anySignal(signal, over), asked).finally(() => tellWait());
      },
    });
    // It has read pages there, and may repeat them.
    noteOutsideWords(sessionId, label, reply);
    finish(remoteReply(label, reply));
    if (isPairedPhone()) noteAnswered(sessionId);
    return reply;
  } catch (error) {
    if (signal.aborted) finish(isUnsent ? "Not sent." : "Stopped.");
    else finish("", `${label} gave no answer: ${reasonOf(error)}`);
    return "";
  } finally {
    remoteWork.update((others) => others.filter((other) => other.promptId !== promptId));
    endWait();
    endSteps();
    // A turn may be running on this device as well, and more may be at work there.
    chatStore.setBusy(getRunningTurn()?.sessionId ?? chatWaitingForDevice());
  }
}

/** "" where the computer has told nothing of this chat. */
function describeStep(mission: PhoneMission | null, sessionId: string): string {
  if (!mission?.atWork) return "";
  const isThis = (chatId: string) => isSameChat(chatId, sessionId);
  const { atWork: { chatId, chat, step }, waitingChats } = mission;
  // Between two steps, its model thinks.
  if (isThis(chatId)) return step || "Thinking";
  const place = waitingChats.findIndex(isThis);
  if (place < 0) return "";
  return `${chat ? `“${shorten(chat, longestName)}”` : "Another task"} comes first, then ${place > 0 ? `${place} more, then ` : ""}yours`;
}

/** After a reload. The work has gone on meanwhile, also where the owner has turned to this device again. Gives back what ends the wait for the others. */
export function resumeRemoteWork(): () => void {
  let left = remoteWork.getState();
  const resume = () => {
    const { activeDaraVorDevices: devices } = deviceFleetManager.getState();
    const found = left.flatMap((work) => devices.filter(({ id }) => id === work.deviceId).map((device) => ({ work, device })));
    left = left.filter((work) => !found.some((one) => one.work === work));
    if (left.length === 0) stop();
    for (const { work, device } of found) void comeBackTo(work, device);
  };
  const stop = deviceFleetManager.subscribe(resume);
  resume();
  return stop;
}

async function comeBackTo(work: RemoteWork, target: FleetDevice): Promise<void> {
  const chat = await openChat(findSession(work.sessionId));
  // This window may have sent it itself, and only now be the main one.
  if (followed.has(work.promptId) || !chat?.messages.some(({ id }) => id === work.replyId)) return;
  const leaveChat = holdChat(work.sessionId);
  chatStore.patchMessage(work.sessionId, work.replyId, { isStreaming: true, isStopped: false });
  const { unsent } = work;
  const { attachments, ownersWords, pasted, isPastedWhole } = chat.messages.find(({ id }) => id === work.promptId) ?? {};
  const given = unsent ? { ...unsent, attachments, ownersWords, pasted: isPastedWhole && ownersWords ? [ownersWords] : pasted } : { isResumed: true };
  await followRemoteWork(work, nameOf(target), unsent?.botId ?? "", { target, ...given }).finally(leaveChat);
}
