import type { ElementFingerprint } from "#projects/director/element-fingerprint.ts";
import type { ElementBoundingBox } from "../vision/vision-contract.ts";

/** The way from the page into one of its frames: in each document, the frame's place among those that the last reading met. */
export type FrameWay = readonly number[];

export interface SnapshotFields {
  /** The compared form of the address that was read last. */
  lastReadPageUrl: string;
  /** The text that the model has read last. */
  lastShownText: string;
  /** How that begins, as long as it still stands in what the model gets to read: of the same page, the next reading tells only what is new. */
  lastVisibleTextSignature: string;
  /** What the last reading of the page showed. */
  currentVisibleAlerts: readonly string[];
  /** How a dialog begins that lies over the page; "" for none. */
  currentCover: string;
  currentVisibleFullPageText: string;
  currentVisibleSectionHint: string;
  /** By the element's number, "12". */
  lastSnapshotFingerprints: ReadonlyMap<string, ElementFingerprint>;
  lastElementBoundingBoxes: readonly ElementBoundingBox[];
  /** The frame of each numbered element that lies in one. */
  lastElementFrames: ReadonlyMap<string, FrameWay>;
  /** Every frame that the last reading got into, the page itself first. */
  lastReadFrames: readonly FrameWay[];
  /** The tab, and view within the page, that is open there. */
  currentActiveSubTabs: readonly string[];
}

export interface SnapshotMethods {
  /**
   * The next reading shows the page's text even when it hasn't changed, unless `history`, the texts that the model is
   * being sent, still holds it. To be called with each request to the model: older steps may have been left out.
   */
  forgetVisibleText(history?: readonly string[]): void;
  /** Those of a page that the agent comes back to. The next reading tells anew. */
  setActiveSubTabs(labels: readonly string[]): void;
  /** Brings the numbers and the facts of the page up to date without showing them to anybody. "" or why it failed. */
  refreshPageFacts(): Promise<string>;
}
