import { anySignal } from "#common/any-signal.ts";
import type { ModelCall } from "./model-call.ts";
import { ProviderError } from "./provider-request.ts";

/** Rejects with the text when the step takes longer. The caller's own signal still ends it as before. */
export async function withTimeLimit<Result>(
  call: ModelCall, limitMs: number, lateText: string, step: (limited: ModelCall) => Promise<Result>,
): Promise<Result> {
  const limit = new AbortController();
  const timer = setTimeout(() => limit.abort(), limitMs);
  const signal = anySignal(limit.signal, call.signal);
  try {
    return await step({ ...call, signal });
  } catch (error) {
    throw limit.signal.aborted && !call.signal?.aborted ? new ProviderError(lateText) : error;
  } finally {
    clearTimeout(timer);
  }
}
