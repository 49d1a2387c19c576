import { pause } from "#common/pause.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { callInPage } from "../page/script-methods.ts";
import { followVideo, stopVideo, type VideoAnswer, type VideoProgress } from "./follow-video.ts";
import { readVideoWords, type VideoWords } from "./read-video-words.ts";

export interface WatchedVideo extends VideoProgress {
  url: string;
  words: VideoWords;
  /** What the studio has understood of its sound, where there was nothing to read. */
  heard: string;
}

const lookEveryMs = 1000;
/** A video that stands still for longer won't go on by itself. */
const longestStandstillMs = 20_000;

/**
 * Plays the video of the page in front to its end, or for as long as there is time, and gathers the words that the page
 * has for it. Where it has none, the studio listens. It ends as soon as the owner has denied it.
 */
export async function watchActiveVideoInFull(
  agent: DockedBrowserAgent,
  { longestMs, signal, isDenied }: { longestMs: number; signal: AbortSignal; isDenied: () => boolean },
): Promise<WatchedVideo | { problem: string }> {
  const url = agent.currentUrl;
  const deadline = performance.now() + longestMs;
  const secondsLeft = () => Math.max(0, (deadline - performance.now()) / 1000);
  await agent.refreshPageFacts();
  signal.throwIfAborted();

  let frame = agent.lastReadFrames[0] ?? [];
  let answer: VideoAnswer = { problem: "No page is open." };
  for (frame of agent.lastReadFrames) {
    answer = await follow(true);
    if (!("problem" in answer)) break;
  }
  const ear = import("./hear-video.ts");
  if (!("problem" in answer)) await ear.then(({ beginToHear }) => beginToHear(agent, frame)).catch(() => {});
  let last = answer;
  let movedAt = performance.now();
  while (!("problem" in last) && !last.hasEnded && !last.isGone && !isDenied() && performance.now() < deadline) {
    agent.showWork({ status: `Watching a video: ${clock(last.position)}${last.length ? ` of ${clock(last.length)}` : ""}` });
    await pause(lookEveryMs);
    await agent.waitIfUserInControl(signal);
    signal.throwIfAborted();
    const next = await follow(false);
    // The page is another one by now: what was seen until then stands.
    if ("problem" in next || next.isGone) last = { ...last, isGone: true };
    else {
      if (next.position !== last.position) movedAt = performance.now();
      last = next;
    }
    if (performance.now() - movedAt > longestStandstillMs) break;
  }
  signal.throwIfAborted();
  if (isDenied()) {
    await callInPage(agent, stopVideo, [], { frame });
    return { problem: "The owner has said no to it." };
  }
  if ("problem" in last) return last;
  const words = await callInPage(agent, readVideoWords, [], { frame });
  const none = { title: agent.currentTitle, captions: "", transcript: "" };
  const read = (words.ok && words.value) || none;
  const heard = read.captions || read.transcript ? "" : await ear.then(({ understandVideo }) => understandVideo(agent, frame)).catch(() => "");
  return { ...last, url, words: read, heard };

  async function follow(isBeginning: boolean): Promise<VideoAnswer> {
    const followed = await callInPage(agent, followVideo, [secondsLeft(), isBeginning], { frame, timeoutMs: 15_000 })
      .catch(asFailure);
    return followed.ok ? (followed.value ?? { problem: "The page gave no answer." }) : { problem: followed.error };
  }
}

/** 75 → "1:15". */
export function clock(seconds: number): string {
  const [hours, minutes, rest] = [seconds / 3600, (seconds / 60) % 60, seconds % 60].map(Math.floor) as [number, number, number];
  const pad = (part: number) => String(part).padStart(2, "0");
  return hours > 0 ? `${hours}:${pad(minutes)}:${pad(rest)}` : `${minutes}:${pad(rest)}`;
}
