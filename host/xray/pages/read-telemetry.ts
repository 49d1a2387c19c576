/*
 * Waits out the capture window, then reads the page's anchors and its recorded answers together,
 * and keeps method, path pattern and status of the exchanges that succeeded. Nothing falls back to
 * an empty list here: if the script or the list fails, the whole reading rejects.
 */
import { setTimeout as sleep } from "node:timers/promises";
import type { LearningTelemetry } from "#common/operations/xray-operations.ts";
import { describeExchanges } from "./describe-exchanges.ts";
import { runIn, type InspectedView } from "./inspected-view.ts";
import anchorsScript from "./read-anchors.js?raw";

interface PageAnchors {
  url: string;
  title: string;
  anchors: LearningTelemetry["axAnchors"];
}

/** By what a page's elements are found again, and which of its requests have gone well up to now. */
export async function readTelemetry(view: InspectedView, mostAnchors: number, captureWindowMs: number): Promise<LearningTelemetry> {
  await sleep(captureWindowMs);
  const [{ url, title, anchors }, answers] = await Promise.all([runIn<PageAnchors>(view, "agent", anchorsScript), view.answers.list()]);
  // Describing needs the page's address, which comes with the anchors. A 204 is kept, a 304 is
  // not.
  const completed = describeExchanges(answers, url).filter(({ statusCode }) => statusCode >= 200 && statusCode < 300);
  return {
    pageUrl: url, pageTitle: title, axAnchors: anchors.slice(0, mostAnchors),
    network2xxPatterns: completed.map(({ method, pathPattern, statusCode }) => ({ method, pathPattern, statusCode })),
  };
}
