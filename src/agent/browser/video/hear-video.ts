import { decodeBase64 } from "#common/decode-base64.ts";
import { hasLocalRecogniser } from "#voice/listening/local-recogniser.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { callInPage } from "../page/script-methods.ts";
import type { FrameWay } from "../snapshot/snapshot-contract.ts";
import type { VideoWorld } from "./follow-video.ts";

/** As much as the recogniser takes of one recording. Meanwhile the video plays at the speed of speech. */
const longestMs = 60_000;
const recognitionMs = 15_000;

/** Begins to record what a video without captions says, where this computer can understand it. */
export async function beginToHear(agent: DockedBrowserAgent, frame: FrameWay): Promise<void> {
  if (await hasLocalRecogniser(botVoiceEngine)) await callInPage(agent, recordVideo, [longestMs], { frame });
}

/** Gives what was understood; "" for nothing. */
export async function understandVideo(agent: DockedBrowserAgent, frame: FrameWay): Promise<string> {
  const recorded = await callInPage(agent, takeRecording, [], { frame });
  if (!recorded.ok || !recorded.value) return "";
  const words = botVoiceEngine.transcribeAudioFileOrBuffer(new Blob([decodeBase64(recorded.value)], { type: "audio/webm" }));
  return Promise.race([words, new Promise<string>((resolve) => setTimeout(resolve, recognitionMs, ""))]);
}

/** Runs in the page. Of files from other sites, browsers let nobody record the sound. */
async function recordVideo(mostMs: number): Promise<void> {
  const watched = (globalThis as VideoWorld).daravorVideo;
  if (!watched || watched.recording || [...watched.video.textTracks].some(({ kind }) => kind === "captions" || kind === "subtitles")) return;
  const { video } = watched;
  const sound = (video as HTMLVideoElement & { captureStream(): MediaStream }).captureStream();
  for (let waited = 0; waited < 1000 && sound.getAudioTracks().length === 0; waited += 100) await new Promise((resolve) => setTimeout(resolve, 100));
  const recorder = new MediaRecorder(new MediaStream(sound.getAudioTracks()), { audioBitsPerSecond: 24_000 });
  const parts: Blob[] = [];
  recorder.addEventListener("dataavailable", ({ data }) => parts.push(data));
  recorder.start();
  setTimeout(() => recorder.state !== "inactive" && recorder.stop(), mostMs);
  watched.recording = { recorder, parts };
  video.playbackRate = 1;
}

/** Runs in the page. */
async function takeRecording(): Promise<string> {
  const { recorder, parts } = (globalThis as VideoWorld).daravorVideo?.recording ?? {};
  if (!recorder || !parts) return "";
  if (recorder.state !== "inactive") {
    const ended = new Promise((resolve) => recorder.addEventListener("stop", resolve));
    recorder.stop();
    await ended;
  }
  const reader = new FileReader();
  const isRead = new Promise((resolve) => reader.addEventListener("loadend", resolve));
  reader.readAsDataURL(new Blob(parts));
  await isRead;
  return String(reader.result).replace(/^[^,]*,/, "");
}
