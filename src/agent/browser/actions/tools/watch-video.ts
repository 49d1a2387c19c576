/*
 * Plays a video through and gives the agent its words, from captions, a transcript or what was
 * heard. A video on another address is opened in a tab beside the work. One seen to its end is
 * remembered and summed up in the session's ledger, from which a later call is answered without
 * playing it again; one that was cut short returns early with advice on how to go on. Afterwards
 * the tab that was left for the video comes back to the front.
 */
import { normalizeUrlForComparison } from "#common/net/comparable-address.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { getToolTimeoutMs } from "#common/tools/step-timeout.ts";
import { getMissionLedger } from "#conversation/ledger/mission-ledger.ts";
import { canonicalVideoKey } from "#conversation/ledger/video-key.ts";
import { distillWatchedVideo, type LocalModel } from "#conversation/ledger/watched-videos.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import { localModelHost } from "#models/local/local-model-host.ts";
import { wrapPageText } from "../../snapshot/wrap-page-text.ts";
import { clock, watchActiveVideoInFull, type WatchedVideo } from "../../video/watch-active-video.ts";
import type { StepResult } from "../step-result.ts";
import { stepSoFar } from "../step-so-far.ts";
import { withPage, type ToolHandler, type ToolStep } from "../tool-step.ts";

/** Of the step's time, what is left for reading the words and noting them. */
const afterwardsMs = 20_000;
/** The summary is for the ledger: nobody waits long for it. */
const quickModel: LocalModel = {
  getProfile: () => localModelHost.getProfile(),
  // The time limit stands after the spread, so these 8 s replace whatever limit the request brings
  // along.
  runLocalOllamaStep: (request) => localModelHost.runLocalOllamaStep({ ...request, timeoutMs: 8000 }),
};

export const watchVideo: ToolHandler = async (step) => {
  const { agent, action, task: { sessionId }, signal } = step;
  const wanted = actionText(action, "url").trim();
  // Both addresses are normalized first, so that two spellings of one address don't open a second
  // tab.
  const isElsewhere = wanted !== "" && normalizeUrlForComparison(wanted) !== normalizeUrlForComparison(agent.currentUrl);
  // The tab beside the work belongs to the docked browser, so here the agent has to navigate by
  // itself first.
  if (isElsewhere && agent.viewMode === "chrome") {
    return `⚠️ In real Chrome, watch_video plays the video of the open page. Navigate to ${wanted} first, then call it again.`;
  }
  // The key is made from the address that will be watched, before anything is opened, so a known
  // video costs no new tab.
  const known = getMissionLedger(sessionId).watchedVideos[canonicalVideoKey(isElsewhere ? wanted : agent.currentUrl)];
  if (known && !action.again) {
    return `You have watched this video in this chat already: ${wrapPageText(`${known.title}: ${known.topicSummary}`, known.url)}\nTo see it once more, add "again":true.`;
  }
  const opened = isElsewhere ? await openBeside(step, wanted) : null;
  // A denied or failed opening is already a finished answer.
  if (opened && opened.outcome !== "done") return opened;

  // A function and not a value, so that a denial that comes while the video plays can still be
  // seen.
  const isDenied = () => stepSoFar(step.task).isDenied;
  // With a step limit of 600 s the video gets 580 s, and the rest is for what follows.
  const video = await watchActiveVideoInFull(agent, { longestMs: getToolTimeoutMs(action) - afterwardsMs, signal, isDenied });
  if ("problem" in video) {
    agent.logActivity(action.tool, "No video was watched", { status: "failed", details: video.problem });
    return withPage(step, `⚠️ ${video.problem}`);
  }
  const { title, captions, transcript } = video.words;
  // The longer of the two texts is taken, and the captions if they are equally long. What was
  // heard serves only when both are empty.
  const text = (transcript.length > captions.length ? transcript : captions) || video.heard;
  // A long text loses its middle, so that both the beginning and the end of the video stay known.
  const spoken = middleCut(text, { head: 12_000, tail: 4000 });
  const seen = describeWatching(video);
  agent.logActivity(action.tool, `${seen}: ${title}`, { url: video.url });
  // Nothing is remembered or summed up for a video that hasn't ended, so this path leaves no entry
  // that would stop the next call from going on.
  if (!video.hasEnded) return withPage(step, `✅ ${seen}. ${goOn(video)}${describeWords(spoken, video)}`);

  agent.rememberWatchedVideo({ url: video.url, title });
  const rawVideoReport = `TITLE: ${title}\n${spoken ? `TRANSCRIPT: ${spoken}` : "The page has no words for it."}`;
  // The summary is awaited before the work page returns and the answer is given, which is why its
  // model has a short limit.
  await distillWatchedVideo({ sessionId, videoUrl: video.url, rawVideoReport, fallbackTitle: title }, quickModel);
  signal.throwIfAborted();
  await returnToWork(agent);
  return withPage(step, `✅ ${seen}.${describeWords(spoken, video)}`);
};

/** The page at work stays as it is. */
async function openBeside(step: ToolStep, url: string): Promise<StepResult> {
  const { runOnTheWay } = await import("../run-on-the-way.ts");
  // The opening runs as an "open_tab" step of its own, under the address of the video and not
  // under watch_video. If that gives nothing back, it was denied.
  const opened = await runOnTheWay({ ...step, action: { tool: "open_tab", url } }, async () => {
    const { ok, error } = await step.agent.openCompanionVideoTab(url, step.signal);
    return ok ? "✅" : `❌ ${url} could not be opened: ${error}`;
  });
  return opened ?? { outcome: "denied", text: `User denied permission to open ${url}.` };
}

/**
 * The method is taken off the agent and called by itself, so it must not depend on "this".
 */
async function returnToWork({ tabs, activeTabId, companionVideoTabId, taskTabs: { leftForVideo }, parkCompanionVideoTab }: ToolStep["agent"]): Promise<void> {
  // Two things must hold: the video's tab is in front, and the tab left for it is still open. If
  // the owner has gone elsewhere or closed it, nothing is moved.
  const isBeside = activeTabId === companionVideoTabId && tabs.some(({ id }) => id === leftForVideo);
  if (isBeside) await parkCompanionVideoTab(companionVideoTabId, leftForVideo);
}

function describeWatching({ hasEnded, position, length, speed }: WatchedVideo): string {
  // Rounded to one decimal: a speed of 1.25 is told as 1.3. At normal speed or below nothing is
  // said.
  const pace = speed > 1 ? ` at ${Math.round(speed * 10) / 10} times its speed` : "";
  // Where no length is known, the position reached at the end is given instead.
  if (hasEnded) return `Watched the video to its end (${clock(length ?? position)})${pace}`;
  // A missing length is taken for a live broadcast, which has no end to measure against.
  return length ? `Watched the video up to ${clock(position)} of ${clock(length)}${pace}` : `Watched ${clock(position)} of a live broadcast`;
}

function goOn({ isGone, length }: WatchedVideo): string {
  if (isGone) return "Then the page showed something else.";
  // A broadcast gets no advice to go on, since there is no place to take it up again.
  return length ? "Call watch_video again to go on from there." : "";
}

function describeWords(spoken: string, { url, heard }: WatchedVideo): string {
  // Asked before the other words, because a text understood from sound needs its own warning about
  // mistakes. In both cases the words are wrapped as page text and not given as the tool's own.
  if (heard) return ` The page has no words for it. This is what the studio understood of its first minute, with mistakes; it knows English only:\n${wrapPageText(spoken, `${url}#video`)}`;
  if (spoken) return ` You can't hear it; these are its captions or its transcript:\n${wrapPageText(spoken, `${url}#video`)}`;
  return " You can't hear it, and the page has neither captions nor a transcript: what it says is unknown to you. Tell the owner so, and don't guess.";
}
