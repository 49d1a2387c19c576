import type { TokenUsageRecord } from "../metering/token-usage-record.ts";

export interface StreamCallbacks {
  /** Every piece of text as it arrives. */
  onChunk: (delta: string) => void;
  /** A model on this computer takes its time to get into memory. */
  onSlowLoad?: () => void;
  /** Somebody else can describe pictures to a model that refuses them: then the call fails, and `takesPictures` knows of it. */
  canDescribePictures?: boolean;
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
  /** The service is only busy, and may be asked again after this time. */
  retryInMs?: number;
  /** Nobody was reached, or the reply broke off on its way: the same question may do when the connection is back. */
  isConnectionLost?: boolean;
}
