/*
 * Sends a request up to three times while the service answers 429, pausing between attempts for as
 * long as its header asks, within bounds. Where sending fails outright on the first attempt, a
 * local server is started through the shell and the request goes out again. Other answers, error
 * statuses included, go back to the caller as they are.
 */
import { pause } from "#common/pause.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { unlessAborted } from "./busy-service.ts";
import type { ModelCall } from "./model-call.ts";
import { discard, sendToProvider, type ProviderRequest } from "./provider-request.ts";

const mostAttempts = 3;
const serverStartMs = 1200;
const unknownDelayMs = 2500;
const shortestDelayMs = 1000;
const longestDelayMs = 15_000;

/** Waits for a busy service, and starts the local model server where it isn't running. */
export async function sendPatiently(call: ModelCall, request: ProviderRequest): Promise<Response> {
  for (let attempt = 1; ; attempt += 1) {
    try {
      const response = await sendToProvider(call, request);
      // The third 429 is returned too, so that the caller can word the refusal. This also ends the
      // loop.
      if (response.status !== 429 || attempt === mostAttempts) return response;
      discard(response);
      const delayMs = delayAskedFor(response);
      call.onBusy?.(delayMs);
      await unlessAborted(pause(delayMs), call.signal);
    } catch (error) {
      // An abort during the pause lands here as well; startLocalServer then returns false, and the
      // error goes on.
      if (attempt > 1 || !(await startLocalServer(call))) throw error;
    }
  }
}

async function startLocalServer({ provider, signal }: ModelCall): Promise<boolean> {
  const setMode = getShellBridge()?.ollamaSetDaemonMode;
  if (provider.id !== "local" || !setMode || signal?.aborted) return false;
  // A failed start is swallowed: the next attempt shows whether a server is there.
  await unlessAborted(setMode("silent_background").catch(() => {}), signal);
  await unlessAborted(pause(serverStartMs), signal);
  return true;
}

function delayAskedFor({ headers }: Response): number {
  // Without `|| NaN` a missing header would count as 0 seconds. It gives 2500 ms, as a date does;
  // "0" gives 1000 and "60" gives 15000.
  const seconds = Number(headers.get("retry-after") || NaN);
  const delayMs = Number.isFinite(seconds) ? Math.round(seconds * 1000) : unknownDelayMs;
  return Math.min(Math.max(delayMs, shortestDelayMs), longestDelayMs);
}
