import { pause } from "#common/pause.ts";
import { longestAnswerMs } from "./answer/answer-stream.ts";
import { watchConsultResponseStream, type ConsultWatchResult } from "./answer/watch-answer.ts";
import { awaitChat, awaitOwner, showToOwner } from "./chat/await-chat.ts";
import { detectBlockedWebAiTab } from "./chat/blocked-tab.ts";
import type { LatestAnswer } from "./chat/chat-page.ts";
import { chatOfTalk } from "./chat/consulted-tabs.ts";
import { runInChat, type ChatTab } from "./chat/chat-tab.ts";
import { conversationIn, isNewConversation } from "./chat/open-chats.ts";
import { insertAndSubmitConsultPrompt } from "./chat/put-question.ts";
import { buildConsultPrompt } from "./consult-prompt.ts";
import { showStatus, type Consultation } from "./consultation.ts";

/** An owner who has gone to fetch a code is back by then. */
const longestOwnerMs = 10 * 60_000;
/** With less time left, another try comes to nothing. */
export const shortestAnswerMs = 60_000;
/** A page that says in place of an answer that there is none takes few words for it. */
const longestNotice = 400;
const lookEveryMs = 700;
const longestHistoryMs = 8000;
/** So long a page takes at most to offer the question anew, once it has been stopped. */
const longestStoppingMs = 4000;

interface ChatAnswer {
  markdown: string;
  isPartial: boolean;
}

/** Puts the question into the page and waits for the answer. Throws what speaks against it, in a sentence. */
export async function askChat(consultation: Consultation, chat: ChatTab, onText: (markdown: string) => void): Promise<ChatAnswer> {
  const { agent, request, options, files, signal, endsAt, isAgents } = consultation;
  const onStatus = (status: string) => void (isAgents && showStatus(agent, status));
  await openForQuestion(consultation, chat);
  const baseline = await readBaseline(chat, signal);
  const url = chat.page.getURL();
  const isOnTopic = ["", options.sessionId].includes(chatOfTalk({ tabId: chat.id, url }));
  const isKnown = options.sendsContextOnce && conversationIn(url) !== "" && isOnTopic;
  const wantsVerdict = options.gateOverride !== "question";
  const prompt = buildConsultPrompt(isKnown ? { question: request.question } : { ...request, files, wantsVerdict });
  const isSent = await insertAndSubmitConsultPrompt(chat, { prompt, signal, onStatus });
  if (!isSent) throw new Error("The page did not take the question.");

  const watch = (label?: string) => watchConsultResponseStream(chat, {
    baseline, label, signal, onText, onStatus, longestMs: Math.min(longestAnswerMs, endsAt - performance.now()),
  });
  try {
    let result = await watch();
    if (result.phase === "dead_socket_stalled") {
      await runInChat(chat, "clickWebAiStopButton");
      const mayTryAgain = !result.markdown && endsAt - performance.now() > shortestAnswerMs;
      if (mayTryAgain && (await askAnew(chat, prompt, signal))) result = await watch("Retry");
    }
    return answerIn(result);
  } catch (error) {
    if (signal.aborted) await runInChat(chat, "clickWebAiStopButton");
    throw error;
  }
}

/** False where the page offers no such thing. */
async function askAnew(chat: ChatTab, prompt: string, signal: AbortSignal): Promise<boolean> {
  const deadline = performance.now() + longestStoppingMs;
  for (;;) {
    const again = await runInChat(chat, "triggerNativeRegenerate", prompt);
    if (again?.clickedNativeRegenerate) return true;
    if (!again?.promptAlreadyPersisted || performance.now() > deadline) return false;
    await pause(lookEveryMs, signal);
  }
}

function answerIn({ phase, markdown }: ConsultWatchResult): ChatAnswer {
  const notice = markdown.length <= longestNotice ? detectBlockedWebAiTab(markdown, "") : undefined;
  if (notice?.blocked) throw new Error(notice.detail);
  if (!markdown) throw new Error("No answer came.");
  return { markdown, isPartial: phase !== "completed" };
}

/** Whoever asks himself signs in as well. In the middle of a task, something else is tried first. */
async function openForQuestion({ agent, options, signal, endsAt, isAgents }: Consultation, chat: ChatTab): Promise<void> {
  const state = await awaitChat(agent, chat, signal);
  if (state.kind === "ready") return;
  if (state.kind === "closed") throw new Error("The tab was closed.");
  if (state.kind === "used up" || isAgents) throw new Error(state.detail);
  await showToOwner(agent, chat);
  showStatus(agent, `Your question waits: ${state.detail}`);
  options.onWaitingForOwner?.(true);
  const longestMs = Math.min(longestOwnerMs, endsAt - performance.now());
  const isOpen = await awaitOwner(agent, chat, { signal, longestMs }).finally(() => {
    options.onWaitingForOwner?.(false);
    showStatus(agent, "");
  });
  if (!isOpen) throw new Error(`${state.detail} Open the chat in the docked browser, then ask again.`);
}

/** What stands in the page already. The answers of an earlier conversation may still be loading. */
async function readBaseline(chat: ChatTab, signal: AbortSignal): Promise<LatestAnswer> {
  const deadline = performance.now() + longestHistoryMs;
  const isNew = isNewConversation(chat.page.getURL(), chat.provider);
  let last: LatestAnswer | undefined;
  for (;;) {
    const current = await runInChat(chat, "readAnswer");
    const isSettled = current?.responseCount === last?.responseCount && (isNew || current?.responseCount !== 0);
    if (current && (isSettled || performance.now() > deadline)) return current;
    if (performance.now() > deadline) throw new Error("The page does not answer.");
    last = current;
    await pause(lookEveryMs, signal);
  }
}
