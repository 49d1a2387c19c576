import { longestAnswerMs } from "./answer/answer-stream.ts";
import { watchConsultResponseStream, type ConsultWatchResult } from "./answer/watch-answer.ts";
import { awaitChat, awaitOwner, showToOwner } from "./chat/await-chat.ts";
import { detectBlockedWebAiTab } from "./chat/blocked-tab.ts";
import { runInChat, type ChatTab } from "./chat/chat-tab.ts";
import { conversationIn } from "./chat/open-chats.ts";
import { insertAndSubmitConsultPrompt } from "./chat/put-question.ts";
import { buildConsultPrompt } from "./consult-prompt.ts";
import { showStatus, type Consultation } from "./consultation.ts";
import { pause } from "./pause.ts";

/** An owner who has gone to fetch a code is back by then. */
const longestOwnerMs = 10 * 60_000;
/** With less time left, a second try comes to nothing. */
const shortestAnswerMs = 60_000;
/** A page that says in place of an answer that there is none takes few words for it. */
const longestNotice = 400;
const lookEveryMs = 700;
const longestHistoryMs = 8000;

interface ChatAnswer {
  markdown: string;
  isPartial: boolean;
}

/** Puts the question into the page and waits for the answer. Throws what speaks against it, in a sentence. */
export async function askChat(consultation: Consultation, chat: ChatTab, onText: (markdown: string) => void): Promise<ChatAnswer> {
  const { agent, request, files, signal, endsAt, isAgents } = consultation;
  const onStatus = (status: string) => void (isAgents && showStatus(agent, status));
  await openForQuestion(consultation, chat);
  const baseline = await readBaseline(chat, signal);
  const prompt = buildConsultPrompt({ ...request, files });
  const isSent = await insertAndSubmitConsultPrompt(chat, { prompt, signal, onStatus });
  if (!isSent) throw new Error("The page did not take the question.");

  const watch = (label?: string) => watchConsultResponseStream(chat, {
    baseline, label, signal, onText, onStatus, longestMs: Math.min(longestAnswerMs, endsAt - Date.now()),
  });
  try {
    let result = await watch();
    if (result.phase === "dead_socket_stalled") {
      await runInChat(chat, "clickWebAiStopButton");
      const mayTryAgain = !result.markdown && endsAt - Date.now() > shortestAnswerMs;
      const again = mayTryAgain && (await runInChat(chat, "triggerNativeRegenerate", prompt));
      if (again && again.clickedNativeRegenerate) result = await watch("Retry");
    }
    return answerIn(result);
  } catch (error) {
    if (signal.aborted) await runInChat(chat, "clickWebAiStopButton");
    throw error;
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
  const longestMs = Math.min(longestOwnerMs, endsAt - Date.now());
  const isOpen = await awaitOwner(agent, chat, { signal, longestMs }).finally(() => {
    options.onWaitingForOwner?.(false);
    showStatus(agent, "");
  });
  if (!isOpen) throw new Error(`${state.detail} Open the chat in the docked browser, then ask again.`);
}

/** How many answers stand in the page already. Those of an earlier conversation may still be loading. */
async function readBaseline(chat: ChatTab, signal: AbortSignal): Promise<{ responseCount: number }> {
  const deadline = Date.now() + longestHistoryMs;
  const isNew = conversationIn(chat.page.getURL()) === "";
  let last: number | undefined;
  for (;;) {
    const responseCount = (await runInChat(chat, "readAnswer"))?.responseCount;
    const isSettled = responseCount !== undefined && responseCount === last && (responseCount > 0 || isNew);
    if (responseCount !== undefined && (isSettled || Date.now() > deadline)) return { responseCount };
    if (Date.now() > deadline) throw new Error("The page does not answer.");
    last = responseCount;
    await pause(lookEveryMs, signal);
  }
}
