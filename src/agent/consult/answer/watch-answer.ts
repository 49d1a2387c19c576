import { pause } from "#common/pause.ts";
import type { LatestAnswer } from "../chat/chat-page.ts";
import { isChatOpen, runInChat, type ChatTab } from "../chat/chat-tab.ts";
import { conversationIn } from "../chat/open-chats.ts";
import { answerToMarkdown } from "./answer-markdown.ts";
import {
  advanceConsultStreamTracker, newStreamTracker, stabilityWindowMs, type ConsultPhase, type ConsultTrackerStep, type StallReason,
} from "./answer-stream.ts";

const pollEveryMs = 750;
const longestResearchStatus = 60;
/** A shorter text beside an error is no answer. */
const shortestAnswer = 40;

interface AnswerWatch {
  /** As it was before the question was sent. */
  baseline: Pick<LatestAnswer, "responseCount" | "errorBannerDetected">;
  /** Tells a second try from the first. */
  label?: string;
  longestMs: number;
  signal: AbortSignal;
  onText: (markdown: string) => void;
  onStatus: (status: string) => void;
}

export interface ConsultWatchResult {
  phase: ConsultPhase;
  stallReason?: StallReason;
  /** "" when there is no answer. */
  markdown: string;
}

/** Follows an answer while it is being written, until it is complete or nothing more comes. Throws when the page is left. */
export async function watchConsultResponseStream(chat: ChatTab, watch: AnswerWatch): Promise<ConsultWatchResult> {
  const { baseline, label, longestMs, signal } = watch;
  const startedAtMs = performance.now();
  const provider = chat.provider.toUpperCase();
  const prefix = label ? `[${label}] ` : "";
  let tracker = newStreamTracker(startedAtMs);
  let conversation = conversationIn(chat.page.getURL());
  let html = "";
  let markdown = "";
  for (;;) {
    await pause(pollEveryMs, signal);
    const current = await runInChat(chat, "readAnswer");
    const nowMs = performance.now();
    // A new conversation gets its address with the first question.
    const shown = conversationIn(chat.page.getURL());
    if (!isChatOpen(chat) || (conversation && shown !== conversation)) throw new Error("The conversation was left before the answer was there.");
    conversation = shown;
    if (!current) {
      if (nowMs - startedAtMs >= longestMs) return { phase: "timed_out", markdown };
      continue;
    }
    // Until the new one is there, the latest answer is that to an earlier question.
    const isAnswer = current.responseCount > baseline.responseCount;
    if (isAnswer && current.latestHtml !== html) {
      html = current.latestHtml;
      markdown = answerToMarkdown(html);
      if (markdown) watch.onText(markdown);
    }
    const hasFailed = current.errorBannerDetected && !baseline.errorBannerDetected;
    if (hasFailed && !(isAnswer && current.latestVisibleLength >= shortestAnswer) && !current.isStopButtonVisible) {
      return { phase: "dead_socket_stalled", stallReason: "error_banner_interrupt", markdown };
    }
    const step = advanceConsultStreamTracker({ baseline, prevTracker: tracker, current, nowMs, startedAtMs, timeoutMs: longestMs });
    tracker = step.nextTracker;
    watch.onStatus(describe(step, prefix, provider, Math.floor((nowMs - startedAtMs) / 1000)));
    if (step.done) return { phase: step.phase, stallReason: step.stallReason, markdown };
  }
}

function describe(step: ConsultTrackerStep, prefix: string, provider: string, seconds: number): string {
  const { phase, nextTracker: { lastLength, lastResearchStatus }, stableElapsedMs } = step;
  if (phase === "streaming_tokens") return `✍️ ${prefix}${provider} is streaming response (${lastLength.toLocaleString()} chars)...`;
  if (phase === "waiting_stability_window") {
    const [settled, window] = [stableElapsedMs, stabilityWindowMs].map((ms) => (ms / 1000).toFixed(1));
    return `⏳ ${prefix}Verifying ${provider} response stream settled (${settled}s / ${window}s)...`;
  }
  const research = lastResearchStatus && ` • ${lastResearchStatus.slice(0, longestResearchStatus)}`;
  return `🧠 ${prefix}${provider} is thinking (${seconds}s elapsed${research})...`;
}
