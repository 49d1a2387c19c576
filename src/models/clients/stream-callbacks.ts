import type { TokenUsageRecord } from "../metering/token-usage-record.ts";

export interface StreamCallbacks {
  /** Every piece of text as it arrives. */
  onChunk: (delta: string) => void;
  /** A model on this computer takes its time to get into memory. */
  onSlowLoad?: () => void;
  onError?: (message: string) => void;
  /** Once, after the reply ended as it should. */
  onFinish?: (text: string, usage: TokenUsageRecord) => void;
}

/** How a model call ended. `text` holds what arrived, also of a reply that broke off. */
export interface ChatCompletion {
  ok: boolean;
  text: string;
  /** Also of a reply that broke off, if anything had come of it. */
  usage?: TokenUsageRecord | undefined;
  /** The model would have written on, but a reply can't be longer. */
  isCutShort?: boolean;
  /** The caller's signal ended it: no failure to speak of. */
  isAborted: boolean;
  error?: string;
  /** The HTTP status of a refusal. */
  status?: number;
}
