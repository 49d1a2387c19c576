/*
 * Reads the latest answer out of an AI chat page and words it for the model, under a heading that
 * tells whether the answer is still being written. The address picks the provider, whose page
 * parts steer the script run in the page; the HTML that comes back is turned into Markdown,
 * shortened and wrapped.
 */
import type { DockedBrowserAgent } from "#agent/browser/core/contract.ts";
import { callInPage } from "#agent/browser/page/script-methods.ts";
import { wrapPageText } from "#agent/browser/snapshot/wrap-page-text.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { chatPartsOf } from "#settings/web-ai-providers.ts";
import { workInChatPage } from "../chat/chat-page.ts";
import { detectWebAiProvider } from "../chat/find-provider.ts";
import { answerToMarkdown } from "./answer-markdown.ts";

const atWork = "⏳ STREAMING / THINKING IN PROGRESS — DO NOT SEND ANOTHER MESSAGE YET! Wait for response completion.";
const trimmed = (omitted: number) =>
  `\n\n... [✂️ ${omitted} middle chars trimmed in read-only page snapshot — DO NOT call consult_web_ai unless the user explicitly asked to submit a new prompt/review to this AI website] ...\n\n`;

/** What the AI chat in front has answered last, for the model; "" for other pages. */
export async function describeLatestAnswer(agent: DockedBrowserAgent, url: string): Promise<string> {
  const provider = detectWebAiProvider(url);
  const read = provider && (await callInPage(agent, workInChatPage<"readAnswer">, ["readAnswer", chatPartsOf(provider), ""]));
  // No known provider, a failed call and an empty reading all end here.
  if (!read?.ok || !read.value) return "";
  const { isStopButtonVisible, isThinkingActive, responseCount, latestHtml } = read.value;
  const status = isStopButtonVisible || isThinkingActive ? atWork : `✅ STREAM COMPLETE (${responseCount} response(s) in thread)`;
  // Converted before it is cut, so the limit counts Markdown and no tag is split. Head and tail
  // keep 9500 + 4000 = 13,500 characters. Wrapping comes last, so the cut can't remove it.
  const answer = middleCut(answerToMarkdown(latestHtml), { limit: 14_000, head: 9500, tail: 4000, note: trimmed });
  const body = answer ? wrapPageText(answer, url) : "(No visible assistant answer rendered yet)";
  return `--- 🤖 LATEST ${provider?.toUpperCase()} ASSISTANT RESPONSE ON SCREEN [${status}] ---\n${body}`;
}
