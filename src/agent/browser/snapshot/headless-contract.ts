import type { AgentAction } from "#conversation/protocol/agent-action.ts";

export interface HeadlessSnapshot {
  url: string;
  title: string;
  bodyText: string;
  elements: string;
  timestamp: number;
}

interface HeadlessRunResult {
  usedHeadless: boolean;
  escalatedToFull: boolean;
  isOpened: boolean;
  /** What the model reads. */
  snapshot: string;
}

export interface HeadlessFields {
  /** The last page that was read without showing it. */
  lastHeadlessSnapshot: HeadlessSnapshot | null;
}

export interface HeadlessMethods {
  /** Whether a step needs no page on screen. */
  shouldUseHeadlessBrowser(action: AgentAction): boolean;
  /** Takes an address or words to search for. */
  runHeadlessBrowser(input: string, signal: AbortSignal): Promise<HeadlessRunResult>;
}
