/*
 * Turns a long report on a video into a short receipt in the mission ledger. distillWatchedVideo
 * asks the local model for three labelled lines, fills gaps from the report itself, and hands the
 * result to recordWatchedVideo, which shortens the texts and stores them under the video's
 * canonical key. The count in the compact report is read after storing, so it includes this video.
 */
import { unwrapRedirectUrl } from "#common/net/redirect-unwrap.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { oneLine } from "#common/text/one-line.ts";
import type { WatchedVideoReceipt } from "./ledger-record.ts";
import { changeMissionLedger, getMissionLedger } from "./mission-ledger.ts";
import { canonicalVideoKey } from "./video-key.ts";

export interface WatchedVideo {
  url: string;
  title?: string;
  topicSummary?: string;
  keyTakeaway?: string;
}

/** Notes that the video was watched; the same video again replaces its receipt. */
export function recordWatchedVideo(sessionId: string | undefined, video: WatchedVideo): WatchedVideoReceipt {
  // The number of receipts so far serves only for a fallback key: with two stored, a video without
  // a canonical key becomes "video_3".
  const { watchedVideos } = getMissionLedger(sessionId);
  const receipt: WatchedVideoReceipt = {
    canonicalKey: canonicalVideoKey(video.url) || `video_${Object.keys(watchedVideos).length + 1}`,
    url: unwrapRedirectUrl(video.url),
    title: shortLine(video.title, 90) || "Shared Video",
    topicSummary: shortLine(video.topicSummary, 220),
    keyTakeaway: shortLine(video.keyTakeaway, 180),
    watchedAt: Date.now(),
  };
  // The new receipt is spread in last, so it overwrites one with the same key and the count of
  // videos stays as it was.
  changeMissionLedger(sessionId, (ledger) => ({
    ...ledger,
    watchedVideos: { ...ledger.watchedVideos, [receipt.canonicalKey]: receipt },
  }));
  return receipt;
}

/** What the distilling needs of the local model host. */
export interface LocalModel {
  getProfile(): { ollamaOnline: boolean };
  /**
   * A failure may come as ok: false or as a rejected promise; askLocalModel turns both into "".
   */
  runLocalOllamaStep(request: {
    systemPrompt: string;
    userPrompt: string;
    priority: "P1";
    callerLabel: string;
    preferNoThink: boolean;
    timeoutMs: number;
  }): Promise<{ ok: boolean; text?: string }>;
}

export interface VideoReport {
  sessionId: string | undefined;
  videoUrl: string;
  rawVideoReport: string;
  fallbackTitle?: string;
}

/** Records a watched video, and gives the few lines that stand in for its long report. */
export async function distillWatchedVideo(
  { sessionId, videoUrl, rawVideoReport, fallbackTitle }: VideoReport,
  localModel: LocalModel,
): Promise<{ receipt: WatchedVideoReceipt; compactObservationReport: string }> {
  const report = rawVideoReport.trim();
  // A report of up to 900 characters is short enough to be read directly, without waiting for the
  // model.
  const distilled = rawVideoReport.length > 900 ? await askLocalModel(localModel, videoUrl, report) : "";
  // Each field falls back on its own, so an answer that lacks only TOPIC still supplies the title
  // and takeaway. The takeaway has no substitute and may stay empty, which leaves its line out of
  // the compact report.
  const receipt = recordWatchedVideo(sessionId, {
    url: videoUrl,
    title: lineAfter("TITLE", distilled) || lineAfter("TITLE|HEADING|REEL", report) || fallbackTitle || "Watched Video",
    topicSummary: lineAfter("TOPIC", distilled) || topicOf(report),
    keyTakeaway: lineAfter("TAKEAWAY", distilled),
  });
  const count = Object.keys(getMissionLedger(sessionId).watchedVideos).length;
  const lines = [
    `🎬 [DISPOSABLE SUB-CONTEXT VIDEO RECEIPT #${count} — SAVED TO PINNED TASK LEDGER]:`,
    `• Canonical Key: ${receipt.canonicalKey}`,
    `• URL: ${receipt.url}`,
    `• Title: ${receipt.title}`,
    `• Topic: ${receipt.topicSummary}`,
    ...(receipt.keyTakeaway ? [`• Key Takeaway: ${receipt.keyTakeaway}`] : []),
    `• Total Unique Videos Watched This Session: ${count}`,
  ];
  return { receipt, compactObservationReport: lines.join("\n") };
}

/** "" when the model is offline or fails. */
async function askLocalModel(localModel: LocalModel, videoUrl: string, report: string): Promise<string> {
  // Asking for the profile first spares an offline host the request and its wait of up to 25
  // seconds.
  if (!localModel.getProfile().ollamaOnline) return "";
  try {
    const { ok, text } = await localModel.runLocalOllamaStep({
      systemPrompt:
        "You are a concise research note distiller running in an isolated sub-context. Output only TITLE, TOPIC, and TAKEAWAY lines.",
      userPrompt: [
        "Summarize this single watched video observation into 3 compact lines (MAX 90 words total). Do NOT emit <vyra_action> tags.",
        "Format strictly as:",
        "TITLE: <short creator/video title>",
        "TOPIC: <1 sentence describing what the video demonstrates>",
        "TAKEAWAY: <1 concrete tool, workflow, or lesson shown>",
        "",
        `VIDEO URL: ${videoUrl}`,
        middleCut(report, { head: 3400, tail: 1200, limit: 4800, note: () => "\n...\n" }),
      ].join("\n"),
      priority: "P1",
      callerLabel: "video_subcontext_distiller",
      preferNoThink: true,
      timeoutMs: 25_000,
    });
    return ok ? (text ?? "") : "";
  } catch {
    // The error ends here so that the video is still recorded, with what the report alone gives.
    return "";
  }
}

function lineAfter(labels: string, text: string): string {
  // The labels go into the pattern unescaped, so "TITLE|HEADING|REEL" are alternatives, and the
  // one that stands first in the text wins. Stars after the colon are skipped: "**TITLE:** Pasta"
  // gives "Pasta". The dot stops at the end of the line.
  return new RegExp(`\\b(?:${labels}):[* \\t]*(.*)`, "i").exec(text)?.[1]?.trim() ?? "";
}

/** What the report quotes of the video's words, else its beginning. */
function topicOf(report: string): string {
  // Up to 80 characters may stand between the word and its colon, as in "TRANSCRIPT (auto,
  // English): Hello". The quote takes the rest of that line and at most three more.
  const spoken = /\b(?:TRANSCRIPT|CAPTIONS|SUBTITLES)\b[^:\n]{0,80}:\s*(.+(?:\n.*){0,3})/i.exec(report)?.[1];
  return shortLine(spoken ?? report, 200);
}

function shortLine(text = "", length: number): string {
  // Folding into one line comes before the cut, so the length applies to the text as stored; trim
  // removes a space left at the cut.
  return firstCharacters(oneLine(text), length).trim();
}
