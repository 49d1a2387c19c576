import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import type { PlanSummary } from "#common/plans/plan-record.ts";
import { oneLine } from "#common/text/one-line.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { shorten } from "#common/text/shorten.ts";
import { slugOf } from "#common/text/slug-of.ts";
import { openChat } from "#conversation/saving/open-chats.ts";
import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import { chatsAreThere, chatStore, findSession, messagesIn } from "#conversation/session/chat-store.ts";
import { isPastedWhole } from "#conversation/session/others-words.ts";
import { promptUserText } from "#conversation/session/owners-words.ts";
import { deviceFleetManager } from "#devices/fleet/device-fleet-manager.ts";
import { isChatOfDevice } from "#devices/fleet/remote/chat-names.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { RemotePrompt } from "#platform/windows/window-events.ts";
import { projectOfChat } from "#projects/chats/project-of-chat.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { answerPlanGate } from "../answers/answer-approval.ts";
import { runChatTurn } from "../run-chat-turn.ts";
import { moveChatToProject } from "../sessions/follow-chat-project.ts";
import { defaultBotId, newSession } from "../sessions/new-session.ts";
import { takeBackBrowser } from "../stop/stop-all-activity.ts";
import { getRunningTurn } from "../turn-slot.ts";
import { noteBegunFromPhone } from "../phone/page-of-work.ts";
import { chatTitleOfDevice } from "./device-chat-title.ts";

const longestTopic = 40;

/**
 * Does here what the owner asked for on another of his devices, which gets the reply. It has a chat of its own, so that the screen here stays as
 * he has left it.
 */
export async function runRemotePrompt(asked: RemotePrompt): Promise<void> {
  const { cloudCommandId, prompt, ownersWords = promptUserText(prompt), signal } = asked;
  const result = await answerTo(asked, ownersWords).catch((error: unknown) => ({ error: reasonOf(error) }));
  if (!signal?.aborted) await deviceFleetManager.reportCloudCommandReply(cloudCommandId, result);
}

async function answerTo(asked: RemotePrompt, ownersWords: string): Promise<{ reply: string; plans?: PlanSummary[] | undefined } | { error: string }> {
  await chatsAreThere();
  // One that he has begun here stays as it is.
  const begunHere = isChatOfDevice(asked.sessionId ?? "") ? undefined : findSession(asked.sessionId ?? "")?.id;
  const sessionId = begunHere ?? openDeviceChat(asked, ownersWords);
  const { cloudCommandId, prompt, pasted: pastes = [], attachments, isPlanOnly, asksFirst, signal, ask } = asked;
  const messageId = /^msg_\w+_ru$/.test(cloudCommandId) ? cloudCommandId : undefined;
  const chat = await openChat(findSession(sessionId));
  // The phone may not have heard that it had come.
  if (messageId && chat?.messages.some(({ id }) => id === messageId)) return { error: "The studio was started anew meanwhile, and this ended with it." };
  if (begunHere) noteBegunFromPhone(begunHere);
  if (await answerPlanGate(sessionId, ownersWords)) return { reply: "The plan is approved, and the work on it begins." };
  // Whoever writes from elsewhere has left the page that he had taken over here.
  takeBackBrowser();
  const stopAsking = ask ? passQuestionsOn(signal, ask) : () => {};
  try {
    const reply = await runChatTurn(prompt, attachments && (await storeFiles(attachments)), { sessionId, isRemoteIncoming: true, messageId, ownersWords, pasted: isPastedWhole(ownersWords, pastes) ? [] : pastes, pastes, isPlanOnly, asksFirst, signal });
    const { error, content, planArtifacts } = messagesIn(sessionId).at(-1) ?? {};
    if (reply && !(error && !content)) return { reply, plans: planArtifacts };
    return { error: typeof error === "string" ? error : "It was stopped there." };
  } finally {
    stopAsking();
  }
}

/** His phone sends no more than what stands in them: "Put this photo on my page" takes a file that lies here. */
function storeFiles(attachments: readonly ChatAttachment[]): Promise<ChatAttachment[]> {
  return Promise.all(attachments.map(async (file) => {
    const { name, dataUrl } = file;
    const stored = dataUrl ? await getShellBridge()?.saveMediaAttachment?.({ name, dataUrl }).catch(() => null) : null;
    return stored?.ok ? { ...file, mediaUrl: stored.mediaUrl, filePath: stored.filePath } : file;
  }));
}

function openDeviceChat({ sessionId, projectId, fromDevice, botId }: RemotePrompt, ownersWords: string): string {
  const id = sessionId ?? `session_device_${slugOf(fromDevice)}`;
  const bot = botManager.getState().bots.find((known) => known.id === botId)?.id;
  if (!findSession(id)) {
    const session = newSession({ id, title: chatTitleOfDevice(fromDevice, shorten(oneLine(ownersWords), longestTopic)), botId: bot ?? defaultBotId });
    chatStore.updateSessions((sessions) => [session, ...sessions]);
  } else if (bot) chatStore.updateSession(id, (session) => (session.botId === bot ? session : { ...session, botId: bot }));
  // Unless he says another one, he means the project that he has left open here. Each chat of his device then stays with its own, whatever is on screen by now.
  const chat = sessionId === undefined ? undefined : findSession(sessionId);
  const isPlaced = chat && projectOfChat(chat, projectHub.getState().projects) !== undefined;
  const wanted = projectId === undefined ? projectOnScreen() : projectHub.findProject(projectId);
  const project = isPlaced ? null : wanted;
  if (project) moveChatToProject(id, project);
  return id;
}

/** The owner may sit at either device: whichever answers first counts. Gives back what ends it. */
function passQuestionsOn(signal: AbortSignal | undefined, ask: NonNullable<RemotePrompt["ask"]>): () => void {
  let over = new AbortController();
  let asked: unknown = null;
  const follow = () => {
    const { pendingApproval: question } = dockedBrowserAgent.getState();
    if (question === asked) return;
    over.abort();
    asked = question;
    if (!question || getRunningTurn()?.options.signal !== signal) return;
    over = new AbortController();
    const about = question.site ? `On ${question.site}: ` : "";
    // However long the step's text is, he sees first why he is asked.
    void ask([question.reason, about + question.description].filter(Boolean).join("\n\n"), over.signal, { card: question.card, site: question.site }).then((isApproved) => {
      if (isApproved !== null) question.resolve(isApproved);
    });
  };
  const stop = dockedBrowserAgent.subscribe(follow);
  return () => {
    stop();
    over.abort();
  };
}
