export interface NetworkCall {
  method: string;
  url: string;
  /** 0 without an answer. */
  status: number;
  ok: boolean;
  error: string;
  durationMs: number;
}

/** What the host has recorded of a page since it began, as the agent finds it in `__vyraDevTools`. */
export interface PageRecords {
  consoleLogs: string[];
  exceptions: string[];
  networkCalls: NetworkCall[];
}
